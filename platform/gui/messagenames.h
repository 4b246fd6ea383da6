// Names of messages, for logs and traces.
#pragma once

#include <cstdint>
#include <string>

namespace gui {

// "WM_SIZE"; a number in hexadecimal digits for one that is not known, or that differs from control to
// control.
std::string name_of_message(std::uint32_t message);

}  // namespace gui
