// Functions that take dates and times apart, move them, and measure distances.
#include "calendar.h"
#include "engine/errornumbers.h"
#include "win/module.h"

using namespace sysfunc;

namespace {

// `of_null`: the number in a null result, which native callers read.
std::uint32_t give_part(COB_THIS* session, std::uint32_t count, std::int32_t part(const shr_datetime&),
                        std::int16_t of_null = 0) {
    arguments given(session, count);
    const shr_datetime moment = given.datetime();
    if (given.has_null()) return give_number<type_int>(session, of_null, true);
    return give_int(session, static_cast<std::int16_t>(part(moment)));
}

std::uint32_t give_distance(COB_THIS* session, std::uint32_t count,
                            std::int32_t distance(const shr_datetime&, const shr_datetime&)) {
    arguments given(session, count);
    const shr_datetime from = given.datetime(), to = given.datetime();
    if (given.has_null()) return give_null(session, type_long);
    return give_long(session, distance(from, to));
}

std::uint32_t give_relative(COB_THIS* session, std::uint32_t count, std::uint16_t type, auto relative) {
    arguments given(session, count);
    const shr_datetime from = given.datetime();
    const std::int32_t distance = given.long_number();
    if (given.has_null()) return give_null(session, type);
    return give_datetime(session, type, relative(from, distance));
}

std::uint32_t give_now(COB_THIS* session, std::uint16_t type) {
    shr_datetime now;
    shr_datetime_now(&now);
    return give_datetime(session, type, now);
}

}  // namespace

OV_EXPORT std::uint32_t fnToday(COB_THIS* session, std::uint32_t) { return give_now(session, type_date); }
OV_EXPORT std::uint32_t fnNow(COB_THIS* session, std::uint32_t) { return give_now(session, type_time); }

OV_SYSTEM_FUNCTION(fnDay, give_part, day)
OV_SYSTEM_FUNCTION(fnMonth, give_part, month)
OV_SYSTEM_FUNCTION(fnYear, give_part, year)
OV_SYSTEM_FUNCTION(fnDayNumber, give_part, day_number)
OV_SYSTEM_FUNCTION(fnHour, give_part, hour, -1)
OV_SYSTEM_FUNCTION(fnMinute, give_part, minute, -1)
OV_SYSTEM_FUNCTION(fnSecond, give_part, second, -1)

OV_EXPORT std::uint32_t fnDayName(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    shr_datetime date = date_of(given.datetime());
    if (given.has_null()) return give_null(session, type_string);
    return give_text(session, win::find_string(error::sunday + shr_date_day_number(&date)));
}

OV_SYSTEM_FUNCTION(fnDaysAfter, give_distance, days_after)
OV_SYSTEM_FUNCTION(fnSecondsAfter, give_distance, seconds_after)
OV_SYSTEM_FUNCTION(fnRelativeDate, give_relative, type_date, relative_date)
OV_SYSTEM_FUNCTION(fnRelativeTime, give_relative, type_time, relative_time)
