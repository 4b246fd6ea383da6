// The version of the runtime.
#pragma once

#include <cstdint>

namespace version {

inline constexpr std::int16_t major = 19, minor = 1, fix = 0, build = 2323;

}  // namespace version
