// Converts seconds since 1970 UTC to local dates and times and back, by the time zone's rules for that date.
#pragma once

#include <cstdint>
#include <string_view>

#include "shr/datetime.h"

namespace shr {

// Sets the microseconds to 0. Returns false and leaves the record when the year is outside its range.
[[nodiscard]] bool local_time(shr_datetime& record, std::int64_t seconds);
// A time that comes twice when clocks are put back means the first one. A time that they skip counts as if
// they had not been put forward yet. The record must be valid.
std::int64_t seconds_of_local(const shr_datetime& record);

// Reads a datetime as datetime.h does, also with a time zone behind it, as services send it: "Z" or an offset
// such as +02:00, +0200 or +02. With one, the result is converted to local time. On failure the record stays.
[[nodiscard]] bool parse_moment(shr_datetime& record, std::u16string_view text);

}  // namespace shr
