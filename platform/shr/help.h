// Help files, and the bell.
//
// The user's desktop shows a file, through xdg-open, and the call doesn't wait for it. A topic of an HTML
// page is the anchor of that name or number; other files open at their contents. Only files whose names say
// that they are help are opened, since the desktop would run others.
#pragma once

#include <string_view>

#include "win/types.h"

// Rings the display's bell or, without a display, the terminal's; false when there is neither.
bool MessageBeep(std::uint32_t sound);

// Commands for ".hlp" files. The data is a number, a text, or nothing.
inline constexpr std::uint32_t HELP_CONTEXT = 0x01, HELP_CONTENTS = 0x03, HELP_FINDER = 0x0B,
                               HELP_PARTIALKEY = 0x105;
bool WinHelpW(HWND owner, const char16_t* file, std::uint32_t command, std::uintptr_t data);

// Commands for ".chm", ".htm" and ".html" files; behind the name, ">" may tell a window of the viewer. The
// data is nothing, the address of an HH_AKLINK, or a number.
inline constexpr std::uint32_t HH_DISPLAY_TOPIC = 0x00, HH_KEYWORD_LOOKUP = 0x0D, HH_HELP_CONTEXT = 0x0F;
struct HH_AKLINK {
    const char16_t* keywords;
};
bool HtmlHelpW(HWND owner, const char16_t* file, std::uint32_t command, std::uintptr_t data);

namespace shr {

// Whether HtmlHelpW opens files with such a name.
bool is_html_help(std::u16string_view file);

}  // namespace shr
