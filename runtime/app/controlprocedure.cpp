// The window procedure that gets the messages of all controls before their own procedures do.
#include "app/app.h"
#include "controls/controls.h"
#include "controls/pageholder.h"
#include "controls/taborder.h"
#include "dragging.h"
#include "draw/painter.h"
#include "gui/accessible.h"
#include "gui/controls/button/button.h"
#include "gui/controls/common.h"
#include "gui/keys.h"
#include "objmgr/sessionwindows.h"
#include "procedures.h"
#include "systemtypes/events.h"
#include "systemtypes/windows.h"
#include "win/cause.h"
#include "windows/windows.h"
#include "windows/work.h"

namespace app {

namespace {

// Notifies the parent of a change of focus, for controls that don't do so themselves.
void tell_focus(const kept_control& record, bool has_it) {
    const control_kind* kind = record->its_class.kind;
    const std::int32_t code = !kind ? control_kind::no_code : has_it ? kind->got_focus : kind->lost_focus;
    if (code != control_kind::no_code) notify_parent(record->window, code);
}

// Lets the window's event for WM_DRAWITEM draw a text, picture or picture button. Returns whether it has.
bool is_drawn_by_script(const kept_control& record) {
    constexpr std::uint32_t kind = 0x0F;
    FN_CTLDATA* const window = record->window_around();
    if (!window || window->events->slot_of(ovm_drawitem) == no_event) return false;
    if (record->its_class.control != std::u16string_view(u"button") ||
        (gui::style_of(record->window).style & kind) != BS_OWNERDRAW)
        return false;
    const gui::painting on(record->window);
    DRAWITEMSTRUCT item{};
    item.CtlType = gui::ODT_BUTTON;
    item.CtlID = static_cast<std::uint32_t>(GetDlgCtrlID(record->window));
    item.itemAction = gui::ODA_DRAWENTIRE;
    item.itemState = (IsWindowEnabled(record->window) ? 0 : gui::ODS_DISABLED) |
                     (GetFocus() == record->window ? gui::ODS_FOCUS : 0);
    item.hwndItem = record->window;
    item.hDC = on->number();
    GetClientRect(record->window, &item.rcItem);
    bool handled = false;
    run_event_of_message(window, WM_DRAWITEM, item.CtlID, reinterpret_cast<LPARAM>(&item), ovm_drawitem,
                         &handled);
    return handled;
}

// Does what all controls have in common. Returns true when the message is handled.
bool take_common_step(const kept_control& record, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    switch (message) {
        case WM_MOVE: controls::store_place(*record); return false;
        case WM_SIZE: controls::store_size(*record); return false;
        case WM_SHOWWINDOW:
            store_visible(*record, wparam);
            // The window's scroll range may depend on this control.
            if (const kept_control around(record->window_around()); around && around->window)
                windows::update_scroll_ranges(*around);
            return !record;
        case WM_PAINT: return is_drawn_by_script(record);
        case WM_SETFOCUS:
            windows::note_focus(record->window);
            // While the left button is down, nothing scrolls away from under the pointer.
            if (GetKeyState(VK_LBUTTON) >= 0) windows::bring_into_view(*record);
            if (record) tell_focus(record, true);
            return false;
        case WM_KILLFOCUS: tell_focus(record, false); return false;
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK:
            if (!is_dragging(*record) && !begins_by_press(*record)) return false;
            if (!is_dragging(*record) && begins_by_move(*record)) return press_to_move(record);
            if (message == WM_LBUTTONDOWN && chooses_dragged(record)) begin_drag(record);
            return true;
        case WM_MOUSEMOVE:
            return is_dragging(*record) ? move_drag(record) : move_pressed(record, wparam & MK_LBUTTON);
        case WM_LBUTTONUP:
            if (release_press(*record))
                CallWindowProcW(record->replaced, record->window, WM_LBUTTONDOWN, wparam, lparam);
            if (!record) return true;
            [[fallthrough]];
        case WM_RBUTTONUP: drop_dragged(*record); return !record;
        case WM_CANCELMODE:
            cancel_drag(*record);
            // The user has asked for a message box or response window. The event `modified` comes first,
            // since its script may ask something, too, and only one message box can be open.
            if (record && win::is_by_user()) record->family.tell_typed(*record);
            return !record;
        case WM_CAPTURECHANGED:
            if (is_dragging(*record) && GetCapture() != record->window) cancel_drag(*record);
            return false;
        case WM_KEYDOWN: return controls::press_key(record, wparam, lparam);
        case WM_CHAR:
            return !record->family.takes_text(*record) &&
                   press_letter(*record, static_cast<char16_t>(wparam));
        case WM_SYSKEYDOWN:
            // The control gets Alt with an arrow key, which drops down lists and calendars.
            return SendMessageW(GetParent(record->window), message, wparam, lparam) == 0 && wparam != VK_UP &&
                   wparam != VK_DOWN;
        case WM_SYSCHAR: return press_letter(*record, static_cast<char16_t>(wparam));
        default: return false;
    }
}

// Adds the object's accessible name, description and role to the answer to WM_GETOBJECT.
void describe(const FN_CTLDATA& record, WPARAM wparam, LPARAM part) {
    gui::accessible* const what = part == OBJID_CLIENT ? gui::asked_by(wparam) : nullptr;
    if (!what || !record.object) return;
    const visible_fields fields(record);
    const std::u16string name = fields.text(attribute::accessiblename),
                         description = fields.text(attribute::accessibledescription);
    if (!name.empty()) what->name = name;
    if (!description.empty()) what->description = description;
    if (const std::int32_t role = fields.number(attribute::accessiblerole); role > 0)
        what->role = static_cast<gui::accessible_role>(role);
}

}  // namespace

void store_visible(FN_CTLDATA& record, bool visible) {
    // A tab hides all pages but one, but for scripts they stay visible.
    if (record.object && !page_holder_of(record).shows_one())
        visible_fields(record).set(attribute::visible, visible);
    controls::forget_tab_order(record);
}

LRESULT finish(const kept_control& record, WNDPROC behind, HWND window, std::uint32_t message, WPARAM wparam,
               LPARAM lparam) {
    constexpr std::uint32_t first_own = 0x400;
    if (record && message == WM_GETOBJECT) {
        describe(*record, wparam, lparam);
    } else if (record) {
        const control_kind* kind = record->its_class.kind;
        const bool has_no_own = record->as_window || record->class_id() == system_type::userobject::id;
        const std::uint16_t event = message < first_own || has_no_own ? event_of_message(message)
                                    : kind                            ? kind->event_of_message(message)
                                                                      : no_event;
        bool handled;
        const LRESULT answer = run_event_of_message(record.get(), message, wparam, lparam, event, &handled);
        if (handled) return answer;
    }
    return CallWindowProcW(behind, window, message, wparam, lparam);
}

}  // namespace app

LRESULT app::control_procedure(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    const kept_control record(app::record_of(window));
    if (!record) return DefWindowProcW(window, message, wparam, lparam);
    const WNDPROC behind = record->replaced;
    if (message == WM_NCDESTROY) {
        const LRESULT answer = CallWindowProcW(behind, window, message, wparam, lparam);
        if (record) {
            controls::forget_tab_order(*record);
            app::end_record(record.get());
        }
        return answer;
    }
    if (message == WM_LBUTTONDOWN) {
        windows::leave_work(window);
        if (!record) return 0;
    }
    if (const auto answer = record->family.take(*record, message, wparam, lparam)) return *answer;
    // For WM_KEYDOWN the result tells the sender whether the key was used.
    if (record && app::take_common_step(record, message, wparam, lparam)) return message == WM_KEYDOWN;
    return app::finish(record, behind, window, message, wparam, lparam);
}
