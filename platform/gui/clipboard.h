// Texts to and from the clipboard that all programs share.
#pragma once

#include <string>
#include <string_view>

namespace gui {

// Lines end as this system's programs expect; here they end with CR and LF.
void put_text_on_clipboard(std::u16string_view text);
std::u16string text_on_clipboard();  // empty when it holds none
bool clipboard_has_text();

}  // namespace gui
