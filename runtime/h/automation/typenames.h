// Types of components as programs read them, in lists of members.
#pragma once

#include <string>

#include "com/com.h"

namespace automation {

// As in "REF long" and "string[]".
std::u16string type_name(VARTYPE type, std::uint16_t parameter_flags = 0);

}  // namespace automation
