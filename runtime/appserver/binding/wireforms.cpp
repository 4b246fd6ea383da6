/*
 * Converts dates, times and decimals between a script's records and the doubles and text that
 * calls carry. take_day and take_part_of_day each fill only their half of a record, so a datetime
 * is read by calling both on the same one. Both check the number first and write the fields last.
 */
#include "wireforms.h"

#include <cmath>

#include "values/moments.h"

namespace appserver {

namespace {

constexpr shr_datetime first_day{0, 1858 - 1900, 10, 17, 0, 0, 0, 0};
constexpr double microseconds_per_day = moments::seconds_per_day * 1e6;
constexpr double most_days = 4e6;  // more than the calendar has

}  // namespace

double day_of(const shr_datetime& moment) {
    const shr_datetime day = moments::date_of(moment);
    return shr_date_days_after(&day, &first_day);
}

double part_of_day(const shr_datetime& moment) {
    const shr_datetime time = moments::time_of(moment);
    return (moments::order_times(time, {}) * 1e6 + time.microsecond) / microseconds_per_day;
}

bool take_day(double day, shr_datetime& moment) {
    shr_datetime found;
    // The negated comparison refuses NaN too, and the bound keeps the cast to 32 bits in range.
    if (!(std::abs(day) < most_days) || day != std::floor(day) ||
        !shr_date_add_days(&found, &first_day, static_cast<std::int32_t>(day)))
        return false;
    moment.year = found.year;
    moment.month = found.month;
    moment.day = found.day;
    return true;
}

bool take_part_of_day(double part, shr_datetime& moment) {
    // 0.25 gives 21600000000 microseconds, so 21600 seconds and 06:00:00. A part that rounds up to
    // a whole day is refused, not carried over.
    const double rounded = std::round(part * microseconds_per_day);
    if (!(rounded >= 0 && rounded < microseconds_per_day)) return false;
    const auto microseconds = static_cast<std::uint64_t>(rounded);
    const auto seconds = static_cast<std::uint32_t>(microseconds / 1000000);
    moment.microsecond = microseconds % 1000000;
    moment.hour = static_cast<std::uint8_t>(seconds / 3600);
    moment.minute = static_cast<std::uint8_t>(seconds / 60 % 60);
    moment.second = static_cast<std::uint8_t>(seconds % 60);
    return true;
}

std::string text_of(const shr_dec& number) {
    char16_t units[shr_dec_text_size];
    const std::uint32_t size = shr_dec_to_string(units, &number);
    return {units, units + size};
}

bool take_decimal(const std::string& text, shr_dec& number) {
    return text.size() < shr_dec_text_size && text.find_first_not_of("-0123456789.") == text.npos &&
           shr_dec_from_ansi(&number, text.c_str());
}

}  // namespace appserver
