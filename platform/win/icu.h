// ICU's common library: case, code pages, and where texts may be cut. Loading it takes longer than a whole
// empty program runs, and ASCII needs none of it, so it is loaded at its first use.
//
//     ICU(u_toupper)(character)
#pragma once

#include <unicode/utypes.h>

#include "win/latelibrary.h"

namespace win {

// Ends the program with a message on stderr when ICU is missing.
const late_library& icu();

}  // namespace win

#define ICU(function) KEPT_LATE_FUNCTION(win::icu(), function)
