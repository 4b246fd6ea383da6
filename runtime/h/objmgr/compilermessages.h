// The numbers of the compiler's messages, since the runtime reports some of them itself.
#pragma once

#include <cstdint>

namespace compile_error {

#define MESSAGE(number, name, text) inline constexpr std::uint32_t name = number;
#include "../../../resources/compilermessages.def"
#undef MESSAGE

// Replaces bytes in a source that are no valid UTF-8. No text contains this unit.
inline constexpr char16_t unreadable = 0xFFFF;

}  // namespace compile_error
