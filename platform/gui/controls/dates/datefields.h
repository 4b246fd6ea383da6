// The text of a date picker: fields that can be entered one by one, and what stands between them. They come
// from a display mask (`shr/mask.h`) and the rules of a country.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "shr/country.h"
#include "shr/datetime.h"

namespace gui {

struct date_field {
    enum kind : unsigned char { fixed, weekday, year, month, day, hour, minute, second, half } what = fixed;
    int letters = 0;
    std::u16string text;  // of a fixed field

    bool operator==(const date_field&) const = default;
};

inline bool is_part_of_day(const date_field& field) {
    return field.what >= date_field::year && field.what <= date_field::day;
}

std::vector<date_field> fields_of_mask(std::u16string_view mask, const shr::country& by);
// Returns a mask for typing: the same date and time, in the same order, with numbers for the names. Empty
// when year, month or day is missing. A year of two digits becomes "yyy", which takes two digits or four.
std::u16string mask_in_numbers(std::u16string_view mask, const shr::country& by);
std::u16string text_of(const date_field& field, const shr_datetime& value, bool halves,
                       const shr::country& by);
// Reads a text that is exactly what the fields show, with names and words. Parts that the fields don't show
// are those of 1 January 2000, 0:00. Returns nothing for any other text.
std::optional<shr_datetime> moment_shown(std::u16string_view text, const std::vector<date_field>& fields,
                                         const shr::country& by);
// Whether the sign separates the fields of a date. The user may type any of these signs for another.
inline bool parts_dates(char16_t sign) { return sign == u'.' || sign == u'/' || sign == u'-'; }
// Returns the field that a written date begins with; `fixed` for a text without separators. 2026-12-31 begins
// with the year, 5.3.2026 with the day. Other texts begin as `fields` do. If those begin with the year, but
// the text ends with it, the country decides between day and month.
date_field::kind first_written(std::u16string_view typed, const std::vector<date_field>& fields,
                               const shr::country& by);
// Returns the day that eight digits without separators mean, in the order of the fields, or with the year
// first, as in 20260317, when only that makes a date. Returns nothing when neither does.
std::optional<shr_datetime> day_of_digits(std::u16string_view digits, const std::vector<date_field>& fields);
// Whether seven digits, which lack the 0 of the day or the month, can mean only one day: 5032026 is the fifth
// of March, 2022031 can be several days.
bool tell_one_day(std::u16string_view seven_digits, const std::vector<date_field>& fields);
// Returns the current year, for dates that are written without one.
int this_year();
// Whether digits without separators can mean such a year. If not, the fields stand in another order.
inline bool is_usual_year(int year) { return year > 1582 && year < 3000; }
// Whether a year is near today. Any other may be the beginning of a longer text: 1703 of 17032026.
inline bool is_near_year(int year) { return year >= 1900 && year < 2100; }

struct field_range {
    int least, most;
};
field_range range_of(const date_field& field, bool halves);
int value_of(const date_field& field, const shr_datetime& value, bool halves);
// Sets a field. A day that the month doesn't have becomes its last one.
void put(const date_field& field, int number, bool halves, shr_datetime& value);

}  // namespace gui
