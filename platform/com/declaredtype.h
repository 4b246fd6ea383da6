// The type of the language that a script has declared for a value, where a VARIANT tells less: VT_DATE is a
// date, a time or both, the item of an enumeration is a number, bytes in a row are a blob or an array, and
// null has no type at all. Of an array it is that of the items.
//
// It stands in the reserved fields, which components pass on or drop, and holds for this value alone: a value
// that was changed in place is another one, whose declared type is not known.
#pragma once

#include <string_view>

#include "com/variant.h"

namespace com {

// Empty when none was told.
[[nodiscard]] std::u16string_view declared_type(const VARIANT& value);
// An empty name tells nothing. Decimals have no room for one, and need none.
void tell_declared_type(VARIANT& value, std::u16string_view name);

}  // namespace com
