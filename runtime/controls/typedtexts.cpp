#include "controls/typedtexts.h"

#include "controls/controls.h"
#include "controls/pageholder.h"
#include "gui/controls/edit/edit.h"
#include "gui/keys.h"
#include "gui/typing.h"

void tell_typed(FN_CTLDATA& control, HWND edit, std::uint16_t event) {
    if (!SendMessageW(edit, EM_GETMODIFY, 0, 0)) return;
    SendMessageW(edit, EM_SETMODIFY, 0, 0);
    app::fire(control.session, control.object, 0, 0, event);
}

void tell_left(FN_CTLDATA& control, HWND edit) {
    if (!SendMessageW(edit, EM_GETMODIFY, 0, 0)) return;
    gui::when_left(edit, [kept = kept_control(&control)] {
        if (kept) kept->family.tell_typed(*kept);
    });
}

bool enter_presses_button(FN_CTLDATA& control) {
    if (GetKeyState(VK_CONTROL) < 0) return false;
    FN_CTLDATA* const around = control.window_around();
    const HWND button = around ? around->as_window->enter_button : nullptr;
    return pages::can_press(button);
}

void set_tab_stops(FN_CTLDATA& control, std::uint32_t message) {
    constexpr std::int32_t units_of_letter = 4;
    std::vector<std::int32_t> stops = visible_fields(control).numbers(attribute::tabstops);
    if (stops.size() == 1 && !stops[0]) stops.clear();
    for (std::int32_t& each : stops) each = std::clamp(each, 0, 0x7FFF) * units_of_letter;
    SendMessageW(control.window, message, stops.size(), reinterpret_cast<LPARAM>(stops.data()));
}
