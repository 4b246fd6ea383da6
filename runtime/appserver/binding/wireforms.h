// Values that are sent in another form than scripts have them.
//
// A date is the number of days since 1858-11-17, a time the part of the day that has passed, a decimal its
// text.
#pragma once

#include <string>
#include <string_view>

#include "shr/datetime.h"
#include "shr/decimal.h"

namespace appserver {

double day_of(const shr_datetime& moment);
double part_of_day(const shr_datetime& moment);
// Return false, and leave the record as it is, when the number is no date or time of the calendar.
[[nodiscard]] bool take_day(double day, shr_datetime& moment);
[[nodiscard]] bool take_part_of_day(double part, shr_datetime& moment);

std::string text_of(const shr_dec& number);
[[nodiscard]] bool take_decimal(const std::string& text, shr_dec& number);

}  // namespace appserver
