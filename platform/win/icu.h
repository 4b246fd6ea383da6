// ICU's common half: case, code pages, and where texts may be cut. Loading it takes longer than the whole of
// an empty program, and ASCII does without, so it is loaded by the first who needs it.
//
//     ICU(u_toupper)(character)
#pragma once

#include <unicode/utypes.h>

#include "win/latelibrary.h"

namespace win {

// Says on the terminal when it is missing, and ends the program.
const late_library& icu();

}  // namespace win

#define ICU(function)                                                  \
    ([] {                                                              \
        static const auto found = LATE_FUNCTION(win::icu(), function); \
        return found;                                                  \
    }())
