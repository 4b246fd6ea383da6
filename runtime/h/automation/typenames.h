// Types of components as programs read them, in lists of members.
#pragma once

#include <string>

#include "com/com.h"

namespace automation {

// As in "REF long" and "string[]". The type information is that which has the type; without it named types
// have no name.
std::u16string type_name(ITypeInfo* info, const TYPEDESC& type, std::uint16_t parameter_flags = 0);

}  // namespace automation
