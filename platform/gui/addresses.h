// Which messages lead to memory. Whoever passes on numbers that somebody else has made up asks first.
#pragma once

#include <cstdint>

#include "win/types.h"

namespace gui {

enum class leads_to : std::uint8_t { nothing, memory, both, own };
leads_to parameters_of(HWND window, std::uint32_t message);

}  // namespace gui
