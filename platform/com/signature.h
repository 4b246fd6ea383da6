// Types as the bus writes them: a letter for a plain value, `a` before the type of items, `(..)` around those
// of a structure, `{..}` around the two of an entry.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "com/variant.h"

namespace com {

// The length of the whole type that the signature begins with; 0 when there is none.
std::size_t type_length(std::string_view signature);
// Of values that have this type, which is whole.
VARTYPE type_of(std::string_view signature);
// The type that has room for such values; `v` where none has.
std::string signature_of(VARTYPE type);

}  // namespace com
