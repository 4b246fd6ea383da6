// Copies to and from the clipboard that all programs share.
//
// The same content can be offered as several media types, the best one first. Each is made when a program
// asks for it:
//
//     gui::put_on_clipboard({{"text/rtf", [copy] { return rtf_of(*copy); }},
//                            gui::text_for_clipboard(plain)});
#pragma once

#include <cstddef>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace gui {

// `make` may run on any thread, also after the window that offered it has gone: it owns what it needs, and
// uses no window.
struct clipboard_kind {
    std::string media_type;
    std::function<std::vector<std::byte>()> make;
};

void put_on_clipboard(std::vector<clipboard_kind> kinds);  // empty: clears the clipboard
std::vector<std::string> kinds_on_clipboard();
// Waits for the program that owns the clipboard. Nothing when it lacks this type or doesn't answer.
std::optional<std::vector<std::byte>> fetch_from_clipboard(const std::string& media_type);

// Texts in this program have lines that end with CR and LF; on the clipboard they end with LF.
clipboard_kind text_for_clipboard(std::u16string_view text);
void put_text_on_clipboard(std::u16string_view text);
std::u16string text_on_clipboard();  // empty when the clipboard holds no text
bool clipboard_has_text();

// The text that the user has selected last, here or in another program: the middle button pastes it.
void choose_text(std::u16string_view text);
std::u16string chosen_text();

}  // namespace gui
