// The window menu of a sheet: opened by a right click on its title, or for the active sheet by Alt and minus.
#include "gui/frames/sheetholder.h"
#include "gui/keys.h"
#include "gui/window/parts.h"
#include "gui/words.h"

namespace gui {

namespace {

// All other commands have the numbers of WM_SYSCOMMAND.
constexpr std::uint16_t next_sheet = 0xF040;

}  // namespace

void open_sheet_menu(HWND sheet, draw::point on_screen) {
    const facts found = facts_of(sheet);
    if (!found.has(WS_SYSMENU)) return;
    const auto shown = std::make_shared<menu>();
    const auto add = [&](const char16_t* text, std::uint32_t command, std::uint32_t shortcut, bool enabled) {
        shown->insert(-1, {.text = word(text),
                           .command = static_cast<std::uint16_t>(command),
                           .shortcut = shortcut,
                           .enabled = enabled});
    };
    const bool changed = found.style & (WS_MINIMIZE | WS_MAXIMIZE);
    constexpr std::uint32_t f6 = VK_F1 + 5;
    add(u"&Restore", SC_RESTORE, 0, changed);
    add(u"Mi&nimize", SC_MINIMIZE, 0, found.has(WS_MINIMIZEBOX) && !found.has(WS_MINIMIZE));
    add(u"Ma&ximize", SC_MAXIMIZE, 0, found.has(WS_MAXIMIZEBOX) && !found.has(WS_MAXIMIZE));
    shown->insert(-1, {.separator = true});
    add(u"&Close", SC_CLOSE, shortcut_control | VK_F4, true);
    shown->insert(-1, {.separator = true});
    add(u"Nex&t", next_sheet, shortcut_control | f6, true);
    pop_up(shown, sheet, on_screen);
}

void open_active_sheet_menu(HWND client) {
    const auto* const area = control_of<sheet_holder>(client);
    const HWND sheet = area ? area->active() : nullptr;
    if (sheet) open_sheet_menu(sheet, inner_on_screen(sheet).corner());
}

bool run_sheet_command(HWND sheet, std::uintptr_t command) {
    if (command == next_sheet) {
        SendMessageW(holder_of(sheet)->window(), WM_MDINEXT, reinterpret_cast<WPARAM>(sheet), 0);
        return true;
    }
    const bool is_one =
        command == SC_RESTORE || command == SC_MINIMIZE || command == SC_MAXIMIZE || command == SC_CLOSE;
    if (is_one) SendMessageW(sheet, WM_SYSCOMMAND, command, 0);
    return is_one;
}

}  // namespace gui
