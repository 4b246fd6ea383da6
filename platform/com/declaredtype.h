// The type of the language that a script has declared for a value, where a VARIANT tells less: VT_DATE is a
// date, a time or both, the item of an enumeration is a number, bytes in a row are a blob or an array, and
// null has no type at all. For an array it is the type of the items.
//
// The name's number stands in the VARIANT's reserved fields, which components pass on or drop, with a
// checksum of the value: after a change in place the declared type is unknown.
#pragma once

#include <string_view>

#include "com/variant.h"

namespace com {

// Empty when the value has none.
[[nodiscard]] std::u16string_view declared_type(const VARIANT& value);
// Adds the declared type to a value. Does nothing for an empty name, nor for decimals, which have no room for
// one.
void tell_declared_type(VARIANT& value, std::u16string_view name);

}  // namespace com
