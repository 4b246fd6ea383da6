// Which messages have addresses as parameters. Code that passes on a message from a script asks here first,
// since the script's numbers may point nowhere.
#pragma once

#include <cstdint>

#include "win/types.h"

namespace gui {

// What the parameters lead to; addresses.def explains each.
enum class leads_to : std::uint8_t { nothing, memory, both, own };
leads_to parameters_of(HWND window, std::uint32_t message);

}  // namespace gui
