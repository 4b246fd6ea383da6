#include "win/icu.h"

namespace win {

const late_library& icu() {
    constexpr const char* file = "libicuuc.so." U_ICU_VERSION_SHORT;
    static const late_library library(file);
    if (!library) end_without(file);
    return library;
}

}  // namespace win
