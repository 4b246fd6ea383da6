// Names that are found without regard to case.
#pragma once

#include <string>
#include <string_view>

namespace win {

// The unit that stands for all its cases.
char16_t fold_case(char16_t unit);

// The same for all ways to write a name.
inline std::u16string folded(std::u16string_view name) {
    std::u16string result(name);
    for (char16_t& unit : result) unit = fold_case(unit);
    return result;
}

}  // namespace win
