// What buttons, menus and lists of the system say: in English where the code has it, and for people as their
// desktop says it.
#pragma once

#include <string>
#include <string_view>

namespace gui {

// The desktop's word in the language of LC_MESSAGES, with "&" before its letter if the English one has it. A
// word that the desktop doesn't have stays: write it as GTK does in English, "Landscape".
std::u16string word(std::u16string_view english);
// The same for words that can be left out: nothing in place of a word that the desktop doesn't have in its
// language.
std::u16string word_or_nothing(std::u16string_view english);
// Page 3 of 9.
std::u16string numbered(std::u16string_view what, int number, int all);

}  // namespace gui
