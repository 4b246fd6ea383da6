// The numbers of runtime errors and of the texts around them, as resources/messages.def names them.
#pragma once

#include <cstdint>

namespace error {

#define MESSAGE(number, text, ...) __VA_OPT__(inline constexpr std::uint32_t __VA_ARGS__ = number;)
#include "../../../resources/messages.def"
#undef MESSAGE

}  // namespace error
