// Runs the events of menu items when the user selects or clicks them.
#include "gui/typing.h"
#include "objmgr/objects.h"
#include "objmgr/rtdata.h"
#include "objmgr/sessionwindows.h"
#include "shownmenu.h"
#include "systemtypes/windows.h"
#include "windows/windows.h"

namespace {

using slot = system_type::menu::slot;

constexpr std::uint32_t all_closed = 0xFFFF, MF_SEPARATOR = 0x0800;

// Returns true only if the event was fired and a script ran. A missing item, or one without an
// object, counts as not run.
bool run(const rtmen* item, std::uint16_t event) {
    return item && item->object && app::fire_by_slot(item->window->session, item->object, event) == event_ran;
}

const rtmen* item_that_opens(COB_THIS* session, std::uint32_t menu) {
    const auto& all = menus::table_of(session).by_menu;
    const auto found = all.find(menu);
    return found == all.end() ? nullptr : found->second;
}

// WM_MENUSELECT identifies an item that opens a menu by its position, and any other item by its command.
const rtmen* selected_item(COB_THIS* session, WPARAM what, std::uint32_t menu_number) {
    // The low word holds either a position or a command. The flags in the high word tell which.
    const auto number = static_cast<std::uint16_t>(what);
    if (!((what >> 16) & MF_POPUP)) return menus::record_of(session, number);
    const auto menu = gui::menu::of_number(menu_number);
    // A position must be translated before it can index `items()`; a negative place means that no
    // item stands there.
    const int place = menu ? menu->place_at(number) : -1;
    return place < 0 ? nullptr
                     : menus::record_of(session, menu->items()[static_cast<std::size_t>(place)].command);
}

// Without an item the help line is set to an empty text, which removes the help of the item
// before.
void show_help(HWND window, const rtmen* item) {
    const bool has_help = item && item->object;
    windows::set_help_line(
        window, has_help
                    ? menus::fields_of(item->window->session, item->object).text(attribute::microhelptext)
                    : std::u16string());
}

}  // namespace

// Sends the owner WM_INITMENUPOPUP for the menus around an item, as if the user had opened them,
// and then tells whether the command still exists.
bool menus::bring_up_to_date(HWND owner, std::uint16_t command) {
    const FN_CTLDATA* const window = app::record_of(owner);
    if (!window) return false;
    COB_THIS* const session = window->session;
    // Holds commands instead of records, because a script run on the way can rebuild the menus and
    // leave a record's address invalid. For an item in B, which stands in A, the list is B, A;
    // taking from the back opens A before B.
    std::vector<std::uint16_t> above;
    const rtmen* item = menus::record_of(session, command);
    for (item = item ? item->parent : nullptr; item; item = item->parent) above.push_back(item->command);
    for (; !above.empty(); above.pop_back()) {
        item = menus::record_of(session, above.back());
        // If an item has vanished or no longer opens a menu, the path to the command is broken.
        if (!item || !item->below) return false;
        SendMessageW(owner, WM_INITMENUPOPUP, item->below->number(), item->in->position_of(item->place));
        // The message can run a script that closes the owner.
        if (!IsWindow(owner)) return false;
    }
    return menus::record_of(session, command);
}

bool menus::route(FN_CTLDATA& window, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    COB_THIS* session = window.session;
    // The handle is copied before a script runs, since the script may destroy the window together
    // with its record. Afterwards only the handle is used.
    const HWND handle = window.window;
    switch (message) {
        case WM_INITMENUPOPUP:
            return run(item_that_opens(session, static_cast<std::uint32_t>(wparam)), slot::clicked);
        case WM_MENUSELECT: {
            // Windows reports a closed menu with all flag bits set and no menu handle. Both are
            // tested, and the help line is then cleared.
            const bool closed = (wparam >> 16 & 0xFFFF) == all_closed && !lparam;
            const rtmen* item =
                closed ? nullptr : selected_item(session, wparam, static_cast<std::uint32_t>(lparam));
            show_help(handle, item);
            return run(item, slot::selected);
        }
        case WM_COMMAND: {
            gui::take_typed();
            const bool ran =
                run(menus::record_of(session, static_cast<std::uint16_t>(wparam)), slot::clicked);
            // Choosing an item ends the menu, so its help goes too, provided the script has left
            // the window in place.
            if (IsWindow(handle)) show_help(handle, nullptr);
            return ran;
        }
        default: return false;
    }
}

const char16_t* FN_RtWndMenuSelect(HWND window, WPARAM what, LPARAM menu) {
    COB_THIS* const session = FN_SessionFromHwnd(window);
    const std::uint32_t flags = what >> 16 & 0xFFFF;
    // A closed menu and a separator have no help text, so neither is looked up.
    if (!session || flags == all_closed || flags & MF_SEPARATOR) return nullptr;
    const rtmen* const item = selected_item(session, what, static_cast<std::uint32_t>(menu));
    constexpr std::uint32_t help = system_type::menu::field::microhelptext;
    return item && item->object ? static_cast<const char16_t*>(ob_get_ptr_field(session, item->object, help))
                                : nullptr;
}
