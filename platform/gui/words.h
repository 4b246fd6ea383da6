// What buttons, menus and lists of the system say: in English where the code has it, and for people as their
// desktop says it.
#pragma once

#include <string>
#include <string_view>

namespace gui {

// The desktop's word in the language of LC_MESSAGES, with "&" before its letter if the English one has it. A
// word that the desktop doesn't have stays.
std::u16string word(std::u16string_view english);

}  // namespace gui
