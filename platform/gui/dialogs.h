// Dialogs that programs open by one call, which returns with the answer.
#pragma once

#include <cstdint>
#include <string_view>

#include "win/types.h"

inline constexpr int IDOK = 1, IDCANCEL = 2, IDABORT = 3, IDRETRY = 4, IDIGNORE = 5, IDYES = 6, IDNO = 7;

// Buttons, sign, default button, and the side of the text.
inline constexpr std::uint32_t MB_OK = 0, MB_OKCANCEL = 1, MB_ABORTRETRYIGNORE = 2, MB_YESNOCANCEL = 3,
                               MB_YESNO = 4, MB_RETRYCANCEL = 5, MB_ICONHAND = 0x10, MB_ICONQUESTION = 0x20,
                               MB_ICONEXCLAMATION = 0x30, MB_ICONASTERISK = 0x40, MB_DEFBUTTON2 = 0x100,
                               MB_DEFBUTTON3 = 0x200, MB_RIGHT = 0x80000, MB_RTLREADING = 0x100000;

namespace gui {

// A message over its owner, which may be null. Answers the number of the button: 0 when it could not be
// shown, IDCANCEL when somebody else has ended it. Escape presses the button that changes nothing, if there
// is one. Ctrl+C copies the text.
int ask(HWND owner, std::u16string_view text, std::u16string_view title, std::uint32_t style);

}  // namespace gui
