// Keyboard shortcuts of items in menus and ribbon bars, written as "Ctrl+S", "Alt+Shift+F5" or "Del".
#pragma once

#include <cstdint>

#include "export.h"

// Flags of the field `shortcut` of a menu item; its lower byte is the key's number.
namespace shortcut_flag {
inline constexpr std::uint32_t ctrl = 0x100, alt = 0x200, shift = 0x400;
}

// Returns 0 without a key: a letter, a digit, F1 to F12, Del or Ins. Reading ends at an unknown word.
OV_EXPORT std::uint32_t FN_ShortcutFromText(const char16_t* text);
