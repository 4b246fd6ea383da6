// Translates the texts of buttons, menus and lists from the English of the code into the desktop's language.
#pragma once

#include <string>
#include <string_view>

namespace gui {

// Returns the desktop's word in the language of LC_MESSAGES, with "&" before its shortcut letter if the
// English one has it. A word that the desktop doesn't have stays English: write it as GTK does, "Landscape".
std::u16string word(std::u16string_view english);
// Translates a word that can be left out: returns an empty text for a word that the desktop doesn't have.
std::u16string word_or_nothing(std::u16string_view english);
// Returns a text such as "Page 3 of 9".
std::u16string numbered(std::u16string_view what, int number, int all);

}  // namespace gui
