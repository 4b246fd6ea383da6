// The text of a date picker: fields that can be entered one by one, and what stands between them. Made of a
// display mask as `shr/mask.h` describes it, and as people of a country read it.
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
    std::u16string text;  // of a fixed one

    bool operator==(const date_field&) const = default;
};

inline bool is_part_of_day(const date_field& field) {
    return field.what >= date_field::year && field.what <= date_field::day;
}

std::vector<date_field> fields_of_mask(std::u16string_view mask, const shr::country& by);
// The same date and time in numbers, in the order of the mask: how people type what it shows with names.
// Empty when a part of the date is missing. A year that the mask shows with two digits is "yyy" there: a
// whole one, which people may write as they see it.
std::u16string mask_in_numbers(std::u16string_view mask, const shr::country& by);
std::u16string text_of(const date_field& field, const shr_datetime& value, bool halves,
                       const shr::country& by);
// The moment in a text that has all that the fields show, with their names and words. What they don't show is
// the beginning of this century. Nothing for any other text, which may mean much.
std::optional<shr_datetime> moment_shown(std::u16string_view text, const std::vector<date_field>& fields,
                                         const shr::country& by);
// Signs between the fields of a date, of which people may type any for another.
inline bool parts_dates(char16_t sign) { return sign == u'.' || sign == u'/' || sign == u'-'; }
// What a written date begins with: 2026-12-31 with the year, 5.3.2026 with the day, all else as its fields
// do, or as in the country where these begin with a year that stands at the end. `fixed` without a sign.
date_field::kind first_written(std::u16string_view typed, const std::vector<date_field>& fields,
                               const shr::country& by);
// The day that eight digits without signs tell: in the order of the fields, or from the year on, as in
// 20260317, where that alone makes a date. Nothing when neither does.
std::optional<shr_datetime> day_of_digits(std::u16string_view digits, const std::vector<date_field>& fields);
// Seven digits lack the 0 of the day or of the month: 5032026 can only be the fifth of March, 2022031 can be
// much.
bool tell_one_day(std::u16string_view seven_digits, const std::vector<date_field>& fields);
// The year that is meant where a date is written without one.
int this_year();
// Other years in digits without signs show that another order of the fields was meant.
inline bool is_usual_year(int year) { return year > 1582 && year < 3000; }
// Any other one may be the beginning of something else: 1703 of 17032026.
inline bool is_near_year(int year) { return year >= 1900 && year < 2100; }

struct field_range {
    int least, most;
};
field_range range_of(const date_field& field, bool halves);
int value_of(const date_field& field, const shr_datetime& value, bool halves);
// A day that the month doesn't have becomes its last one.
void put(const date_field& field, int number, bool halves, shr_datetime& value);

}  // namespace gui
