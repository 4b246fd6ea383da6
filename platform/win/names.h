// Names that are found without regard to case.
#pragma once

#include <unicode/uchar.h>

#include <string>
#include <string_view>

namespace win {

// The same for all ways to write a name.
inline std::u16string folded(std::u16string_view name) {
    std::u16string result(name);
    for (char16_t& unit : result) unit = static_cast<char16_t>(u_foldCase(unit, U_FOLD_CASE_DEFAULT));
    return result;
}

}  // namespace win
