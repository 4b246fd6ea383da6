// The names of this machine and its user; empty when the system doesn't know them.
#pragma once

#include <string>

namespace win {

std::u16string machine_name();
std::u16string user_name();

}  // namespace win
