// Dates and times: taken apart, moved and measured.
#include "calendar.h"
#include "errornumbers.h"
#include "win/module.h"

using namespace sysfunc;

namespace {

// Of a date, and of a time.
std::uint32_t give_date_part(COB_THIS* session, std::uint32_t count,
                             std::int16_t (*part)(const shr_datetime&)) {
    arguments given(session, count);
    const shr_datetime date = given.datetime();
    return given.has_null() ? give_null(session, type_int) : give_int(session, part(date));
}
std::uint32_t give_time_part(COB_THIS* session, std::uint32_t count,
                             std::int16_t (*part)(const shr_datetime&)) {
    arguments given(session, count);
    const shr_datetime time = given.datetime();
    return given.has_null() ? give_number<type_int>(session, -1, true) : give_int(session, part(time));
}

std::uint32_t give_now(COB_THIS* session, std::uint16_t type) {
    shr_datetime now;
    shr_datetime_now(&now);
    return give_datetime(session, type, now);
}

}  // namespace

OV_EXPORT std::uint32_t fnToday(COB_THIS* session, std::uint32_t) { return give_now(session, type_date); }
OV_EXPORT std::uint32_t fnNow(COB_THIS* session, std::uint32_t) { return give_now(session, type_time); }

#define GIVE_PART(kind, function, part)                                            \
    OV_EXPORT std::uint32_t fn##function(COB_THIS* session, std::uint32_t count) { \
        return give_##kind##_part(session, count, part);                           \
    }
GIVE_PART(date, Day, day)
GIVE_PART(date, Month, month)
GIVE_PART(date, Year, year)
GIVE_PART(date, DayNumber, day_number)
GIVE_PART(time, Hour, hour)
GIVE_PART(time, Minute, minute)
GIVE_PART(time, Second, second)
#undef GIVE_PART

OV_EXPORT std::uint32_t fnDayName(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    shr_datetime date = date_of(given.datetime());
    if (given.has_null()) return give_null(session, type_string);
    return give_text(session, win::find_string(error::sunday + shr_date_day_number(&date)));
}

OV_EXPORT std::uint32_t fnDaysAfter(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const shr_datetime from = given.datetime(), to = given.datetime();
    if (given.has_null()) return give_null(session, type_long);
    return give_long(session, days_after(from, to));
}

OV_EXPORT std::uint32_t fnRelativeDate(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const shr_datetime date = given.datetime();
    const std::int32_t days = given.long_number();
    if (given.has_null()) return give_null(session, type_date);
    return give_datetime(session, type_date, relative_date(date, days));
}

OV_EXPORT std::uint32_t fnSecondsAfter(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const shr_datetime from = given.datetime(), to = given.datetime();
    if (given.has_null()) return give_null(session, type_long);
    return give_long(session, seconds_after(from, to));
}

OV_EXPORT std::uint32_t fnRelativeTime(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const shr_datetime time = given.datetime();
    const std::int32_t seconds = given.long_number();
    if (given.has_null()) return give_null(session, type_time);
    return give_datetime(session, type_time, relative_time(time, seconds));
}
