// The menu of an edit. Each command is the number of the message that does it.
#include "gui/clipboard.h"
#include "gui/controls/common.h"
#include "gui/controls/edit/editcontrol.h"
#include "gui/keys.h"
#include "gui/menu.h"

namespace gui {

// `place` holds packed screen coordinates, or -1 when a key opened the menu.
void edit_control::open_menu(std::intptr_t place) {
    SetFocus(window());
    // Taking the focus sends messages, and a handler may destroy the window, so this has to be
    // asked before any member is used.
    if (gone()) return;
    // Hidden text can be neither cut nor copied. Delete below asks for a selection only, so it
    // still works there.
    const bool writes = !is(ES_READONLY), takes = anchor_ != caret_ && !is(ES_PASSWORD);
    const auto shown = std::make_shared<menu>();
    const auto add = [&](const char16_t* text, std::uint32_t command, char key, bool enabled) {
        shown->insert(-1, {.text = text,
                           .command = static_cast<std::uint16_t>(command),
                           .shortcut = key ? shortcut_control | static_cast<std::uint32_t>(key) : 0,
                           .enabled = enabled});
    };
    const auto separate = [&] { shown->insert(-1, {.separator = true}); };
    add(u"&Undo", WM_UNDO, 'Z', writes && history_.can_go_back());
    separate();
    add(u"Cu&t", WM_CUT, 'X', writes && takes);
    add(u"&Copy", WM_COPY, 'C', takes);
    add(u"&Paste", WM_PASTE, 'V', writes && clipboard_has_text());
    add(u"&Delete", WM_CLEAR, 0, writes && anchor_ != caret_);
    separate();
    add(u"Select &all", EM_SETSEL, 'A', !text_.empty());

    // Opened by a key it hangs below the caret.
    draw::point corner = place_in(place);
    if (place == -1) {
        corner = place_of(caret_);
        // place_of answers in the window's coordinates, but the menu is placed on the screen.
        POINT on_screen{corner.x, corner.y + font().height()};
        ClientToScreen(window(), &on_screen);
        corner = {on_screen.x, on_screen.y};
    }
    pop_up(shown, window(), corner);
}

// Only the low 16 bits name the command. Those that are sent as messages pass through the window
// procedure, so one that was put in front of it sees them as if they came from elsewhere.
void edit_control::take_command(std::uintptr_t command) {
    switch (const auto message = static_cast<std::uint32_t>(command & 0xFFFF)) {
        // EM_SETSEL needs a range, unlike the others: 0 to -1 selects the whole text.
        case EM_SETSEL: SendMessageW(window(), message, 0, -1); return;
        case WM_UNDO:
            went_back_ = false;
            go_back(false);
            return;
        case WM_CUT:
        case WM_COPY:
        case WM_PASTE:
        case WM_CLEAR: SendMessageW(window(), message, 0, 0); return;
        default: return;
    }
}

}  // namespace gui
