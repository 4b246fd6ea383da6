// Types of components as programs read them, in lists of members.
#pragma once

#include <string>

#include "com/com.h"

namespace automation {

// Names a type, as in "REF long" and "string[]". `info` is where it comes from, and knows named types.
std::u16string type_name(ITypeInfo* info, const TYPEDESC& type, std::uint16_t parameter_flags = 0);

}  // namespace automation
