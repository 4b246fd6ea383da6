// Dates and times: taken apart, moved and measured.
#include "calendar.h"
#include "errornumbers.h"
#include "win/module.h"

using namespace sysfunc;

namespace {

constexpr std::int32_t seconds_per_day = 86400;

template <typename Part>
std::uint32_t give_date_part(COB_THIS* session, std::uint32_t count, Part part) {
    arguments given(session, count);
    shr_datetime date = date_of(given.datetime());
    if (given.has_null()) return give_null(session, type_int);
    return give_int(session, static_cast<std::int16_t>(part(date)));
}

std::uint32_t give_time_part(COB_THIS* session, std::uint32_t count, std::uint8_t shr_datetime::*part) {
    arguments given(session, count);
    shr_datetime time = time_of(given.datetime());
    if (given.has_null()) return give_number<type_int>(session, -1, true);
    return give_int(session, time.*part);
}

std::uint32_t give_now(COB_THIS* session, std::uint16_t type) {
    shr_datetime now;
    shr_datetime_now(&now);
    return give_datetime(session, type, now);
}

}  // namespace

OV_EXPORT std::uint32_t fnToday(COB_THIS* session, std::uint32_t) { return give_now(session, type_date); }
OV_EXPORT std::uint32_t fnNow(COB_THIS* session, std::uint32_t) { return give_now(session, type_time); }

OV_EXPORT std::uint32_t fnDay(COB_THIS* session, std::uint32_t count) {
    return give_date_part(session, count, [](const shr_datetime& date) { return date.day; });
}

OV_EXPORT std::uint32_t fnMonth(COB_THIS* session, std::uint32_t count) {
    return give_date_part(session, count, [](const shr_datetime& date) { return date.month + 1; });
}

// -1 for a year that has not four digits.
OV_EXPORT std::uint32_t fnYear(COB_THIS* session, std::uint32_t count) {
    return give_date_part(session, count, [](const shr_datetime& date) {
        int year = date.year + 1900;
        return year >= 1000 && year <= 9999 ? year : -1;
    });
}

// Sunday is 1.
OV_EXPORT std::uint32_t fnDayNumber(COB_THIS* session, std::uint32_t count) {
    return give_date_part(session, count,
                          [](const shr_datetime& date) { return shr_date_day_number(&date) + 1; });
}

OV_EXPORT std::uint32_t fnDayName(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    shr_datetime date = date_of(given.datetime());
    if (given.has_null()) return give_null(session, type_string);
    return give_text(session, win::find_string(error::sunday + shr_date_day_number(&date)));
}

OV_EXPORT std::uint32_t fnDaysAfter(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    shr_datetime from = date_of(given.datetime()), to = date_of(given.datetime());
    if (given.has_null()) return give_null(session, type_long);
    return give_long(session, shr_date_days_after(&to, &from));
}

OV_EXPORT std::uint32_t fnRelativeDate(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    shr_datetime date = date_of(given.datetime());
    std::int32_t days = given.long_number();
    if (given.has_null()) return give_null(session, type_date);
    shr_date_add_days(&date, &date, days);
    return give_datetime(session, type_date, date);
}

OV_EXPORT std::uint32_t fnHour(COB_THIS* session, std::uint32_t count) {
    return give_time_part(session, count, &shr_datetime::hour);
}
OV_EXPORT std::uint32_t fnMinute(COB_THIS* session, std::uint32_t count) {
    return give_time_part(session, count, &shr_datetime::minute);
}
OV_EXPORT std::uint32_t fnSecond(COB_THIS* session, std::uint32_t count) {
    return give_time_part(session, count, &shr_datetime::second);
}

OV_EXPORT std::uint32_t fnSecondsAfter(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    shr_datetime from = time_of(given.datetime()), to = time_of(given.datetime());
    if (given.has_null()) return give_null(session, type_long);
    return give_long(session, shr_time_seconds_after(&to, &from));
}

// In whole seconds, and no further than the first or the last one of the day.
OV_EXPORT std::uint32_t fnRelativeTime(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    shr_datetime time = time_of(given.datetime());
    std::int64_t seconds = given.long_number();
    if (given.has_null()) return give_null(session, type_time);
    seconds += shr_time_seconds_after(&time, &first_day);
    auto total = static_cast<int>(std::clamp<std::int64_t>(seconds, 0, seconds_per_day - 1));
    shr_datetime_set(&time, 0, 0, 0, total / 3600, total / 60 % 60, total % 60, 0);
    return give_datetime(session, type_time, time);
}
