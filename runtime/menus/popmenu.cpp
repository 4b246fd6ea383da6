// The script functions PopMenu and GetMenuString.
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "engine/waitingscript.h"
#include "gui/controls/common.h"
#include "gui/gui.h"
#include "objmgr/sessionwindows.h"
#include "shownmenu.h"
#include "sysfunc/arguments.h"
#include "sysfunc/units.h"

namespace {

// Returns the active window, or a window inside it in which the user or a script works.
HWND choose_owner(const session_windows& windows) {
    const HWND active = GetActiveWindow();
    // A window of the session is taken only if it is the active window or lies within it, so the
    // menu doesn't belong to a window in the background.
    for (HWND each : {windows.active, windows.current})
        if (each && (each == active || IsChild(active, each))) return each;
    return active;
}

// Runs the chosen item's script before the script that has opened the menu continues.
void run_choice(COB_THIS* session, HWND owner) {
    // The commands are collected before the first is dispatched, so those posted by a dispatched
    // script aren't taken up by this loop.
    std::vector<MSG> chosen;
    for (MSG message; PeekMessageW(&message, owner, WM_COMMAND, WM_COMMAND, PM_REMOVE);)
        chosen.push_back(message);
    // Must exist before the first dispatch and lasts until the last one has returned.
    const engine::waiting_script waits(session);
    for (const MSG& each : chosen) DispatchMessageW(&each);
}

bool pop_up(COB_THIS* session, OB_OBJECT* menu, std::int32_t x, std::int32_t y) {
    const HWND owner = choose_owner(*windows_of(session));
    const kept_control window(app::record_of(owner));
    if (!window) return false;
    // Must live until run_choice has returned: its destructor removes the items from the session's
    // tables, and the chosen command could then no longer be matched to an item.
    const auto shown =
        menus::shown_menu::make(session, menu, window.get(), menus::shown_menu::shown_as::menu);
    if (!shown) return false;
    // The script's coordinates are units relative to the owner. They become pixels first and a
    // place on the screen after that.
    const draw::point place =
        gui::to_screen(owner, {FN_ConvertUnits(x, x_units_to_pixels), FN_ConvertUnits(y, y_units_to_pixels)});
    // In a window laid out from right to left, the menu opens to the left of the place.
    const bool from_right = gui::style_of(owner).extended_style & WS_EX_RIGHT;
    if (!gui::pop_up(shown->menu(), owner, place, from_right ? gui::menu_side::left : gui::menu_side::right))
        return false;
    run_choice(session, owner);
    return true;
}

}  // namespace

OV_EXPORT std::uint32_t fnPopMenu(COB_THIS* session, std::uint32_t count) {
    OB_OBJECT* const menu = session->current_object;
    if (engine::is_in_formula(session, u"PopMenu")) return 0;
    sysfunc::arguments given(session, count);
    // The declarators are evaluated in order, so x is taken before y.
    const std::int32_t x = given.long_number(), y = given.long_number();
    // Tested after both arguments have been taken. A null argument gives a null result instead of
    // an error.
    if (!menu || given.has_null()) return sysfunc::give_null(session, type_int);
    // A menu without parts has nothing to show and counts as a null object.
    if (menus::parts_of(session, menu).empty()) return rt_error(session, error::null_object);
    return sysfunc::give_success(session, windows_of(session) && pop_up(session, menu, x, y));
}

// Gets the text of the item at a position, from 0, of the menu whose number Handle() has returned.
OV_EXPORT std::uint32_t fnGetMenuString(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    // The arguments are taken one after the other, so these reads must keep the order of the call.
    const std::int32_t number = given.long_number(), position = given.long_number();
    const sysfunc::variable text = given.reference();
    const std::int32_t length = given.long_number();
    const auto menu = gui::menu::of_number(static_cast<std::uint32_t>(number));
    // A negative position is caught here and isn't passed to the menu. An unknown number gives no
    // menu and ends the same way.
    const int place = menu && position >= 0 ? menu->place_at(position) : -1;
    // On failure the script's variable keeps its value.
    if (place < 0 || length < 1) return sysfunc::give_success(session, false);
    const gui::menu_item& item = menu->items()[static_cast<std::size_t>(place)];
    if (item.separator) return sysfunc::give_success(session, false);
    // The length counts UTF-16 units and is an upper limit: 4 cuts "Close" to "Clos", while 20
    // returns it whole.
    text.set_text(std::u16string_view(item.text).substr(0, static_cast<std::size_t>(length)));
    return sysfunc::give_success(session, true);
}
