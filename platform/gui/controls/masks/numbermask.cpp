// Masks of numbers. After each letter the text is a formatted number, with groups and decimal places, and the
// caret stays at its digit. All letters that were typed in a row are read anew each time, as the country
// writes numbers: 1.2 and 1.25 may become 1.250. A text that is no number stays as it was typed, and has no
// value.
#include <algorithm>
#include <array>
#include <optional>
#include <vector>

#include "gui/controls/masks/textmask.h"
#include "shr/number.h"
#include "shr/textview.h"

namespace gui {

namespace {

constexpr int most_digits = 28;
constexpr std::u16string_view all_digits = u"0123456789";

void drop_last_zeros(std::u16string& places) { places.resize(places.find_last_not_of(u'0') + 1); }

// How a number above or below 0 looks.
struct section {
    std::u16string before, behind;
    int least_whole = 0, least_places = 0, most_places = 0;
    bool grouped = false, in_hundredths = false, has_digits = false;

    std::size_t around() const { return before.size() + behind.size(); }
};

// Returns nothing for a text that is no mask, and for a mask with an exponent.
std::vector<section> sections_of(std::u16string_view mask) {
    std::vector<section> all(1);
    bool behind_point = false;
    for (std::size_t at = 0; at < mask.size(); ++at) {
        section& now = all.back();
        const auto add = [&](char16_t letter) { (now.has_digits ? now.behind : now.before) += letter; };
        const bool digit_follows = at + 1 < mask.size() && (mask[at + 1] == u'0' || mask[at + 1] == u'#');
        switch (const char16_t letter = mask[at]) {
            case u';':
                all.emplace_back();
                behind_point = false;
                break;
            case u'0':
            case u'#':
                if (!now.behind.empty()) return {};
                now.has_digits = true;
                if (behind_point) ++now.most_places;
                if (letter == u'0') (behind_point ? now.least_places : now.least_whole)++;
                break;
            case u'.':
                if (digit_follows && !behind_point)
                    behind_point = now.has_digits = true;
                else
                    add(letter);
                break;
            case u',':
                if (digit_follows && now.has_digits)
                    now.grouped = true;
                else
                    add(letter);
                break;
            case u'"':
            case u'\'':
                while (++at < mask.size() && mask[at] != letter) add(mask[at]);
                if (at == mask.size()) return {};
                break;
            case u'\\':
                if (++at == mask.size()) return {};
                add(mask[at]);
                break;
            case u'[': return {};
            case u'%': now.in_hundredths = true; [[fallthrough]];
            default:
                if ((letter == u'E' || letter == u'e') && now.has_digits) return {};
                add(letter);
        }
    }
    if (!all[0].has_digits) return {};
    return all;
}

// A number as it is typed: the point may stand without places.
struct typed_number {
    std::u16string whole, places;
    bool negative = false, point = false;
    bool is_cut = false;  // a digit was erased: the 000 of 1000 stay, since another may be typed before them

    bool is_empty() const { return whole.empty() && !point && places.find_first_not_of(u'0') == places.npos; }
};

class number_mask final : public text_mask {
  public:
    number_mask(std::vector<section> sections, const shr::country& by)
        : by_(by), above_(sections[0]), below_(above_) {
        // Below 0 stands a sign, unless the mask says something else.
        if (sections.size() > 1 && sections[1].has_digits)
            below_ = sections[1];
        else
            below_.before.insert(0, 1, u'-');
    }

    masked_text replaced(const std::u16string& text, std::size_t from, std::size_t to,
                         std::u16string_view with) const override;
    masked_text typed(const std::u16string& text, std::size_t from, std::size_t to,
                      std::u16string_view letters) const override;
    masked_text pasted(const std::u16string& text, std::size_t from, std::size_t to,
                       std::u16string_view with) const override;
    std::u16string shown(std::u16string_view value) const override;
    std::u16string value(const std::u16string& text) const override;
    masked_text stepped(const std::u16string& text, std::size_t caret, int by,
                        double increment) const override;
    std::u16string finished(const std::u16string& text, int) const override {
        const std::u16string number = value(text);
        return number.empty() && text != u"-" ? text : shown(number);
    }

  private:
    struct span {
        std::size_t begin, end;
    };
    const section& form(bool negative) const { return negative ? below_ : above_; }
    static bool fits(const std::u16string& text, const section& its) {
        return text.size() > its.around() && text.starts_with(its.before) && text.ends_with(its.behind);
    }
    bool is_of_number(char16_t letter) const {
        return shr::is_digit(letter) || shr::is_blank(letter) || letter == by_.group ||
               std::u16string_view(u"-(.,'").find(letter) != std::u16string_view::npos;
    }
    std::optional<std::u16string> digits_of(std::u16string_view written) const;
    bool can_stand_around(std::u16string before, std::u16string behind) const;
    std::u16string own_words() const {
        return above_.before + u' ' + above_.behind + u' ' + below_.before + u' ' + below_.behind;
    }
    // Whether the mask can hold the number. Only a mask with decimal places drops further ones.
    bool has_room_for(std::u16string_view digits) const {
        const std::size_t point = std::min(digits.find(u'.'), digits.size());
        return digits.size() <= most_digits + 1 &&
               (above_.most_places || digits.find_first_not_of(u".0", point) == digits.npos);
    }
    bool is_negative(const std::u16string& text) const;
    bool has_minus_between(const std::u16string& text, std::size_t from, std::size_t to) const;
    // Returns the place of the minus or bracket of a number below 0; the end when words of the mask tell it.
    static std::size_t minus_in(const std::u16string& text) {
        return std::min(text.find_first_of(u"-("), text.size());
    }
    span digits_in(const std::u16string& text) const;
    bool is_number(const std::u16string& text) const {
        const span all = digits_in(text);
        return digits_of(text.substr(all.begin, all.end - all.begin)).has_value();
    }
    bool was_typed(const std::u16string& text, std::size_t at) const override {
        const span all = digits_in(text);
        if (at < all.begin || at >= all.end) return is_negative(text) && at == minus_in(text);
        return text[at] != by_.group || !is_number(text);
    }
    std::optional<std::u16string> read_again(const std::u16string& left, std::u16string& right) const;
    std::optional<masked_text> joined(const std::u16string& begun, std::u16string right, bool negative,
                                      bool is_typed) const;
    std::u16string text_of(const typed_number& number) const;
    std::size_t caret_in(const std::u16string& text, bool in_places, std::size_t digits) const;

    const shr::country& by_;
    section above_, below_;
};

// Whether the number is below 0. Where both forms fit, the one with more around the digits counts.
bool number_mask::is_negative(const std::u16string& text) const {
    return text.starts_with(u'-') ||
           (fits(text, below_) && (!fits(text, above_) || below_.around() > above_.around()));
}

// Whether the part has the minus. Where words of the mask tell it, the part must have all digits.
bool number_mask::has_minus_between(const std::u16string& text, std::size_t from, std::size_t to) const {
    const std::size_t minus = minus_in(text);
    const span all = minus < text.size() ? span{minus, minus + 1} : digits_in(text);
    return from < to && from <= all.begin && all.end <= to;
}

// Returns the place of the digits, without what the mask puts around them.
number_mask::span number_mask::digits_in(const std::u16string& text) const {
    const section& its = form(is_negative(text));
    if (!fits(text, its)) return {text.starts_with(u'-'), text.size()};
    return {its.before.size(), text.size() - its.behind.size()};
}

// Returns the digits, with "." before the decimal places, and without a separator at the end, which more may
// follow. Nothing when the text is no number.
std::optional<std::u16string> number_mask::digits_of(std::u16string_view written) const {
    const auto plain = [&] { return shr::number_as_plain(written, by_, shr::written::by_user); };
    std::u16string number = plain();
    const char16_t last = written.empty() ? u'0' : written.back();
    if (!shr_is_number(number.c_str()) && !shr::is_digit(last) && is_of_number(last)) {
        written.remove_suffix(1);
        number = plain();
        if (shr::trimmed(number).empty()) return last == u'.' || last == by_.point ? u"." : u"";
    }
    if (number.empty()) return number;
    if (!shr_is_number(number.c_str())) return std::nullopt;
    if (number.find_first_of(u"eE") != number.npos) {
        shr_dec exact;
        std::array<char16_t, shr_dec_text_size> usual;
        if (!shr_dec_from_string(&exact, number.c_str())) return std::nullopt;
        number.assign(usual.data(), shr_dec_to_string(usual.data(), &exact));
    }
    std::erase_if(number, [](char16_t each) { return !shr::is_digit(each) && each != u'.'; });
    return number;
}

std::u16string number_mask::text_of(const typed_number& number) const {
    if (number.is_empty()) return number.negative ? u"-" : u"";
    const section& its = form(number.negative);
    std::u16string whole = number.whole, places = number.places;
    if (!number.is_cut) whole.erase(0, std::min(whole.find_first_not_of(u'0'), whole.size()));
    // A 0 that has been typed stays.
    const auto least =
        std::max<std::size_t>(static_cast<std::size_t>(its.least_whole), !number.whole.empty());
    if (whole.size() < least) whole.insert(0, least - whole.size(), u'0');
    if (its.grouped && !(number.is_cut && whole.starts_with(u'0')))
        for (std::size_t at = whole.size(); at > 3;) whole.insert(at -= 3, 1, by_.group);
    places.resize(std::clamp(places.size(), static_cast<std::size_t>(its.least_places),
                             static_cast<std::size_t>(its.most_places)),
                  u'0');
    if (!places.empty() || number.point) whole += by_.point + places;
    return its.before + whole + its.behind;
}

// Returns the position behind so many decimal places, or before so many digits of the whole part.
std::size_t number_mask::caret_in(const std::u16string& text, bool in_places, std::size_t digits) const {
    const span all = digits_in(text);
    std::size_t at = std::min(text.find(by_.point, all.begin), all.end);
    if (in_places) return std::min(at + 1 + digits, all.end);
    while (digits && at > all.begin) digits -= shr::is_digit(text[--at]);
    return at;
}

// Whether words around a number can be left out, as in a pasted text: a currency, or the mask's own words.
// Those behind the digits may be unfinished: 5k of kg.
bool number_mask::can_stand_around(std::u16string before, std::u16string behind) const {
    const std::u16string begun = shr::folded(shr::trimmed(behind));
    for (const section* const its : {&above_, &below_})
        if (!begun.empty() && shr::folded(shr::trimmed(its->behind)).starts_with(begun)) behind.clear();
    const std::u16string_view signs = above_.in_hundredths ? u"-()%" : u"-()";
    for (std::u16string* each : {&before, &behind})
        std::erase_if(*each, [signs](char16_t sign) { return signs.find(sign) != signs.npos; });
    return shr_is_number(shr::amount_as_plain(before + u'1' + behind, by_, own_words()).c_str());
}

// A letter that can't be left out may be a slip for a digit: l2,50 stands there as it was typed.
masked_text number_mask::typed(const std::u16string& text, std::size_t from, std::size_t to,
                               std::u16string_view letters) const {
    // A typed decimal point leads behind the one in the text, and so do the digits after it.
    const std::size_t its_point = text.find(by_.point, from);
    const bool stays = its_point != text.npos && (its_point >= to || to < digits_in(text).end);
    if (const std::size_t point = letters.find(by_.point);
        stays && point != letters.npos && is_number(text)) {
        const masked_text whole = replaced(text, from, to, letters.substr(0, point + 1));
        const std::u16string_view places = letters.substr(point + 1);
        if (places.empty()) return whole;
        if (is_number(whole.text)) return typed(whole.text, whole.caret, whole.caret, places);
    }
    const auto is_word = [this](char16_t each) { return !is_of_number(each); };
    const auto is_sign = [](char16_t each) { return each == u'-' || each == u'('; };
    const std::size_t end = letters.find_last_of(u"0123456789-") + 1;
    if (const auto whole = shr::without_empty_cents(letters.substr(0, end)); whole.size() < end)
        letters = whole;
    const std::size_t first = std::min(letters.find_first_of(all_digits), letters.size()),
                      last = std::max(first, letters.find_last_of(all_digits) + 1);
    std::u16string before(letters.substr(0, first)), behind(letters.substr(last));
    const bool has_word = std::ranges::any_of(before, is_word) || std::ranges::any_of(behind, is_word);
    if (first < last && has_word && !can_stand_around(before, behind))
        return replaced(text, from, to, letters);
    std::erase_if(behind, is_word);
    const bool goes_on = first < last && text.find_first_of(all_digits) < from;
    if (!goes_on && std::ranges::any_of(before, is_word)) std::erase_if(before, std::not_fn(is_sign));
    const std::u16string number = before.append(letters.substr(first, last - first)) + behind;
    return number.empty() ? masked_text{text, to} : replaced(text, from, to, number);
}

masked_text number_mask::replaced(const std::u16string& text, std::size_t from, std::size_t to,
                                  std::u16string_view with) const {
    constexpr std::u16string_view signs = u"-(";  // (5) is -5
    if (!with.empty() && with.find_first_of(signs) == with.npos && digits_of(with) == u"")
        return {text, to};  // the letters are no number yet
    const span all = digits_in(text);
    const bool was_number = is_number(text);
    const auto digits_between = [&](std::size_t begin, std::size_t end) {
        std::u16string digits;
        for (std::size_t at = std::max(begin, all.begin); at < std::min(end, all.end); ++at)
            if (!was_number || text[at] != by_.group) digits += text[at];
        return digits;
    };
    std::u16string left = digits_between(0, from);
    std::u16string right = digits_between(to, text.size());
    bool negative = is_negative(text) && !has_minus_between(text, from, to);
    for (; !with.empty() && signs.find(with.front()) != signs.npos; with.remove_prefix(1))
        negative = !negative;
    for (; with.ends_with(u'-'); with.remove_suffix(1)) negative = !negative;

    const std::u16string typed(with);
    std::optional<std::u16string> begun = left;
    if (!was_number) {
        begun = read_again(left + typed, right);
    } else if (!typed.empty()) {
        // A digit typed beside the 0 of 0.50 takes its place.
        const bool has_gone = !digits_between(from, to).empty();
        if (!has_gone && left.empty() && right[0] == u'0' && (right.size() == 1 || right[1] == by_.point))
            right.erase(0, 1);
        if (left == u"0" && shr::is_digit(typed[0])) left.clear();
        begun = digits_of(left + typed);
        // The letters may go on with groups that stand before them.
        if (!begun && from > all.begin) begun = digits_of(text.substr(all.begin, from - all.begin) + typed);
        if (begun) std::ranges::replace(*begun, u'.', by_.point);
    }
    // A decimal point that the mask always shows goes only with all that stands behind it.
    const std::size_t point = text.find(by_.point, all.begin);
    if (was_number && form(negative).least_places && point >= from && point < to && !right.empty())
        right.insert(0, 1, by_.point);
    if (begun)
        if (const auto made = joined(*begun, right, negative, !typed.empty() || !was_number)) return *made;
    const section& its = form(negative);
    const std::u16string written = its.before + left + typed, whole = written + right + its.behind;
    // A program that reads 5.979 and puts it back would have another number, so the text is formatted anew.
    if (const std::u16string number = value(whole); !number.empty() && value(shown(whole)) != number) {
        const std::u16string made = shown(number);
        return {made, digits_in(made).end};
    }
    return {whole, written.size()};
}

// Reads a text that was no number before. Returns its part up to the caret, and leaves the rest in `right`.
std::optional<std::u16string> number_mask::read_again(const std::u16string& left,
                                                      std::u16string& right) const {
    std::optional<std::u16string> all = digits_of(left + right);
    if (!all) return std::nullopt;
    std::ranges::replace(*all, u'.', by_.point);
    std::size_t at = 0;
    for (auto digits = std::ranges::count_if(left, shr::is_digit<char16_t>); digits && at < all->size(); ++at)
        digits -= shr::is_digit((*all)[at]);
    if (left.ends_with(by_.point) && at < all->size() && (*all)[at] == by_.point) ++at;
    right = all->substr(at);
    return all->substr(0, at);
}

// Joins the digits on both sides of the caret. Returns nothing when the mask has no room for them.
std::optional<masked_text> number_mask::joined(const std::u16string& begun, std::u16string right,
                                               bool negative, bool is_typed) const {
    const std::size_t point = begun.find(by_.point), point_behind = right.find(by_.point);
    const bool in_places = point != begun.npos;
    typed_number number;
    number.negative = negative;
    number.is_cut = !is_typed;
    std::size_t digits;
    if (in_places) {
        // A point typed before the one that stands there leads to it.
        const std::size_t whole = point_behind == right.npos ? 0 : point_behind;
        number.whole = begun.substr(0, point) + right.substr(0, whole);
        right.erase(0, whole + (point_behind == whole));
        if (is_typed) drop_last_zeros(right);  // the mask had filled them up
        number.places = begun.substr(point + 1) + right;
        number.point = true;
        digits = begun.size() - point - 1;
    } else {
        const std::u16string rest = right.substr(0, point_behind);
        number.whole = begun + rest;
        if (point_behind != right.npos) number.places = right.substr(point_behind + 1);
        number.point = right.ends_with(by_.point) && !number.whole.empty();
        digits = rest.size();
    }
    if (!has_room_for(number.whole + u'.' + number.places)) return std::nullopt;
    const std::u16string made = text_of(number);
    return masked_text{made, caret_in(made, in_places, digits)};
}

// A pasted number that replaces the whole text is rounded, as those of programs are.
masked_text number_mask::pasted(const std::u16string& text, std::size_t from, std::size_t to,
                                std::u16string_view with) const {
    with = shr::trimmed(with);
    if (above_.in_hundredths && with.ends_with(u'%'))
        with.remove_suffix(1);
    else if (above_.in_hundredths && with.starts_with(u'%'))
        with.remove_prefix(1);  // as in Turkey
    std::u16string line;
    for (const char16_t each : with)
        line += each < u' ' ? u"  " : std::u16string(1, each);  // two cells are two numbers
    const std::u16string plain = shr::amount_as_plain(line, by_, own_words());
    shr_dec number;  // can't hold 1e45
    if (!shr_dec_from_string(&number, plain.c_str())) return replaced(text, from, to, line);
    if (from || to < text.size() || above_.in_hundredths || !above_.most_places)
        return replaced(text, from, to, shr::number_as_shown(plain, by_));
    const std::u16string made = shown(plain);
    const std::size_t point = plain.find(u'.');
    const bool has_places = point != plain.npos;
    return {made, caret_in(made, has_places, has_places ? plain.size() - point - 1 : 0)};
}

std::u16string number_mask::value(const std::u16string& text) const {
    const span all = digits_in(text);
    std::optional<std::u16string> digits = digits_of(text.substr(all.begin, all.end - all.begin));
    if (!digits) return {};
    if (digits->find(u'.') != digits->npos) drop_last_zeros(*digits);
    shr_dec number;
    if (!has_room_for(*digits) || !shr_dec_from_string(&number, digits->c_str())) return {};
    const std::size_t point = std::min(digits->find(u'.'), digits->size());
    if (digits->size() > point + 1 + static_cast<std::size_t>(above_.most_places))
        shr_dec_round(&number, &number, above_.most_places);
    if (is_negative(text)) shr_dec_negate(&number, &number);
    if (above_.in_hundredths) {
        shr_dec hundred;
        shr_dec_from_int(&hundred, 100);
        shr_dec_div(&number, &number, &hundred);
    }
    std::array<char16_t, shr_dec_text_size> usual;
    return {usual.data(), shr_dec_to_string(usual.data(), &number)};
}

std::u16string number_mask::shown(std::u16string_view value) const {
    shr_dec number;
    const std::u16string plain = shr::number_as_plain(value, by_, shr::written::by_programs);
    if (!shr_dec_from_string(&number, plain.c_str())) {
        const std::u16string own = this->value(std::u16string(value));
        return own.empty() ? pasted({}, 0, 0, value).text : shown(own);
    }
    if (above_.in_hundredths) {
        shr_dec hundred;
        shr_dec_from_int(&hundred, 100);
        shr_dec_mul(&number, &number, &hundred);
    }
    shr_dec_round(&number, &number, above_.most_places);
    std::array<char16_t, shr_dec_text_size> usual;
    std::u16string_view digits(usual.data(), shr_dec_to_string(usual.data(), &number));
    typed_number typed;
    typed.negative = digits.starts_with(u'-');
    if (typed.negative) digits.remove_prefix(1);
    const std::size_t point = std::min(digits.find(u'.'), digits.size());
    typed.whole = digits.substr(0, point);
    typed.places = digits.substr(std::min(point + 1, digits.size()));
    drop_last_zeros(typed.places);
    return text_of(typed);
}

masked_text number_mask::stepped(const std::u16string& text, std::size_t caret, int by,
                                 double increment) const {
    shr_dec number = shr_dec_zero, step, steps;
    shr_dec_from_string(&number, value(text).c_str());
    if (!shr_dec_from_double(&step, increment)) return {text, caret};
    shr_dec_from_int(&steps, static_cast<std::int16_t>(by));
    shr_dec_mul(&step, &step, &steps);
    shr_dec_add(&number, &number, &step);
    std::array<char16_t, shr_dec_text_size> usual;
    const std::u16string made = shown({usual.data(), shr_dec_to_string(usual.data(), &number)});
    return {made, made.size() - std::min(text.size() - std::min(caret, text.size()), made.size())};
}

}  // namespace

std::unique_ptr<text_mask> make_number_mask(std::u16string_view mask, const shr::country& by) {
    std::vector<section> sections = sections_of(mask);
    if (mask.empty()) {
        constexpr int usual_places = 15;
        sections.push_back({.most_places = usual_places, .has_digits = true});
    }
    return sections.empty() ? nullptr : std::make_unique<number_mask>(std::move(sections), by);
}

}  // namespace gui
