// Masks of places: texts, dates and times.
#include "gui/controls/masks/textmask.h"

#include <algorithm>
#include <array>
#include <optional>
#include <vector>

#include "gui/controls/dates/datefields.h"
#include "shr/text.h"
#include "shr/textview.h"

namespace gui {

namespace {

constexpr char16_t gap = u'_';

struct place {
    enum kind : unsigned char { fixed, any, digit, large, small, half } what = fixed;
    char16_t letter = 0;  // of a fixed one
    int field = -1;       // of a date

    char16_t shown() const { return what == fixed ? letter : gap; }
    // The letter as it stands there; 0 when it can't.
    char16_t take(char16_t typed) const {
        if (typed == gap || typed < u' ') return 0;
        char16_t taken = typed;
        if (what == large || what == half) shr::make_upper({&taken, 1});
        if (what == small) shr::make_lower({&taken, 1});
        const bool fits = what == digit  ? shr::is_digit(typed)
                          : what == half ? taken == u'A' || taken == u'P'
                                         : what != fixed;
        return fits ? taken : u'\0';
    }
};

class place_mask : public text_mask {
  public:
    explicit place_mask(std::vector<place> places) : places_(std::move(places)) {}

    bool takes(char16_t letter) const override {
        return std::ranges::any_of(places_, [this, letter](const place& each) {
            return each.what == place::fixed ? is_sign(letter, each.letter) : each.take(letter) != 0;
        });
    }
    masked_text replaced(const std::u16string& text, std::size_t from, std::size_t to,
                         std::u16string_view with) const override;
    std::u16string shown(std::u16string_view value) const override { return replaced({}, 0, 0, value).text; }
    std::u16string value(const std::u16string& text) const override;
    std::u16string seen(const std::u16string& text) const override;
    masked_text stepped(const std::u16string& text, std::size_t caret, int, double) const override {
        return {text, caret};
    }
    bool is_full(const std::u16string& text, std::size_t caret) const override {
        return caret >= places_.size() && text.find(gap) == text.npos;
    }

  protected:
    std::u16string empty() const;
    bool is_fixed(std::size_t at) const { return at < places_.size() && places_[at].what == place::fixed; }
    std::size_t skip_fixed(std::size_t at) const {
        while (is_fixed(at)) ++at;
        return at;
    }
    // Answers where the next letter goes; 0 when this one would make it no value.
    virtual std::size_t put(std::u16string& text, std::size_t at, char16_t letter) const {
        text[at] = letter;
        return at + 1;
    }
    virtual bool is_sign(char16_t typed, char16_t fixed) const { return typed == fixed; }
    // The first place between them that has the sign, or `end`.
    std::size_t sign_between(std::size_t begin, std::size_t end, char16_t sign) const {
        while (begin < end && !(is_fixed(begin) && is_sign(sign, places_[begin].letter))) ++begin;
        return begin;
    }
    // The caret has gone by the sign by itself.
    bool has_passed(std::size_t caret, char16_t sign) const {
        std::size_t run = caret;
        while (run && is_fixed(run - 1)) --run;
        return sign_between(run, caret, sign) < caret;
    }
    // A sign typed before its time: what has been typed of the field before it becomes all of it.
    virtual void end_field(std::u16string&, std::size_t) const {}

    std::vector<place> places_;
};

std::u16string place_mask::empty() const {
    std::u16string text;
    for (const place& each : places_) text += each.shown();
    return text;
}

masked_text place_mask::replaced(const std::u16string& before, std::size_t from, std::size_t to,
                                 std::u16string_view with) const {
    masked_text made{before.size() == places_.size() ? before : empty(), std::min(from, places_.size())};
    for (std::size_t at = from; at < std::min(to, places_.size()); ++at) made.text[at] = places_[at].shown();
    std::size_t& at = made.caret;
    for (const char16_t letter : with) {
        if (has_passed(at, letter)) continue;
        const std::size_t next = skip_fixed(at);
        if (const std::size_t sign = sign_between(at, next, letter); sign < next) {
            at = sign + 1;
            continue;
        }
        if (next >= places_.size()) break;
        if (const char16_t taken = places_[next].take(letter)) {
            if (const std::size_t behind = put(made.text, next, taken)) at = behind;
        } else if (const std::size_t sign = sign_between(next, places_.size(), letter);
                   sign < places_.size()) {
            end_field(made.text, sign);
            at = sign + 1;
        }
    }
    if (!with.empty()) at = skip_fixed(at);
    return made;
}

std::u16string place_mask::value(const std::u16string& text) const {
    std::u16string letters;
    for (std::size_t at = 0; at < std::min(text.size(), places_.size()); ++at)
        if (!is_fixed(at)) letters += text[at] == gap ? u' ' : text[at];
    letters.resize(letters.find_last_not_of(u' ') + 1);
    return letters;
}

std::u16string place_mask::seen(const std::u16string& text) const {
    std::size_t end = std::min(text.size(), places_.size());
    while (end && (is_fixed(end - 1) || text[end - 1] == gap)) --end;
    // What stands behind the last letter belongs to a text that is whole.
    if (end && text.find(gap) == text.npos) end = text.size();
    std::u16string result = text.substr(0, end);
    std::ranges::replace(result, gap, u' ');
    return result;
}

// Two digits for each field, but up to four for the year. Any sign between fields does for another, and a
// date that is written from its beginning may have its own order.
class date_mask final : public place_mask {
  public:
    date_mask(int kind, std::vector<date_field> fields, const shr::country& by)
        : place_mask(places_of(fields)), kind_(kind), fields_(std::move(fields)), by_(by) {
        halves_ = std::ranges::any_of(fields_,
                                      [](const date_field& each) { return each.what == date_field::half; });
    }

    static bool can_be_typed(const std::vector<date_field>& fields) {
        const auto has_name = [](const date_field& each) {
            return each.what == date_field::weekday || (each.what == date_field::month && each.letters > 2);
        };
        return std::ranges::none_of(fields, has_name) && std::ranges::any_of(fields, is_typed);
    }

    masked_text replaced(const std::u16string& text, std::size_t from, std::size_t to,
                         std::u16string_view with) const override;
    bool leads_out(std::size_t caret, char16_t sign) const override {
        return (parts_dates(sign) || sign == u':') && !has_passed(caret, sign) &&
               sign_between(caret, places_.size(), sign) >= places_.size();
    }
    std::u16string shown(std::u16string_view value) const override;
    std::u16string value(const std::u16string& text) const override;
    std::u16string begun_value(const std::u16string& text) const override;
    masked_text stepped(const std::u16string& text, std::size_t caret, int by, double) const override;
    std::u16string finished(const std::u16string& text) const override;

  protected:
    std::size_t put(std::u16string& text, std::size_t at, char16_t letter) const override;
    bool is_sign(char16_t typed, char16_t fixed) const override {
        return typed == fixed || (parts_dates(typed) && parts_dates(fixed));
    }
    void end_field(std::u16string& text, std::size_t sign) const override;

  private:
    struct span {
        std::size_t begin, end;
    };
    static bool is_typed(const date_field& each) { return each.what != date_field::fixed; }
    static std::vector<place> places_of(const std::vector<date_field>& fields);
    span places_of(int field) const;
    span places_of(date_field::kind what) const;
    // A whole year may be typed where two digits stand, unless an hour follows.
    bool has_short_year() const { return kind_ == shr_kind_date && length_of(date_field::year) == 2; }
    std::size_t length_of(date_field::kind what) const { return places_of(what).end - places_of(what).begin; }
    // The fields of a date in the order in which somebody has written it; none where the places tell it.
    std::array<date_field::kind, 3> other_order(std::u16string_view typed) const;
    // Of digits alone eight are a day, which may begin with the year, and fewer go on from field to field.
    // What makes no date that people mean stands there as it was typed, and has no value.
    std::optional<masked_text> without_signs(std::u16string_view typed) const;
    std::optional<int> number_in(const std::u16string& text, int field) const;
    std::u16string text_with(const shr_datetime& value) const;
    // The nearest day that the month has; nothing while a place is empty.
    std::optional<shr_datetime> nearest(const std::u16string& text) const;
    std::optional<shr_datetime> read(const std::u16string& text) const;

    int kind_;
    std::vector<date_field> fields_;
    const shr::country& by_;
    bool halves_ = false;
};

std::vector<place> date_mask::places_of(const std::vector<date_field>& fields) {
    std::vector<place> places;
    for (int number = 0; const date_field& each : fields) {
        if (each.what == date_field::fixed) {
            for (const char16_t letter : each.text) places.push_back({place::fixed, letter});
        } else if (each.what == date_field::half) {
            places.push_back({place::half, 0, number});
            if (each.letters > 3) places.push_back({place::fixed, u'M'});
        } else {
            const int digits = each.what == date_field::year && each.letters > 2 ? 4 : 2;
            places.insert(places.end(), static_cast<std::size_t>(digits), {place::digit, 0, number});
        }
        ++number;
    }
    return places;
}

date_mask::span date_mask::places_of(int field) const {
    span found{0, 0};
    while (places_[found.begin].field != field) ++found.begin;
    found.end = found.begin;
    while (found.end < places_.size() && places_[found.end].field == field) ++found.end;
    return found;
}

// Empty without such a field.
date_mask::span date_mask::places_of(date_field::kind what) const {
    const auto found = std::ranges::find(fields_, what, &date_field::what);
    return found == fields_.end() ? span{0, 0} : places_of(static_cast<int>(found - fields_.begin()));
}

std::array<date_field::kind, 3> date_mask::other_order(std::u16string_view typed) const {
    using enum date_field::kind;
    const date_field::kind written = first_written(typed, fields_, by_);
    const std::size_t years = places_of(year).begin, months = places_of(month).begin,
                      days = places_of(day).begin;
    if (written == fixed || !length_of(year) || !length_of(month) || !length_of(day)) return {};
    const bool is_own = places_of(written).begin == std::min({years, months, days});
    if (is_own && !has_short_year()) return {};
    if (written == year) return {year, month, day};
    return written == day ? std::array{day, month, year} : std::array{month, day, year};
}

std::optional<masked_text> date_mask::without_signs(std::u16string_view typed) const {
    using enum date_field::kind;
    const std::size_t digits = std::min(typed.find_first_not_of(u"0123456789"), typed.size());
    const bool is_signed = digits < typed.size() && parts_dates(typed[digits]);
    if (digits < 6 || is_signed || !length_of(month) || !length_of(day)) return {};
    if (length_of(year) != 4 && !has_short_year()) return {};
    const auto first = std::ranges::find_if(fields_, is_typed);
    if (!is_part_of_day(*first)) return {};
    if (const auto date = digits < 8 ? std::nullopt : day_of_digits(typed.substr(0, 8), fields_)) {
        std::u16string own;
        for (date_field each : fields_) {
            each.letters = std::max(each.letters, 2);
            if (is_part_of_day(each)) own += text_of(each, *date, halves_, by_);
        }
        return place_mask::replaced({}, 0, 0, own.append(typed.substr(8)));
    }
    masked_text made = place_mask::replaced({}, 0, 0, typed);
    const span years = places_of(year);
    const std::optional<int> its_year = number_in(made.text, places_[years.begin].field);
    const bool has_room = (kind_ == shr_kind_datetime || digits < (has_short_year() ? 7 : 8)) &&
                          (digits != 7 || tell_one_day(typed.substr(0, digits), fields_));
    if (has_room && (!its_year || is_usual_year(*its_year))) return made;
    made = {empty(), 0};
    for (const char16_t digit : typed.substr(0, digits))
        if (const std::size_t next = skip_fixed(made.caret);
            next < places_.size() && places_[next].take(digit))
            made.text[next] = digit, made.caret = next + 1;
    if (has_short_year()) std::fill_n(made.text.begin() + static_cast<std::ptrdiff_t>(years.begin), 2, gap);
    return place_mask::replaced(made.text, made.caret, made.caret, typed.substr(digits));
}

masked_text date_mask::replaced(const std::u16string& before, std::size_t from, std::size_t to,
                                std::u16string_view with) const {
    std::array<date_field::kind, 3> order{};
    if (!from && to >= before.size()) {
        if (const auto made = without_signs(with)) return *made;
        order = other_order(with);
    }
    if (order[0] == date_field::fixed) return place_mask::replaced(before, from, to, with);
    masked_text made{empty()};
    std::size_t end = 0;
    for (const date_field::kind each : order) end = std::max(end, places_of(each).end);
    for (const date_field::kind each : order) {
        const span place = places_of(each);
        made.caret = place.begin;
        if (each == date_field::year && has_short_year()) {
            const std::size_t digits = std::min(with.find_first_not_of(u"0123456789"), with.size());
            if (digits > 2) with.remove_prefix(digits - 2);
        }
        for (; !with.empty() && shr::is_digit(with[0]) && made.caret < place.end; with.remove_prefix(1))
            if (const std::size_t behind = put(made.text, made.caret, with[0])) made.caret = behind;
        if (each == order.back() && made.caret == place.end) made.caret = skip_fixed(end);
        if (with.empty()) return made;
        if (each != order.back() && parts_dates(with[0])) with.remove_prefix(1);
        end_field(made.text, place.end);
    }
    return place_mask::replaced(made.text, end, end, with);
}

std::optional<int> date_mask::number_in(const std::u16string& text, int field) const {
    span place = places_of(field);
    const date_field::kind what = fields_[static_cast<std::size_t>(field)].what;
    const std::size_t typed = text.find_last_not_of(gap, place.end - 1) + 1 - place.begin;
    // The century need not be typed, nor the 0 of a day or month.
    if ((what == date_field::year && typed == 2) ||
        ((what == date_field::month || what == date_field::day) && typed == 1))
        place.end = place.begin + typed;
    int number = 0;
    for (std::size_t at = place.begin; at < place.end; ++at) {
        if (text[at] == gap) return std::nullopt;
        number = shr::is_digit(text[at]) ? 10 * number + (text[at] - u'0') : text[at] == u'P';
    }
    const bool is_short = what == date_field::year && place.end - place.begin == 2;
    return is_short ? number + (number < 50 ? 2000 : 1900) : number;
}

// A first digit that nothing can follow is a whole number.
std::size_t date_mask::put(std::u16string& text, std::size_t at, char16_t letter) const {
    const int number = places_[at].field;
    const date_field& field = fields_[static_cast<std::size_t>(number)];
    if (field.what == date_field::half || field.what == date_field::year)
        return place_mask::put(text, at, letter);
    const span place = places_of(number);
    const field_range range = range_of(field, halves_);
    const int digit = letter - u'0';
    if (at == place.begin && 10 * digit <= range.most) {
        // What stood behind it may not go with it any more.
        if (text[at + 1] != gap && 10 * digit + (text[at + 1] - u'0') > range.most) text[at + 1] = gap;
        return place_mask::put(text, at, letter);
    }
    const int first = at == place.begin || text[place.begin] == gap ? 0 : text[place.begin] - u'0';
    const int whole = 10 * first + digit;
    if (whole < range.least || whole > range.most) return 0;
    text[place.begin] = static_cast<char16_t>(u'0' + first);
    text[place.begin + 1] = letter;
    return place.end;
}

void date_mask::end_field(std::u16string& text, std::size_t sign) const {
    if (!sign || places_[sign - 1].what != place::digit) return;
    const span place = places_of(places_[sign - 1].field);
    std::u16string typed = text.substr(place.begin, place.end - place.begin);
    std::erase(typed, gap);
    const std::size_t missing = place.end - place.begin - typed.size();
    if (typed.empty() || !missing) return;
    const bool is_short_year = typed.size() == 2;
    const std::u16string_view century = is_short_year ? typed[0] < u'5' ? u"20" : u"19" : u"000";
    text.replace(place.begin, place.end - place.begin, std::u16string(century.substr(0, missing)) + typed);
}

std::u16string date_mask::text_with(const shr_datetime& value) const {
    std::u16string text;
    for (date_field each : fields_) {
        if (is_typed(each) && each.what != date_field::half) each.letters = std::max(each.letters, 2);
        text += text_of(each, value, halves_, by_);
    }
    return text;
}

std::optional<shr_datetime> date_mask::nearest(const std::u16string& text) const {
    if (text.size() != places_.size()) return std::nullopt;
    shr_datetime value{};
    if (kind_ != shr_kind_time) value = {.year = 100, .month = 0, .day = 1};
    // Years and months first, since they decide what a day can be.
    for (const auto what : {date_field::year, date_field::month, date_field::day, date_field::half,
                            date_field::hour, date_field::minute, date_field::second})
        for (int field = 0; field < static_cast<int>(fields_.size()); ++field) {
            const date_field& each = fields_[static_cast<std::size_t>(field)];
            if (each.what != what) continue;
            const std::optional<int> number = number_in(text, field);
            const field_range range = range_of(each, halves_);
            if (!number || *number < range.least || *number > range.most) return std::nullopt;
            gui::put(each, *number, halves_, value);
        }
    return value;
}

std::optional<shr_datetime> date_mask::read(const std::u16string& text) const {
    const std::optional<shr_datetime> value = nearest(text);
    for (int field = 0; value && field < static_cast<int>(fields_.size()); ++field)
        if (fields_[static_cast<std::size_t>(field)].what == date_field::day &&
            number_in(text, field) != value->day)
            return std::nullopt;
    return value;
}

std::u16string date_mask::shown(std::u16string_view value) const {
    const std::u16string text(value);
    const auto fits = [&] {
        if (text.size() != places_.size()) return false;
        for (std::size_t at = 0; at < text.size(); ++at)
            if (is_fixed(at) ? text[at] != places_[at].letter : !places_[at].take(text[at])) return false;
        return true;
    };
    shr_datetime date{};
    if (!fits())
        for (const int kind : {kind_, shr_kind_datetime, shr_kind_date, shr_kind_time})
            if (!shr_datetime_parse(&date, text.c_str(), kind)) return text_with(date);
    return place_mask::shown(value);
}

std::u16string date_mask::value(const std::u16string& text) const {
    const std::optional<shr_datetime> date = read(text);
    std::array<char16_t, shr_datetime_text_size> usual;
    return date ? std::u16string(usual.data(), shr_datetime_format(usual.data(), &*date, kind_))
                : std::u16string();
}

std::u16string date_mask::begun_value(const std::u16string& text) const {
    if (kind_ != shr_kind_datetime || text.size() != places_.size()) return value(text);
    const std::u16string midnight = text_with({.year = 100, .month = 0, .day = 1});
    std::u16string whole = text;
    for (int field = 0; field < static_cast<int>(fields_.size()); ++field) {
        const date_field& each = fields_[static_cast<std::size_t>(field)];
        if (!is_typed(each) || is_part_of_day(each)) continue;
        const span place = places_of(field);
        const std::size_t length = place.end - place.begin;
        end_field(whole, place.end);
        if (whole[place.begin] == gap) whole.replace(place.begin, length, midnight, place.begin, length);
    }
    return value(whole);
}

std::u16string date_mask::finished(const std::u16string& text) const {
    const std::optional<shr_datetime> date = read(text);
    return date ? text_with(*date) : text;
}

// Around the ends of the field at the caret. What is not whole yet begins with the present.
masked_text date_mask::stepped(const std::u16string& text, std::size_t caret, int by, double) const {
    shr_datetime value{};
    if (const auto known = nearest(text))
        value = *known;
    else
        return shr_datetime_now(&value), masked_text{text_with(value), caret};
    std::size_t at = std::min(caret, places_.size() - 1);
    while (at && places_[at].field < 0) --at;
    at = places_[at].field < 0 ? skip_fixed(at) : at;
    const date_field& field = fields_[static_cast<std::size_t>(places_[at].field)];
    const field_range range = range_of(field, halves_);
    int most = range.most;
    if (field.what == date_field::day)
        for (shr_datetime last = value; gui::put(field, most, halves_, last), last.day < most;)
            most = last.day;
    const int length = most - range.least + 1, now = value_of(field, value, halves_) - range.least;
    gui::put(field, range.least + ((now + by) % length + length) % length, halves_, value);
    return {text_with(value), caret};
}

std::vector<place> places_of_text(std::u16string_view mask) {
    std::vector<place> places;
    for (std::size_t at = 0; at < mask.size() && mask[at] != u';'; ++at) {
        switch (mask[at]) {
            case u'@': places.push_back({place::any}); break;
            case u'#': places.push_back({place::digit}); break;
            case u'!': places.push_back({place::large}); break;
            case u'^': places.push_back({place::small}); break;
            case u'"':
            case u'\'':
                for (const char16_t quote = mask[at]; ++at < mask.size() && mask[at] != quote;)
                    places.push_back({place::fixed, mask[at]});
                break;
            case u'\\': ++at; [[fallthrough]];
            default:
                if (at < mask.size()) places.push_back({place::fixed, mask[at]});
        }
    }
    return places;
}

// Any text, as it is.
class no_mask final : public text_mask {
  public:
    masked_text replaced(const std::u16string& text, std::size_t from, std::size_t to,
                         std::u16string_view with) const override {
        return {text.substr(0, from) + std::u16string(with) + text.substr(to), from + with.size()};
    }
    std::u16string shown(std::u16string_view value) const override { return std::u16string(value); }
    std::u16string value(const std::u16string& text) const override { return text; }
    masked_text stepped(const std::u16string& text, std::size_t caret, int, double) const override {
        return {text, caret};
    }
};

}  // namespace

std::unique_ptr<text_mask> make_text_mask(mask_kind kind, std::u16string_view mask, const shr::country& by) {
    const bool has_date = kind == mask_kind::date || kind == mask_kind::datetime;
    switch (kind) {
        case mask_kind::text: {
            if (mask.empty()) return std::make_unique<no_mask>();
            std::vector<place> places = places_of_text(mask);
            if (std::ranges::all_of(places, [](const place& each) { return each.what == place::fixed; }))
                return nullptr;
            return std::make_unique<place_mask>(std::move(places));
        }
        case mask_kind::number:
        case mask_kind::number_too: return make_number_mask(mask, by);
        case mask_kind::date:
        case mask_kind::time:
        case mask_kind::datetime: {
            const std::u16string_view usual = !has_date                 ? u"[time]"
                                              : kind == mask_kind::date ? u"[shortdate]"
                                                                        : u"[shortdate] [time]";
            std::vector<date_field> fields = fields_of_mask(mask.empty() ? usual : mask, by);
            if (!date_mask::can_be_typed(fields)) return nullptr;
            const int its_kind = !has_date                 ? shr_kind_time
                                 : kind == mask_kind::date ? shr_kind_date
                                                           : shr_kind_datetime;
            return std::make_unique<date_mask>(its_kind, std::move(fields), by);
        }
        default: return nullptr;
    }
}

}  // namespace gui
