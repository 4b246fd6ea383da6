// Moments as seconds since 1970-01-01 00:00:00 UTC, and the local dates and times that they are, by the rules
// that the time zone had or will have then.
#pragma once

#include <cstdint>
#include <string_view>

#include "shr/datetime.h"

namespace shr {

// Without microseconds. False when the year is none that a record can have; then the record stays.
[[nodiscard]] bool local_time(shr_datetime& record, std::int64_t seconds);
// For a time that comes twice when clocks are put back, the first. One that they skip counts as if they had
// not been put forward yet. The record must be valid.
std::int64_t seconds_of_local(const shr_datetime& record);

// The text of a datetime as datetime.h has it, or one with a time zone behind it, as services send them: "Z"
// or an offset such as +02:00, +0200 or +02. That one becomes the local time. False leaves the record as it
// is.
[[nodiscard]] bool parse_moment(shr_datetime& record, std::u16string_view text);

}  // namespace shr
