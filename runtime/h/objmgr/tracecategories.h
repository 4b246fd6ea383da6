// The categories of trace lines.
#pragma once

#include <cstdint>

namespace trace {

#define TRACE(number, name) inline constexpr std::uint32_t name = number;
#include "objmgr/trace.def"
#undef TRACE

}  // namespace trace
