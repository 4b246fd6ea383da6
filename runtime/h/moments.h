// What is computed with dates and times. The system functions and translated code share these.
//
// A date, a time and a datetime lie in the same record. The half that a value does not use may hold anything:
// zeros, the rest of the moment that it was taken from, or a mark (the hour 0xFF in a date, the year 0x8001
// in a time). So whoever makes one kind of another takes the halves from here.
#pragma once

#include <algorithm>
#include <cstdint>

#include "shr/datetime.h"

namespace moments {

// 1900-01-01 00:00:00.
inline constexpr shr_datetime first_day{0, 0, 0, 1, 0, 0, 0, 0};

// At 00:00:00; the first day when the record has no date.
inline shr_datetime date_of(const shr_datetime& value) {
    constexpr auto no_date = static_cast<std::int16_t>(0x8001);
    if (value.year == no_date || (!value.year && !value.month && !value.day)) return first_day;
    return {0, value.year, value.month, value.day, 0, 0, 0, 0};
}

// Without a date; 00:00:00 when the record has no time that exists.
inline shr_datetime time_of(const shr_datetime& value) {
    if (!shr_datetime_valid(&value, shr_kind_time)) return {};
    return {value.microsecond, 0, 0, 0, value.hour, value.minute, value.second, 0};
}

inline shr_datetime joined(const shr_datetime& date, const shr_datetime& time) {
    shr_datetime day = date_of(date), both = time_of(time);
    both.year = day.year;
    both.month = day.month;
    both.day = day.day;
    return both;
}

// The first day when there is no such date.
inline shr_datetime made_date(int year, int month, int day) {
    shr_datetime date;
    shr_datetime_set(&date, year, month, day, 0, 0, 0, 0);
    return date_of(date);
}
inline shr_datetime made_time(int hour, int minute, int second, std::uint32_t microsecond = 0) {
    shr_datetime time;
    shr_datetime_set(&time, 0, 0, 0, hour, minute, second, microsecond);
    return time_of(time);
}

inline std::int16_t day(const shr_datetime& date) { return date_of(date).day; }
inline std::int16_t month(const shr_datetime& date) {
    return static_cast<std::int16_t>(date_of(date).month + 1);
}
// -1 for a year that has not four digits.
inline std::int16_t year(const shr_datetime& date) {
    const int year = date_of(date).year + 1900;
    return static_cast<std::int16_t>(year >= 1000 && year <= 9999 ? year : -1);
}
// Sunday is 1.
inline std::int16_t day_number(const shr_datetime& date) {
    const shr_datetime day = date_of(date);
    return static_cast<std::int16_t>(shr_date_day_number(&day) + 1);
}
inline std::int16_t hour(const shr_datetime& time) { return time_of(time).hour; }
inline std::int16_t minute(const shr_datetime& time) { return time_of(time).minute; }
inline std::int16_t second(const shr_datetime& time) { return time_of(time).second; }

inline std::int32_t days_after(const shr_datetime& from, const shr_datetime& to) {
    const shr_datetime first = date_of(from), last = date_of(to);
    return shr_date_days_after(&last, &first);
}
inline std::int32_t seconds_after(const shr_datetime& from, const shr_datetime& to) {
    const shr_datetime first = time_of(from), last = time_of(to);
    return shr_time_seconds_after(&last, &first);
}

inline shr_datetime relative_date(const shr_datetime& from, std::int32_t days) {
    shr_datetime date = date_of(from);
    shr_date_add_days(&date, &date, days);
    return date;
}
// In whole seconds, and no further than the first or the last one of the day.
inline shr_datetime relative_time(const shr_datetime& from, std::int32_t seconds) {
    constexpr std::int64_t last = 86399;
    const std::int64_t wanted = std::int64_t{seconds_after(first_day, from)} + seconds;
    const auto total = static_cast<int>(std::clamp<std::int64_t>(wanted, 0, last));
    return made_time(total / 3600, total / 60 % 60, total % 60);
}

// As the difference in days; dates that surely exist need no counting.
inline int order_of_dates(const shr_datetime& a, const shr_datetime& b) {
    const auto surely_exists = [](const shr_datetime& date) {
        constexpr unsigned february = 1, months = 12;
        return date.month < months && date.day - 1u < (date.month == february ? 28 : 30);
    };
    if (a.year == b.year && a.month == b.month) return a.day - b.day;
    if (!surely_exists(a) || !surely_exists(b)) return shr_date_days_after(&a, &b);
    return a.year == b.year ? a.month - b.month : a.year - b.year;
}
// To the whole second.
inline int order_of_times(const shr_datetime& a, const shr_datetime& b) {
    return shr_time_seconds_after(&a, &b);
}
inline int order_of_datetimes(const shr_datetime& a, const shr_datetime& b) {
    if (const int days = order_of_dates(a, b)) return days;
    if (const int seconds = order_of_times(a, b)) return seconds;
    return shr_datetime_compare(&a, &b);
}

}  // namespace moments
