// Decimals as automation has them, and as the language does.
#pragma once

#include <optional>

#include "com/variant.h"
#include "shr/decimal.h"

namespace com {

// Places that have no room are rounded away. Nothing when the whole digits have none either.
std::optional<DECIMAL> to_automation(const shr_dec& value);
// Exact. Nothing for a record with more places than there can be.
std::optional<shr_dec> to_decimal(const DECIMAL& value);

}  // namespace com
