#include "win/icu.h"

#include <cstdio>
#include <cstdlib>

namespace win {

const late_library& icu() {
    static const late_library library("libicuuc.so." U_ICU_VERSION_SHORT);
    if (library) return library;
    std::fputs("libicuuc.so." U_ICU_VERSION_SHORT " is missing on this machine.\n", stderr);
    std::_Exit(1);
}

}  // namespace win
