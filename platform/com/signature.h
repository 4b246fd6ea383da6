// Types as D-Bus writes them: a letter for a plain value, `a` before the type of items, `(..)` around those
// of a structure, `{..}` around the two of an entry.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "com/variant.h"

namespace com {

// The length of the whole type that the signature begins with; 0 when there is none.
std::size_t type_length(std::string_view signature);
// The VARTYPE for values with this signature, which must be a whole type.
VARTYPE type_of(std::string_view signature);
// The signature with room for values of this VARTYPE; `v`, which is any type, where no other fits.
std::string signature_of(VARTYPE type);

}  // namespace com
