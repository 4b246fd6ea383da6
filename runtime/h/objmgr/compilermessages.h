// The numbers of the compiler's messages, for what the runtime tells about a compilation.
#pragma once

#include <cstdint>

namespace compile_error {

#define MESSAGE(number, name, text) inline constexpr std::uint32_t name = number;
#include "../../../resources/compilermessages.def"
#undef MESSAGE

// Stands in a source for bytes that are no UTF-8. No text has this unit.
inline constexpr char16_t unreadable = 0xFFFF;

}  // namespace compile_error
