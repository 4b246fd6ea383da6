// What a date mask shows, and its value. How people type it stands in datereading.cpp.
#include <algorithm>

#include "gui/controls/masks/datemask.h"

namespace gui {

namespace {

// The order of setting fields: year and month decide which days there are.
constexpr date_field::kind by_weight[]{date_field::year,  date_field::month, date_field::day,
                                       date_field::half,  date_field::hour,  date_field::minute,
                                       date_field::second};

// `letters` of a picker's short year behind all other fields: two digits or four can be typed there.
constexpr int short_or_whole = 3;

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

std::u16string date_mask::typed_in(const std::u16string& text, int field) const {
    const span place = places_of(field);
    std::u16string typed = text.substr(place.begin, place.end - place.begin);
    std::erase(typed, empty_place);
    return typed;
}

std::optional<int> date_mask::year_in(const std::u16string& text) const {
    const int field = number_of(date_field::year);
    return field < 0 ? std::nullopt : number_in(text, field);
}

std::optional<int> date_mask::number_in(const std::u16string& text, int field) const {
    span place = places_of(field);
    const auto& [what, letters, sign] = fields_[static_cast<std::size_t>(field)];
    // The century need not be typed, nor a 0 before another digit; of 12 the 1 may have been erased.
    if (what != date_field::year && what != date_field::half)
        while (place.begin < place.end && text[place.begin] == empty_place) ++place.begin;
    if (place.begin == place.end) return std::nullopt;
    const std::size_t typed = text.find_last_not_of(empty_place, place.end - 1) + 1 - place.begin;
    if (typed && (what == date_field::year ? typed == 2 : what != date_field::half))
        place.end = place.begin + typed;
    int number = 0;
    for (std::size_t at = place.begin; at < place.end; ++at) {
        if (text[at] == empty_place) return std::nullopt;
        number = shr::is_digit(text[at]) ? 10 * number + (text[at] - u'0') : text[at] == u'P';
    }
    if (what != date_field::year) return number;
    // 2627 are two years, the second of which was typed over the first.
    const bool is_short = place.end - place.begin == 2;
    const bool is_twice =
        is_of_picker_ && letters == short_or_whole && number / 100 != 19 && number / 100 != 20;
    if (!is_short && !is_twice) return number;
    if (!knows_short_years()) return std::nullopt;
    return number % 100 + (number % 100 < 50 ? 2000 : 1900);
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

std::optional<shr_datetime> date_mask::whole(const std::u16string& text, day_of_month which,
                                             bool has_time) const {
    if (text.size() != places_.size()) return std::nullopt;
    for (int field = 0; field < static_cast<int>(fields_.size()); ++field) {
        const date_field& each = fields_[static_cast<std::size_t>(field)];
        const bool is_needed = is_typed(each) && (has_time || is_part_of_day(each));
        if (is_needed && typed_in(text, field).empty()) return std::nullopt;
    }
    const shr_datetime first_day{.year = 100, .month = 0, .day = 1};
    return over(kind_ == shr_kind_time ? shr_datetime{} : first_day, text, -1, which);
}

std::u16string date_mask::shown(std::u16string_view value) const {
    const std::u16string text(value);
    // The value may be a text as the mask shows it, perhaps without its end.
    std::u16string own = text;
    if (text.size() < places_.size()) own += empty().substr(text.size());
    for (std::size_t at = 0; at < std::min(own.size(), places_.size()); ++at)
        if (!is_fixed(at) && own[at] == u' ') own[at] = empty_place;
    std::size_t fitting = 0;
    while (fitting < own.size() && fitting < places_.size() &&
           (places_[fitting].shown() == own[fitting] || places_[fitting].take(own[fitting])))
        ++fitting;
    if (fitting == own.size() && fitting == places_.size() &&
        (own.find(empty_place) == own.npos || !this->value(own).empty()))
        return own;
    shr_datetime date{};
    for (const int kind : {kind_, shr_kind_datetime, shr_kind_date, shr_kind_time})
        if (!shr_datetime_parse(&date, shr::date_as_plain(text, by_).c_str(), kind)) return text_with(date);
    return place_mask::shown(value);
}

std::u16string date_mask::plain(const std::optional<shr_datetime>& date) const {
    std::array<char16_t, shr_datetime_text_size> usual;
    return date ? std::u16string(usual.data(), shr_datetime_format(usual.data(), &*date, kind_))
                : std::u16string();
}

// Adds the year to a day and a month: 30/12 is the next to last day of this year.
std::u16string date_mask::with_year(const std::u16string& text, int this_year) const {
    const auto is_empty = [&](date_field::kind what) { return typed_in(text, number_of(what)).empty(); };
    if (!this_year || !has_day() || text.size() != places_.size() || !is_empty(date_field::year) ||
        is_empty(date_field::month) || is_empty(date_field::day))
        return text;
    const span year = places_of(date_field::year);
    std::u16string all = text;
    return all.replace(year.begin, year.end - year.begin,
                       shr::digits(this_year).substr(4 - length_of(date_field::year)));
}

// Completes a time: 9 is 9:00, and seconds may be missing. Without AM or PM, 12 is noon, all else morning.
std::u16string date_mask::with_ends(const std::u16string& text, int this_year) const {
    std::u16string all = with_year(text, this_year);
    if (text.size() != places_.size()) return all;
    for (const auto& [what, before] : {std::pair(date_field::minute, date_field::hour),
                                       std::pair(date_field::second, date_field::minute)}) {
        const span place = places_of(what);
        const int field = number_of(what), field_before = number_of(before);
        if (field >= 0 && field_before >= 0 && !typed_in(all, field_before).empty() &&
            typed_in(all, field).empty())
            all.replace(place.begin, place.end - place.begin, place.end - place.begin, u'0');
    }
    const span half = places_of(date_field::half);
    const int hour = number_of(date_field::hour);
    if (halves_ && hour >= 0 && !typed_in(all, hour).empty() && all[half.begin] == empty_place)
        all[half.begin] = number_in(all, hour) == 12 ? u'P' : u'A';
    return all;
}

std::u16string date_mask::finished(const std::u16string& text, int this_year) const {
    const std::optional<shr_datetime> date = whole(with_ends(text, this_year));
    return date ? text_with(*date) : text;
}

// Steps the field at the caret, around its ends. A text that is no date becomes the current moment.
masked_text date_mask::stepped(const std::u16string& text, std::size_t caret, int by, double) const {
    shr_datetime value{};
    if (const auto known = whole(with_ends(text, 0), day_of_month::nearest))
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
