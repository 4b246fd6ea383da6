// Keys that choose an item of a menu or a ribbon bar, as people write them: "Ctrl+S", "Alt+Shift+F5", "Del".
#pragma once

#include <cstdint>

#include "export.h"

// As the field `shortcut` of a menu has them; the lower byte is the key's number.
namespace shortcut_flag {
inline constexpr std::uint32_t ctrl = 0x100, alt = 0x200, shift = 0x400;
}

// 0 for a text without a key: a letter, a digit, F1 to F12, Del or Ins. What follows a word without a meaning
// does not count.
OV_EXPORT std::uint32_t FN_ShortcutFromText(const char16_t* text);
