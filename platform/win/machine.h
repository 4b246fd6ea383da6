// What this machine and its user are called; empty when nobody can tell.
#pragma once

#include <string>

namespace win {

std::u16string machine_name();
std::u16string user_name();

}  // namespace win
