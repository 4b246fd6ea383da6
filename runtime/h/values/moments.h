// Reading dates and times, and computing with them.
//
// A date, a time and a datetime lie in the same record. The half that a value does not use may hold anything:
// zeros, the rest of the moment that it was taken from, or a mark (the hour 0xFF in a date, the year 0x8001
// in a time). So code that makes one kind of another takes the halves with date_of and time_of.
#pragma once

#include <algorithm>
#include <bit>

#include "shr/country.h"
#include "shr/datetime.h"

namespace moments {

inline constexpr std::int32_t seconds_per_day = 86400;
// 1900-01-01 00:00:00.
inline constexpr shr_datetime first_day{0, 0, 0, 1, 0, 0, 0, 0};

// Returns the date at 00:00:00; the first day when the record has no date.
inline shr_datetime date_of(const shr_datetime& value) {
    constexpr auto no_date = static_cast<std::int16_t>(0x8001);
    if (value.year == no_date || (!value.year && !value.month && !value.day)) return first_day;
    return {0, value.year, value.month, value.day, 0, 0, 0, 0};
}

// A shr_datetime in two words: the processor would delay a copy of one that was written byte by byte.
struct [[gnu::packed]] halves {
    std::uint64_t date;  // the microseconds, and the date above them
    std::uint32_t time;

    operator shr_datetime() const { return std::bit_cast<shr_datetime>(*this); }
};
inline halves existing_time(std::uint32_t hour, std::uint32_t minute, std::uint32_t second,
                            std::uint32_t microsecond = 0) {
    return {microsecond, hour | minute << 8 | second << 16};
}

// Returns the time without a date; 00:00:00 when the record has no time that exists.
inline halves time_of(const shr_datetime& value) {
    const bool exists =
        value.hour < 24 && value.minute < 60 && value.second < 60 && value.microsecond < 1000000;
    return exists ? existing_time(value.hour, value.minute, value.second, value.microsecond) : halves{};
}

inline shr_datetime joined(const shr_datetime& date, const shr_datetime& time) {
    shr_datetime day = date_of(date), both = time_of(time);
    both.year = day.year;
    both.month = day.month;
    both.day = day.day;
    return both;
}

// These three compare: the result is below 0, 0 or above 0.
inline std::int32_t order_dates(const shr_datetime& a, const shr_datetime& b) {
    const auto number = [](const shr_datetime& date) {
        return date.year * 0x10000 + date.month * 0x100 + date.day;
    };
    return number(a) - number(b);
}
inline std::int32_t order_times(const shr_datetime& a, const shr_datetime& b) {
    const auto number = [](const shr_datetime& time) {
        return time.hour * 3600 + time.minute * 60 + time.second;
    };
    return number(a) - number(b);
}
inline std::int32_t order_datetimes(const shr_datetime& a, const shr_datetime& b) {
    if (const std::int32_t dates = order_dates(a, b)) return dates;
    if (const std::int32_t times = order_times(a, b)) return times;
    return (a.microsecond > b.microsecond) - (a.microsecond < b.microsecond);
}

inline std::int32_t day(const shr_datetime& date) { return date_of(date).day; }
inline std::int32_t month(const shr_datetime& date) { return date_of(date).month + 1; }
// -1 for a year that has not four digits.
inline std::int32_t year(const shr_datetime& date) {
    const int year = date_of(date).year + 1900;
    return year >= 1000 && year <= 9999 ? year : -1;
}
// Sunday is 1.
inline std::int32_t day_number(const shr_datetime& date) {
    const shr_datetime day = date_of(date);
    return static_cast<std::int32_t>(shr_date_day_number(&day)) + 1;
}
inline std::int32_t hour(const shr_datetime& time) {
    return static_cast<std::int32_t>(time_of(time).time & 0xFF);
}
inline std::int32_t minute(const shr_datetime& time) {
    return static_cast<std::int32_t>(time_of(time).time >> 8 & 0xFF);
}
inline std::int32_t second(const shr_datetime& time) {
    return static_cast<std::int32_t>(time_of(time).time >> 16);
}

inline std::int32_t days_after(const shr_datetime& from, const shr_datetime& to) {
    const shr_datetime first = date_of(from), last = date_of(to);
    return shr_date_days_after(&last, &first);
}
inline std::int32_t seconds_after(const shr_datetime& from, const shr_datetime& to) {
    return order_times(time_of(to), time_of(from));
}
inline shr_datetime relative_date(const shr_datetime& from, std::int32_t days) {
    shr_datetime date = date_of(from);
    shr_date_add_days(&date, &date, days);
    return date;
}
// Reads the date or the time in a text that may have both. Returns false, and leaves the record as it is,
// when there is none. Dates with the day first are read as in the user's country.
inline bool read_moment(shr_datetime& to, const char16_t* text, int kind) {
    std::u16string plain;
    return shr_datetime_parse_ex(&to, shr::date_of_user(text, plain), kind, 0) == 0;
}
inline bool is_text_of(const char16_t* text, int kind) {
    shr_datetime found;
    return read_moment(found, text, kind);
}

// Read a date or a time; the first day, or 00:00:00, when the text has none.
inline shr_datetime date_in(const char16_t* text) {
    shr_datetime found = first_day;
    read_moment(found, text, shr_kind_date);
    return date_of(found);
}
inline shr_datetime time_in(const char16_t* text) {
    shr_datetime found{};
    read_moment(found, text, shr_kind_time);
    return time_of(found);
}
inline shr_datetime date(std::int32_t year, std::int32_t month, std::int32_t day) {
    shr_datetime made = first_day;
    shr_datetime_set(&made, year, month, day, 0, 0, 0, 0);
    return date_of(made);
}
inline halves time(std::int32_t hour, std::int32_t minute, std::int32_t second) {
    const auto h = static_cast<std::uint32_t>(hour), m = static_cast<std::uint32_t>(minute),
               s = static_cast<std::uint32_t>(second);
    return h < 24 && m < 60 && s < 60 ? existing_time(h, m, s) : halves{};
}

// Adds seconds, but not beyond the first or the last second of the day. Microseconds are dropped.
inline halves relative_time(const shr_datetime& from, std::int32_t seconds) {
    const std::int64_t wanted = std::int64_t{order_times(time_of(from), {})} + seconds;
    const auto total = static_cast<std::int32_t>(std::clamp<std::int64_t>(wanted, 0, seconds_per_day - 1));
    return time(total / 3600, total / 60 % 60, total % 60);
}

}  // namespace moments
