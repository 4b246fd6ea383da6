// What the functions on dates and times share.
//
// A date, a time and a datetime lie in the same record. The half that a value does not use may hold anything:
// zeros, the rest of the moment that it was taken from, or a mark (the hour 0xFF in a date, the year 0x8001
// in a time). So whoever makes one kind of another takes the halves from here.
#pragma once

#include "arguments.h"

namespace sysfunc {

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

inline bool is_moment(const value_record& value) {
    return !value.is_array() &&
           (value.type == type_date || value.type == type_time || value.type == type_datetime);
}

// Null for null, and for what is no date, time or datetime.
inline const shr_datetime* moment_in(COB_THIS* session, const value_record& value) {
    if (!is_moment(value) || value.is_null()) return nullptr;
    return static_cast<const shr_datetime*>(ot_get_valptr(session, &value));
}

}  // namespace sysfunc
