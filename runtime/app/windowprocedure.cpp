// The procedure of windows: opening and closing, activation, size, input, and notifications of controls.
#include "app/app.h"
#include "controls/controls.h"
#include "controls/drawobjects.h"
#include "controls/taborder.h"
#include "conversations/conversations.h"
#include "draw/painter.h"
#include "gui/gui.h"
#include "gui/pointers.h"
#include "menus/menus.h"
#include "objmgr/sessionwindows.h"
#include "procedures.h"
#include "windows/frames.h"
#include "windows/windows.h"
#include "windows/work.h"

namespace app {

namespace {

// Messages that other parts of the runtime send or post.
enum : std::uint32_t {
    set_focus = 0x800,  // gives the focus to the window in `wparam`
    drag_drop = 0x801,  // this and the next three: a control is dragged over the window or dropped
    drag_enter = 0x802,
    drag_leave = 0x803,
    drag_within = 0x804,
};

void paint(const kept_control& window) {
    if (IsIconic(window->window)) return;
    const gui::painting on(window->window);
    controls::paint_shapes(*window, *on);
}

// Returns the control that `inner` belongs to; null when that is the window itself.
FN_CTLDATA* control_around(HWND inner) {
    FN_CTLDATA* found = app::record_of(inner);
    while (inner && !found) found = app::record_of(inner = GetParent(inner));
    return found && !found->as_window ? found : nullptr;
}

LRESULT become_active(const kept_control& window, bool active) {
    const window_state& state = *window->as_window;
    if (state.closing || state.kind == window_kind::child) return 0;
    windows::activate_work(*window, active);
    if (!window) return 0;
    if (!active) {
        app::fire(window->window, 0, 0, ovm_deactivate);
        return 0;
    }
    windows::note_activation(*window);
    app::fire(window->window, 0, 0, ovm_activate);
    if (window)
        DefWindowProcW(window->window, WM_ACTIVATE, 1, 0);  // gives the focus back to the last control
    if (window) windows::tell_saved_documents(*window);
    return 0;
}

// Fires `activate` and `deactivate` for children and sheets, which get no WM_ACTIVATE.
LRESULT show_activity(const kept_control& window, WPARAM active, LPARAM other) {
    const HWND handle = window->window;
    const LRESULT answer = windows::default_procedure(handle, WM_NCACTIVATE, active, other);
    if (!window) return answer;
    const window_kind kind = window->as_window->kind;
    if (kind == window_kind::child || window->as_window->is_sheet())
        app::fire(handle, active, other, active ? ovm_activate : ovm_deactivate);
    if (window && kind != window_kind::child && kind != window_kind::sheet)
        toolbars::activate(*window, active != 0);
    return answer;
}

// Updates the frame's menu and toolbars when another sheet becomes active. When toolbars come or go,
// everything moves, so this waits until the click that has activated the sheet has ended.
void show_active_sheet(const kept_control& sheet, LPARAM active) {
    const FN_CTLDATA* const frame = windows::frame_of(*sheet);
    if (!frame || (active && reinterpret_cast<HWND>(active) != sheet->window)) return;
    gui::after_press(frame->window, [window = frame->window] {
        if (FN_CTLDATA* const still = app::record_of(window)) windows::update_frame(*still);
    });
}

LRESULT take_new_size(const kept_control& window, WPARAM how, LPARAM size) {
    const HWND handle = window->window;
    constexpr WPARAM iconic = 1, maximised = 2;
    // Until a window is opened, `windowstate` says how it is to open: the usual size doesn't overwrite it.
    const bool is_usual = how != iconic && how != maximised;
    if (window->object && !(is_usual && !window->as_window->opened))
        visible_fields(*window).set(attribute::windowstate, is_usual ? 0 : static_cast<std::int32_t>(how));
    controls::store_size(*window);
    if (how != iconic) controls::tell_new_size(*window);
    if (window && !window->as_window->sets_menu) app::fire(handle, how, size, ovm_size);
    if (!window) return 0;
    if (how != iconic) toolbars::fit_to_window(*window);
    if (window && window->as_window->is_frame()) windows::update_frame(*window);
    if (window) windows::place_work_tools(*window);
    if (!window) return 0;
    windows::update_scroll_ranges(*window);
    return window->as_window->kind == window_kind::sheet
               ? windows::default_procedure(handle, WM_SIZE, how, size)
               : 0;
}

// Messages that only fire an event. Clicks and moves arrive here when no control has taken them.
struct fired_event {
    std::uint32_t message;
    std::uint16_t event;
    std::uint16_t behind = no_event;  // a second event that follows the first
};
constexpr fired_event fired_events[]{
    {WM_MOUSEMOVE, ovm_mousemove},
    {WM_LBUTTONDOWN, ovm_lbuttondown},
    {WM_LBUTTONUP, ovm_lbuttonup, ovm_lbuttonclk},
    {WM_LBUTTONDBLCLK, ovm_lbuttondblclk},
    {WM_RBUTTONDOWN, ovm_rbuttondown},
    {WM_TIMER, ovm_timer},
    {drag_drop, ovm_dragdrop},
    {drag_enter, ovm_dragenter},
    {drag_leave, ovm_dragleave},
    {drag_within, ovm_dragwithin},
};

bool fire(const kept_control& window, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    const auto* const found = std::ranges::find(fired_events, message, &fired_event::message);
    if (found == std::end(fired_events)) return false;
    const HWND handle = window->window;
    if (message >= drag_drop && message <= drag_within) wparam = lparam = 0;
    app::fire(handle, wparam, lparam, found->event);
    if (window && found->behind != no_event) app::fire(handle, wparam, lparam, found->behind);
    return true;
}

LRESULT press_key_in_window(const kept_control& window, WPARAM key, LPARAM details) {
    app::fire(window->window, key, details, ovm_keydown);
    if (!window) return 1;
    // A control that gets disabled or hidden keeps the focus, but gets no keys. Tab moves on from it.
    const HWND focus = GetFocus();
    const kept_control barred(gui::can_have_focus(focus) ? nullptr : control_around(focus));
    if (barred && key == VK_TAB && GetKeyState(VK_CONTROL) >= 0) {
        controls::go_on_from(barred, GetKeyState(VK_SHIFT) < 0);
        return 1;
    }
    if ((barred && key == VK_RETURN) || press_window_button(*window, key)) return 1;
    // The control with the focus handles general keys, such as F1, itself.
    return focus == window->window || barred
               ? windows::default_procedure(window->window, WM_KEYDOWN, key, details)
               : 0;
}

// Handles Alt with a letter that no control near the focus uses: the menu or ribbon gets it first.
LRESULT press_menu_letter(const kept_control& window, WPARAM command, LPARAM letter) {
    constexpr LRESULT no_such_letter = 1;
    const LRESULT answer =
        finish(window, windows::default_procedure, window->window, WM_SYSCOMMAND, command, letter);
    const bool is_free = answer == no_such_letter && window;
    return is_free && press_letter_in(*window, static_cast<char16_t>(letter)) ? 0 : answer;
}

LRESULT ask_for_help(const kept_control& window, const HELPINFO& asked) {
    const FN_CTLDATA* control = app::record_of(asked.hItemHandle);
    if (!control) control = window.get();
    const auto place = static_cast<LPARAM>(static_cast<std::uint16_t>(asked.MousePos.x) |
                                           static_cast<std::uint32_t>(asked.MousePos.y) << 16);
    constexpr std::int32_t for_menu_item = 2;
    const rtmen* const item =
        asked.iContextType == for_menu_item
            ? menus::record_of(window->session, static_cast<std::uint16_t>(asked.iCtrlId))
            : nullptr;
    OB_OBJECT* const object = item ? item->object : control->object;
    return app::fire(control->session, object, 0, place, ovm_help) ? 1 : 0;
}

}  // namespace

}  // namespace app

LRESULT FN_WindowWnd(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    using namespace app;
    const kept_control record(app::record_of(window));
    if (!record)
        return message == WM_CREATE ? windows::create_contents(window, lparam)
                                    : DefWindowProcW(window, message, wparam, lparam);
    if (message == WM_LBUTTONDOWN) {
        windows::leave_work(window);
        if (!record) return 0;
    }
    if (is_of_conversation(message) && conversations::take_message(record, message, wparam, lparam)) return 0;
    switch (message) {
        case WM_DESTROY:
            if (record->as_window->constructed) app::fire_in_all(window, ovm_destructor);
            if (record) conversations::end_those_of(*record);
            break;
        case WM_NCDESTROY: {
            const LRESULT answer =
                finish(record, windows::default_procedure, window, message, wparam, lparam);
            window_has_gone(record);
            return answer;
        }
        case WM_CLOSE: return close_window(record);
        case WM_QUERYENDSESSION: return may_close(record, wparam, lparam);
        case WM_ENDSESSION:
            if (wparam) end_of_session(record);
            break;

        case WM_ACTIVATE: return become_active(record, (wparam & 0xFFFF) != 0);
        case WM_NCACTIVATE: return show_activity(record, wparam, lparam);
        // When a script gives the focus to the window, the control in which the user works gets it back.
        case WM_SETFOCUS:
            if (const auto before = reinterpret_cast<HWND>(wparam);
                IsChild(window, before) && IsWindowVisible(before) && IsWindowEnabled(before))
                SetFocus(before);
            if (record) windows::restore_focus(*record);
            break;

        case WM_MOVE: controls::store_place(*record); break;
        case WM_SIZE: return take_new_size(record, wparam, lparam);
        case WM_ENABLE:
            if (!wparam) show_asking_sheet(*record);
            break;
        case WM_SHOWWINDOW:
            store_visible(*record, wparam);
            app::fire(window, wparam, lparam, wparam ? ovm_showwindow : ovm_hidewindow);
            return windows::default_procedure(window, message, wparam, lparam);

        case WM_THEMECHANGED: app::theme_changed(record->session); break;
        case WM_MDIACTIVATE: show_active_sheet(record, lparam); break;
        case WM_SYSCOMMAND:
            if ((wparam & 0xFFF0) == SC_CLOSE) windows::clear_message_parameters(record->session);
            if ((wparam & 0xFFF0) == SC_KEYMENU && lparam > u' ')
                return press_menu_letter(record, wparam, lparam);
            break;
        case WM_KEYDOWN: return press_key_in_window(record, wparam, lparam);
        case set_focus: SetFocus(reinterpret_cast<HWND>(wparam)); return 0;
        case WM_HELP: {
            HELPINFO asked{};
            if (app::read_memory(lparam, &asked, sizeof asked) && ask_for_help(record, asked)) return 0;
            break;
        }

        case WM_COMMAND:
            if (!lparam) {
                if (windows::run_work_command(*record, static_cast<std::uint16_t>(wparam))) return 0;
                if (menus::route(*record, message, wparam, lparam)) return 1;
                break;
            }
            [[fallthrough]];
        case WM_NOTIFY:
            if (const LRESULT answer = app::route_notification(window, message, wparam, lparam))
                return answer;
            break;
        case WM_HSCROLL:
        case WM_VSCROLL:
            if (lparam) return app::route_notification(window, message, wparam, lparam);
            windows::take_scroll(*record, message, wparam);
            break;
        case WM_INITMENUPOPUP:
        case WM_MENUSELECT:
            if (menus::route(*record, message, wparam, lparam)) return 0;
            break;

        case WM_PAINT: paint(record); break;
        default:
            if (fire(record, message, wparam, lparam)) return 0;
    }
    return finish(record, windows::default_procedure, window, message, wparam, lparam);
}
