// Dates and times: taken apart, moved and measured.
#include "calendar.h"
#include "engine/errornumbers.h"
#include "win/module.h"

using namespace sysfunc;

namespace {

// Native callers also read the number of a null result.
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

OV_EXPORT std::uint32_t fnDay(COB_THIS* session, std::uint32_t count) {
    return give_part(session, count, day);
}
OV_EXPORT std::uint32_t fnMonth(COB_THIS* session, std::uint32_t count) {
    return give_part(session, count, month);
}
OV_EXPORT std::uint32_t fnYear(COB_THIS* session, std::uint32_t count) {
    return give_part(session, count, year);
}
OV_EXPORT std::uint32_t fnDayNumber(COB_THIS* session, std::uint32_t count) {
    return give_part(session, count, day_number);
}
OV_EXPORT std::uint32_t fnHour(COB_THIS* session, std::uint32_t count) {
    return give_part(session, count, hour, -1);
}
OV_EXPORT std::uint32_t fnMinute(COB_THIS* session, std::uint32_t count) {
    return give_part(session, count, minute, -1);
}
OV_EXPORT std::uint32_t fnSecond(COB_THIS* session, std::uint32_t count) {
    return give_part(session, count, second, -1);
}

OV_EXPORT std::uint32_t fnDayName(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    shr_datetime date = date_of(given.datetime());
    if (given.has_null()) return give_null(session, type_string);
    return give_text(session, win::find_string(error::sunday + shr_date_day_number(&date)));
}

OV_EXPORT std::uint32_t fnDaysAfter(COB_THIS* session, std::uint32_t count) {
    return give_distance(session, count, days_after);
}
OV_EXPORT std::uint32_t fnSecondsAfter(COB_THIS* session, std::uint32_t count) {
    return give_distance(session, count, seconds_after);
}
OV_EXPORT std::uint32_t fnRelativeDate(COB_THIS* session, std::uint32_t count) {
    return give_relative(session, count, type_date, relative_date);
}
OV_EXPORT std::uint32_t fnRelativeTime(COB_THIS* session, std::uint32_t count) {
    return give_relative(session, count, type_time, relative_time);
}
