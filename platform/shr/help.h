// Help files, and the bell.
//
// There is no viewer here: a file is handed to the one that the user's desktop has for it, through xdg-open,
// and the call doesn't wait for it. A topic of an HTML page is the anchor of that name or number; viewers of
// other files start at their contents. Only files whose names say that they are help are handed on, since the
// desktop would run others.
#pragma once

#include <string_view>

#include "win/types.h"

// Rings the terminal's bell; false without a terminal.
bool MessageBeep(std::uint32_t sound);

// For ".hlp" files. The data is a number, a text, or nothing.
inline constexpr std::uint32_t HELP_CONTEXT = 0x01, HELP_CONTENTS = 0x03, HELP_FINDER = 0x0B,
                               HELP_PARTIALKEY = 0x105;
bool WinHelpW(HWND owner, const char16_t* file, std::uint32_t command, std::uintptr_t data);

// For ".chm", ".htm" and ".html" files; behind the name, ">" may tell a window of the viewer. The data is
// nothing, the address of an HH_AKLINK, or a number.
inline constexpr std::uint32_t HH_DISPLAY_TOPIC = 0x00, HH_KEYWORD_LOOKUP = 0x0D, HH_HELP_CONTEXT = 0x0F;
struct HH_AKLINK {
    const char16_t* keywords;
};
bool HtmlHelpW(HWND owner, const char16_t* file, std::uint32_t command, std::uintptr_t data);

namespace shr {

// Whether the name is one for HtmlHelpW.
bool is_html_help(std::u16string_view file);

}  // namespace shr
