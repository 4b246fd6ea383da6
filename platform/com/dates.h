// Dates as automation counts them: days since 1899-12-30.
#pragma once

#include <optional>
#include <string>

#include "com/variant.h"
#include "shr/datetime.h"

namespace com {

// Converts to the nearest microsecond. Returns nothing for a NaN and for years outside 1 to 9999. A time
// alone, which is a number below 1, has the date 1899-12-30.
std::optional<shr_datetime> datetime_of(DATE date);
// A record without a date gives the time alone.
DATE date_of(const shr_datetime& record);
// Writes a date with all its digits: `2026-12-28`, `07:36:00.25` or both, as the declared type says
// (declaredtype.h). Without one a number below 1 is a time, and a whole number a date.
std::optional<std::u16string> text_of_moment(DATE date, std::u16string_view declared = {});

}  // namespace com
