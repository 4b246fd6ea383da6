// Converts decimals between automation and the language.
#pragma once

#include <optional>

#include "com/variant.h"
#include "shr/decimal.h"

namespace com {

// Rounds away places that have no room. Returns nothing when the whole digits have no room either.
std::optional<DECIMAL> to_automation(const shr_dec& value);
// Converts exactly. Returns nothing when the record has more than 28 places.
std::optional<shr_dec> to_decimal(const DECIMAL& value);

}  // namespace com
