// Names of messages, for logs and traces.
#pragma once

#include <cstdint>
#include <string>

namespace gui {

// Returns a name such as "WM_SIZE", or the number in hexadecimal digits when it has no name.
std::string name_of_message(std::uint32_t message);

}  // namespace gui
