// ICU's larger half: collation and regular expressions. It is loaded at first use, since that takes long.
//
//     static const auto open = ICU_FUNCTION(ucol_open);
#pragma once

#include <unicode/utypes.h>

#include "win/latelibrary.h"

namespace shr {

inline const win::late_library& icu_library() {
    static const win::late_library library("libicui18n.so." U_ICU_VERSION_SHORT);
    return library;
}

}  // namespace shr

#define ICU_FUNCTION(name) LATE_FUNCTION(shr::icu_library(), name)
