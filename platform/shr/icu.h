// ICU's larger half: collation and regular expressions. Loading it takes as long as the rest of a program's
// start, so it is loaded by the first who needs it. Nothing of it may be linked.
//
//     static const auto open = ICU_FUNCTION(ucol_open);
#pragma once

#include <unicode/utypes.h>

namespace shr {

// Null when the library or the function is missing. The name carries ICU's version.
void* find_in_icu(const char* name);

}  // namespace shr

#define ICU_TEXT(name) #name
#define ICU_NAME(name) ICU_TEXT(name)
#define ICU_FUNCTION(name) reinterpret_cast<decltype(&(name))>(shr::find_in_icu(ICU_NAME(name)))
