// Compares names without regard to case.
#pragma once

#include <string>
#include <string_view>

namespace win {

// Returns the letter that stands for all cases of this one, such as `a` for `A`.
char16_t fold_case(char16_t unit);

// Returns the name with all letters folded, to compare or to use as a key.
inline std::u16string folded(std::u16string_view name) {
    std::u16string result(name);
    for (char16_t& unit : result) unit = fold_case(unit);
    return result;
}

}  // namespace win
