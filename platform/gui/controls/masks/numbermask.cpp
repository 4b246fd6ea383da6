// Masks of numbers. What is typed is a number at any moment: groups are made, places filled up and rounded as
// it grows, and the caret stays with its digit. The signs are those of the country; the one that begins the
// places elsewhere is passed over.
#include <algorithm>
#include <array>
#include <vector>

#include "gui/controls/masks/textmask.h"
#include "shr/number.h"
#include "shr/textview.h"

namespace gui {

namespace {

constexpr int most_digits = 28;

void drop_last_zeros(std::u16string& places) { places.resize(places.find_last_not_of(u'0') + 1); }

// How a number above or below 0 looks.
struct section {
    std::u16string before, behind;
    int least_whole = 0, least_places = 0, most_places = 0;
    bool grouped = false, in_hundredths = false, has_digits = false;
};

// Empty for a mask that is none, or has an exponent.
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

// As it is typed: the point may stand without places.
struct typed_number {
    std::u16string whole, places;
    bool negative = false, point = false;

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

    bool takes(char16_t letter) const override {
        return shr::is_digit(letter) || letter == u'-' || letter == u'.' || letter == u',' ||
               letter == by_.group;
    }
    masked_text replaced(const std::u16string& text, std::size_t from, std::size_t to,
                         std::u16string_view with) const override;
    std::u16string shown(std::u16string_view value) const override;
    std::u16string value(const std::u16string& text) const override;
    masked_text stepped(const std::u16string& text, std::size_t caret, int by,
                        double increment) const override;
    std::u16string finished(const std::u16string& text) const override { return shown(value(text)); }

  private:
    struct span {
        std::size_t begin, end;
    };
    const section& form(bool negative) const { return negative ? below_ : above_; }
    bool is_negative(const std::u16string& text) const;
    span digits_in(const std::u16string& text) const;
    std::u16string text_of(const typed_number& number) const;
    std::size_t caret_in(const std::u16string& text, bool in_places, std::size_t digits) const;

    const shr::country& by_;
    section above_, below_;
};

bool number_mask::is_negative(const std::u16string& text) const {
    const auto fits = [&](const section& each) {
        return text.size() >= each.before.size() + each.behind.size() && text.starts_with(each.before) &&
               text.ends_with(each.behind);
    };
    return text == u"-" || (fits(below_) && (!fits(above_) || below_.before.size() > above_.before.size()));
}

// Without what the mask puts around them.
number_mask::span number_mask::digits_in(const std::u16string& text) const {
    if (text.empty() || text == u"-") return {text.size(), text.size()};
    const section& its = form(is_negative(text));
    return {its.before.size(), text.size() - its.behind.size()};
}

std::u16string number_mask::text_of(const typed_number& number) const {
    if (number.is_empty()) return number.negative ? u"-" : u"";
    const section& its = form(number.negative);
    std::u16string whole = number.whole, places = number.places;
    whole.erase(0, std::min(whole.find_first_not_of(u'0'), whole.size()));
    // A 0 that has been typed stays.
    const auto least =
        std::max<std::size_t>(static_cast<std::size_t>(its.least_whole), !number.whole.empty());
    if (whole.size() < least) whole.insert(0, least - whole.size(), u'0');
    if (its.grouped)
        for (std::size_t at = whole.size(); at > 3;) whole.insert(at -= 3, 1, by_.group);
    places.resize(std::clamp(places.size(), static_cast<std::size_t>(its.least_places),
                             static_cast<std::size_t>(its.most_places)),
                  u'0');
    if (!places.empty() || number.point) whole += by_.point + places;
    return its.before + whole + its.behind;
}

// Behind so many places, or before so many digits of the whole number.
std::size_t number_mask::caret_in(const std::u16string& text, bool in_places, std::size_t digits) const {
    const span all = digits_in(text);
    std::size_t at = std::min(text.find(by_.point, all.begin), all.end);
    if (in_places) return std::min(at + 1 + digits, all.end);
    while (digits && at > all.begin) digits -= shr::is_digit(text[--at]);
    return at;
}

masked_text number_mask::replaced(const std::u16string& text, std::size_t from, std::size_t to,
                                  std::u16string_view with) const {
    // What comes in one piece may be written in another way.
    const std::u16string plain = shr::number_as_plain(with, by_, shr::written::by_people),
                         pasted = shr::number_as_shown(plain, by_);
    if (with.size() > 1 && shr_is_number(plain.c_str())) with = pasted;
    const span all = digits_in(text);
    const auto digits_between = [&](std::size_t begin, std::size_t end) {
        std::u16string digits;
        for (std::size_t at = std::max(begin, all.begin); at < std::min(end, all.end); ++at)
            if (text[at] != by_.group) digits += text[at];
        return digits;
    };
    std::u16string left = digits_between(0, from), right = digits_between(to, text.size());
    typed_number number;
    number.negative = is_negative(text) && !(left.empty() && right.empty() && from < to);
    bool typed = false;
    for (const char16_t letter : with) {
        if (letter == u'-') number.negative = !number.negative;
        if (shr::is_digit(letter)) left += letter, typed = true;
        if (letter != by_.point || !above_.most_places || left.find(by_.point) != left.npos) continue;
        const std::size_t point = right.find(by_.point);
        left += right.substr(0, point) + by_.point;
        right.erase(0, point == right.npos ? point : point + 1);
    }
    // The point goes only with all that stands behind it.
    const std::size_t old_point = text.find(by_.point, all.begin);
    if (old_point >= from && old_point < to && !right.empty()) right.insert(0, 1, by_.point);
    const std::size_t point = left.find(by_.point), point_behind = right.find(by_.point);
    const bool in_places = point != left.npos;
    std::size_t digits;
    if (in_places) {
        number.whole = left.substr(0, point);
        if (typed) drop_last_zeros(right);  // they only stood there for the mask
        number.places = left.substr(point + 1) + right;
        number.point = with.find(by_.point) != with.npos || !number.places.empty();
        digits = left.size() - point - 1;
    } else {
        std::u16string rest = right.substr(0, point_behind);
        if (typed && rest == u"0") rest.clear();
        number.whole = left + rest;
        if (point_behind != right.npos) number.places = right.substr(point_behind + 1);
        digits = rest.size();
    }
    if (number.whole.size() + number.places.size() > most_digits && typed) return {text, from};
    const std::u16string made = text_of(number);
    return {made, caret_in(made, in_places, digits)};
}

std::u16string number_mask::value(const std::u16string& text) const {
    const span all = digits_in(text);
    std::u16string digits = text.substr(all.begin, all.end - all.begin);
    std::erase(digits, by_.group);
    std::ranges::replace(digits, by_.point, u'.');
    if (digits.find(u'.') != digits.npos) drop_last_zeros(digits);
    shr_dec number;
    if (digits.empty() || !shr_dec_from_string(&number, digits.c_str())) return {};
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
    if (!shr_dec_from_string(&number, plain.c_str())) return replaced({}, 0, 0, value).text;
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
