#include "gui/controls/masks/datemask.h"

#include <algorithm>

namespace gui {

namespace {

// Years and months decide what a day can be.
constexpr date_field::kind by_weight[]{date_field::year,  date_field::month, date_field::day,
                                       date_field::half,  date_field::hour,  date_field::minute,
                                       date_field::second};

// A year of which a picker shows two digits. Any year can be typed there, since nothing follows.
constexpr int short_or_whole = 3;

constexpr std::u16string_view ten_digits = u"0123456789";

std::size_t leading_digits(std::u16string_view text) {
    return std::min(text.find_first_not_of(ten_digits), text.size());
}

// What two places can hold of a whole year. One of another century would become a wrong one: it stays begun.
std::u16string_view short_year(std::u16string_view digits) {
    if (digits.size() < 3) return digits;
    const bool is_held = digits.size() == 4 && digits >= u"1950" && digits < u"2050";
    return is_held ? digits.substr(2) : digits.substr(0, 1);
}

bool is_possible(date_field::kind part, std::u16string_view two_digits) {
    return two_digits > u"00" && two_digits <= (part == date_field::month ? u"12" : u"31");
}

}  // namespace

date_mask::date_mask(int kind, std::vector<date_field> fields, const shr::country& by)
    : place_mask(places_of(fields)), kind_(kind), fields_(std::move(fields)), by_(by) {
    halves_ = std::ranges::count(fields_, date_field::half, &date_field::what) > 0;
}

bool date_mask::can_be_typed(const std::vector<date_field>& fields) {
    const auto has_name = [](const date_field& each) {
        return each.what == date_field::weekday || (each.what == date_field::month && each.letters > 2);
    };
    return std::ranges::none_of(fields, has_name) && std::ranges::any_of(fields, is_typed);
}

std::unique_ptr<date_mask> date_mask::of_picker(std::vector<date_field> fields, const shr::country& by) {
    int kind = shr_kind_date;
    for (date_field& each : fields) {
        if (each.what == date_field::weekday) each = {date_field::fixed, 0, {}};
        if (each.what == date_field::month) each.letters = 2;
        if (each.what > date_field::day) kind = shr_kind_datetime;
    }
    const auto last = std::ranges::find_if(fields.rbegin(), fields.rend(), is_typed);
    if (last != fields.rend() && last->what == date_field::year && last->letters < 3)
        last->letters = short_or_whole;
    auto made = std::make_unique<date_mask>(kind, std::move(fields), by);
    made->is_of_picker_ = true;
    return made;
}

int date_mask::field_at(std::size_t caret) const {
    const std::size_t next = skip_fixed(caret);
    if (next < places_.size()) return places_[next].field;
    const auto last = std::ranges::find_if(places_.rbegin(), places_.rend(),
                                           [](const mask_place& each) { return each.field >= 0; });
    return last == places_.rend() ? -1 : last->field;
}

std::vector<mask_place> date_mask::places_of(const std::vector<date_field>& fields) {
    std::vector<mask_place> places;
    for (int number = 0; const date_field& each : fields) {
        if (each.what == date_field::fixed) {
            for (const char16_t letter : each.text) places.push_back({mask_place::fixed, letter});
        } else if (each.what == date_field::half) {
            places.push_back({mask_place::half, 0, number});
            if (each.letters > 3) places.push_back({mask_place::fixed, u'M'});
        } else {
            const int digits = each.what == date_field::year && each.letters > 2 ? 4 : 2;
            places.insert(places.end(), static_cast<std::size_t>(digits), {mask_place::digit, 0, number});
        }
        ++number;
    }
    return places;
}

date_mask::span date_mask::places_of(int field) const {
    span found{0, 0};
    while (found.begin < places_.size() && places_[found.begin].field != field) ++found.begin;
    found.end = found.begin;
    while (found.end < places_.size() && places_[found.end].field == field) ++found.end;
    return found;
}

// Empty without such a field.
date_mask::span date_mask::places_of(date_field::kind what) const {
    const auto found = std::ranges::find(fields_, what, &date_field::what);
    return found == fields_.end() ? span{0, 0} : places_of(static_cast<int>(found - fields_.begin()));
}

std::u16string date_mask::typed_in(const std::u16string& text, int field) const {
    const span place = places_of(field);
    std::u16string typed = text.substr(place.begin, place.end - place.begin);
    std::erase(typed, empty_place);
    return typed;
}

masked_text date_mask::typed(const std::u16string& before, std::size_t from, std::size_t to,
                             std::u16string_view letters) const {
    const std::u16string kept = place_mask::replaced(before, from, to, {}).text;
    return seen(kept).empty() ? replaced({}, 0, 0, letters) : read(kept, from, letters).made;
}

date_mask::typed_row date_mask::read(const std::u16string& before, std::size_t from,
                                     std::u16string_view letters) const {
    const typed_row by_fields = read_fields(before, begin_of_time(from, letters), letters);
    if (!write_day(letters, from, by_fields)) return by_fields;
    typed_row day{replaced({}, 0, 0, letters)};
    const bool has_signs = std::ranges::any_of(letters, parts_dates);
    for (int field = 0; field < static_cast<int>(fields_.size()); ++field) {
        const span place = places_of(field);
        const std::size_t length = place.end - place.begin;
        const bool is_written = !has_signs && is_part_of_day(fields_[static_cast<std::size_t>(field)]);
        if (!is_written && typed_in(day.made.text, field).empty())
            day.made.text.replace(place.begin, length, before, place.begin, length);
    }
    return day;
}

// Letter by letter, each field leading to the next one.
date_mask::typed_row date_mask::read_fields(const std::u16string& before, std::size_t from,
                                            std::u16string_view letters) const {
    typed_row row{{before, from}};
    masked_text& made = row.made;
    span anew{0, 0};        // the field whose first digit has been typed
    bool is_ended = false;  // a sign stands behind the last field
    for (const char16_t letter : letters) {
        const bool is_digit = shr::is_digit(letter);
        if (is_of_picker_ && is_digit && (made.caret >= places_.size() || is_ended)) {
            is_ended = false;
            const std::optional<int> year = year_in(made.text);
            if (year && !is_near_year(*year)) row.fits = false;
            row.repeats = true;
            const span last = places_of(field_at(made.caret));
            made = place_mask::replaced(made.text, last.begin, last.end, {});
        }
        const std::size_t next = skip_fixed(made.caret);
        if (is_digit && next < places_.size()) {
            const span place = places_of(places_[next].field);
            if (next == place.begin) anew = place;
        } else if (!is_digit && made.caret > anew.begin && made.caret < anew.end) {
            // A sign ends it, whatever had stood behind the caret.
            std::fill(made.text.begin() + static_cast<std::ptrdiff_t>(made.caret),
                      made.text.begin() + static_cast<std::ptrdiff_t>(anew.end), empty_place);
        }
        masked_text with = place_mask::replaced(made.text, made.caret, made.caret, {&letter, 1});
        const bool has_no_place = with.caret == made.caret && with.text == made.text;
        if (is_digit && has_no_place) row.fits = false;
        is_ended = !is_digit && has_no_place && made.caret > anew.begin && made.caret < anew.end;
        made = std::move(with);
    }
    return row;
}

// 17:45 typed into the minute is a whole time, too: its sign has no place behind that field.
std::size_t date_mask::begin_of_time(std::size_t from, std::u16string_view letters) const {
    const std::size_t digits = letters.find_last_of(ten_digits) + 1,
                      hours = places_of(date_field::hour).begin;
    const auto signs = std::ranges::count(letters.substr(0, digits), u':');
    const auto behind =
        std::count_if(places_.begin() + static_cast<std::ptrdiff_t>(std::min(from, places_.size())),
                      places_.end(), [](const mask_place& each) { return each.letter == u':'; });
    return signs > behind && length_of(date_field::hour) ? std::min(from, hours) : from;
}

bool date_mask::write_day(std::u16string_view letters, std::size_t from, const typed_row& by_fields) const {
    if (!has_day()) return false;
    const auto own = std::ranges::find_if(fields_, is_part_of_day);
    const bool is_from_first = skip_fixed(from) == places_of(own->what).begin;
    const std::size_t digits = leading_digits(letters);
    if (digits && digits < letters.size() && parts_dates(letters[digits])) {
        if (digits == 4) return first_written(letters, fields_, by_) == date_field::year;
        const std::size_t next = leading_digits(letters.substr(digits + 1));
        const std::size_t second = digits + 1 + next;
        const bool has_two = next && next < 3 && second < letters.size() && parts_dates(letters[second]);
        return digits < 3 && (is_from_first || has_two);
    }
    if (!is_part_of_day(*std::ranges::find_if(fields_, is_typed))) return false;
    if (is_from_first && !(by_fields.repeats && by_fields.fits)) return digits > 5;
    if (digits < 8) return false;
    const bool is_day = day_of_digits(letters.substr(0, 8), fields_).has_value();
    const std::optional<int> year = year_in(by_fields.made.text);
    const bool is_odd = year && !is_near_year(*year);
    if (is_odd && !is_of_picker_) return true;
    return is_day && (is_from_first || is_odd || by_fields.repeats || !by_fields.fits);
}

std::optional<int> date_mask::year_in(const std::u16string& text) const {
    const auto field = std::ranges::find(fields_, date_field::year, &date_field::what);
    return field == fields_.end() ? std::nullopt : number_in(text, static_cast<int>(field - fields_.begin()));
}

std::array<date_field::kind, 3> date_mask::written_order(std::u16string_view typed) const {
    using enum date_field::kind;
    const date_field::kind written = first_written(typed, fields_, by_);
    if (written == fixed || !has_day()) return {};
    if (written == year) return {year, month, day};
    return written == day ? std::array{day, month, year} : std::array{month, day, year};
}

std::optional<masked_text> date_mask::without_signs(std::u16string_view typed) const {
    using enum date_field::kind;
    const std::size_t digits = leading_digits(typed);
    const bool is_signed = digits < typed.size() && parts_dates(typed[digits]);
    if (digits < 6 || is_signed || !length_of(month) || !length_of(day)) return {};
    if (length_of(year) != 4 && !has_short_year()) return {};
    const auto first = std::ranges::find_if(fields_, is_typed);
    if (!is_part_of_day(*first)) return {};
    if (const auto date = digits < 8 ? std::nullopt : day_of_digits(typed.substr(0, 8), fields_)) {
        char16_t plain[shr_datetime_text_size];
        std::u16string day(plain, shr_datetime_format(plain, &*date, shr_kind_date));
        return replaced({}, 0, 0, day.append(typed.substr(8)));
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
    if (has_short_year())
        std::fill_n(made.text.begin() + static_cast<std::ptrdiff_t>(years.begin), 2, empty_place);
    return place_mask::replaced(made.text, made.caret, made.caret, typed.substr(digits));
}

// The digits of one part of a signed date, from the beginning of the text.
void date_mask::take_part(masked_text& made, date_field::kind part, std::u16string_view& with) const {
    const span place = places_of(part);
    std::u16string_view digits = with.substr(0, leading_digits(with));
    made.caret = place.begin;
    const bool is_whole_year = part == date_field::year && length_of(part) == 2 &&
                               (has_short_year() || (digits.size() == 4 && short_year(digits).size() == 2));
    if (is_whole_year) {
        with.remove_prefix(digits.size());
        digits = short_year(digits);
    }
    std::size_t taken = 0;
    if (part != date_field::year && digits.size() == 2 && !is_possible(part, digits)) {
        made.text.replace(place.begin, 2, digits);  // it stands there without a value
        taken = 2;
        made.caret = place.end;
    }
    for (; taken < digits.size() && made.caret < place.end; ++taken)
        if (const std::size_t behind = put(made.text, made.caret, digits[taken])) made.caret = behind;
    if (!is_whole_year) with.remove_prefix(taken);
}

masked_text date_mask::replaced(const std::u16string& before, std::size_t from, std::size_t to,
                                std::u16string_view with) const {
    std::array<date_field::kind, 3> order{};
    if (!from && to >= before.size()) {
        if (const auto made = without_signs(with)) return *made;
        order = written_order(with);
    }
    if (order[0] == date_field::fixed) return place_mask::replaced(before, from, to, with);
    masked_text made{empty()};
    std::size_t end = 0;
    for (const date_field::kind each : order) end = std::max(end, places_of(each).end);
    for (const date_field::kind each : order) {
        take_part(made, each, with);
        const span place = places_of(each);
        if (each == order.back() && made.caret == place.end) made.caret = skip_fixed(end);
        if (with.empty()) return made;
        if (each != order.back() && parts_dates(with[0])) with.remove_prefix(1);
        end_field(made.text, 0, place.end);
    }
    return place_mask::replaced(made.text, end, end, with);
}

std::optional<int> date_mask::number_in(const std::u16string& text, int field) const {
    span place = places_of(field);
    const auto& [what, letters, sign] = fields_[static_cast<std::size_t>(field)];
    const std::size_t typed = text.find_last_not_of(empty_place, place.end - 1) + 1 - place.begin;
    // The century need not be typed, nor the 0 of a day or month.
    if ((what == date_field::year && typed == 2) ||
        ((what == date_field::month || what == date_field::day) && typed == 1))
        place.end = place.begin + typed;
    int number = 0;
    for (std::size_t at = place.begin; at < place.end; ++at) {
        if (text[at] == empty_place) return std::nullopt;
        number = shr::is_digit(text[at]) ? 10 * number + (text[at] - u'0') : text[at] == u'P';
    }
    if (what != date_field::year) return number;
    // 2627 are two years, the second of which was typed over the first.
    const bool is_short = place.end - place.begin == 2,
               is_twice = letters == short_or_whole && number / 100 != 19 && number / 100 != 20;
    if (!is_short && !is_twice) return number;
    return number % 100 + (number % 100 < 50 ? 2000 : 1900);
}

// A first digit that nothing can follow is a whole number.
std::size_t date_mask::put(std::u16string& text, std::size_t at, char16_t letter) const {
    const int number = places_[at].field;
    const date_field& field = fields_[static_cast<std::size_t>(number)];
    const span place = places_of(number);
    // A year is typed anew: 26 over 2031 is 2026.
    if (field.what == date_field::year && at == place.begin)
        std::fill_n(text.begin() + static_cast<std::ptrdiff_t>(at), place.end - at, empty_place);
    if (field.what == date_field::half || field.what == date_field::year)
        return place_mask::put(text, at, letter);
    const field_range range = range_of(field, halves_);
    const int digit = letter - u'0';
    if (at == place.begin && 10 * digit <= range.most) {
        // What stood behind it may not go with it any more.
        if (text[at + 1] != empty_place && 10 * digit + (text[at + 1] - u'0') > range.most)
            text[at + 1] = empty_place;
        return place_mask::put(text, at, letter);
    }
    const int first = at == place.begin || text[place.begin] == empty_place ? 0 : text[place.begin] - u'0';
    const int whole = 10 * first + digit;
    if (whole < range.least || whole > range.most) return 0;
    text[place.begin] = static_cast<char16_t>(u'0' + first);
    text[place.begin + 1] = letter;
    return place.end;
}

bool date_mask::end_field(std::u16string& text, std::size_t, std::size_t sign) const {
    if (!sign || places_[sign - 1].what != mask_place::digit) return true;
    const int field = places_[sign - 1].field;
    const bool is_year = fields_[static_cast<std::size_t>(field)].what == date_field::year;
    const span place = places_of(field);
    std::u16string typed = text.substr(place.begin, place.end - place.begin);
    std::erase(typed, empty_place);
    const std::size_t length = place.end - place.begin;
    if (typed.empty() || typed.size() == length || (is_year && typed.size() != 2)) return true;
    const std::u16string_view before = length == 2 ? u"0" : typed[0] < u'5' ? u"20" : u"19";
    text.replace(place.begin, length, std::u16string(before) + typed);
    return true;
}

std::u16string date_mask::text_with(const shr_datetime& value) const {
    std::u16string text;
    for (date_field each : fields_) {
        if (is_typed(each) && each.what != date_field::half) each.letters = std::max(each.letters, 2);
        text += text_of(each, value, halves_, by_);
    }
    return text;
}

std::optional<shr_datetime> date_mask::over(const shr_datetime& value, const std::u16string& text, int open,
                                            day_of_month which) const {
    shr_datetime made = value;
    for (const date_field::kind what : by_weight)
        for (int field = 0; field < static_cast<int>(fields_.size()); ++field) {
            const date_field& each = fields_[static_cast<std::size_t>(field)];
            if (each.what != what || field == open || typed_in(text, field).empty()) continue;
            const std::optional<int> number = number_in(text, field);
            const field_range range = range_of(each, halves_);
            if (!number || *number < range.least || *number > range.most) return std::nullopt;
            gui::put(each, *number, halves_, made);
            if (what == date_field::day && which == day_of_month::exact && made.day != *number)
                return std::nullopt;
        }
    return made;
}

std::optional<shr_datetime> date_mask::whole(const std::u16string& text, day_of_month which) const {
    if (text.size() != places_.size()) return std::nullopt;
    for (int field = 0; field < static_cast<int>(fields_.size()); ++field)
        if (is_typed(fields_[static_cast<std::size_t>(field)]) && typed_in(text, field).empty())
            return std::nullopt;
    const shr_datetime first_day{.year = 100, .month = 0, .day = 1};
    return over(kind_ == shr_kind_time ? shr_datetime{} : first_day, text, -1, which);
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
            if (!shr_datetime_parse(&date, shr::date_as_plain(text, by_).c_str(), kind))
                return text_with(date);
    return place_mask::shown(value);
}

std::u16string date_mask::value(const std::u16string& text) const {
    const std::optional<shr_datetime> date = whole(text);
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
        end_field(whole, 0, place.end);
        if (whole[place.begin] == empty_place)
            whole.replace(place.begin, length, midnight, place.begin, length);
    }
    return value(whole);
}

std::u16string date_mask::finished(const std::u16string& text) const {
    const std::optional<shr_datetime> date = whole(text);
    return date ? text_with(*date) : text;
}

// Around the ends of the field at the caret. What is not whole yet begins with the present.
masked_text date_mask::stepped(const std::u16string& text, std::size_t caret, int by, double) const {
    shr_datetime value{};
    if (const auto known = whole(text, day_of_month::nearest))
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

}  // namespace gui
