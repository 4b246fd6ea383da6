// Showing, activating and closing windows.
#include "controls/controls.h"
#include "controls/taborder.h"
#include "gui/frames.h"
#include "gui/window.h"
#include "objmgr/rtdata.h"
#include "objmgr/sessionwindows.h"
#include "opening.h"
#include "systemtypes/enumerations.h"
#include "systemtypes/events.h"
#include "windows/frames.h"
#include "windows/windows.h"
#include "windows/work.h"

namespace {

// The program may have been started minimised or maximised, which counts for its first window.
int show_command(const FN_CTLDATA& window) {
    const FN_RTDATA& data = *window.session->rtdata;
    const control_list& all = windows_of(window.session)->controls;
    const bool is_first = !window.as_window->opened && all.find([](const FN_CTLDATA& each) {
        return each.as_window != nullptr;
    }) == &window;
    if (is_first && data.show_command >= 0 && data.show_command != SW_SHOWNORMAL &&
        data.show_command != SW_SHOWDEFAULT)
        return data.show_command;
    constexpr int commands[] = {SW_SHOW, SW_SHOWMINIMIZED, SW_MAXIMIZE};
    const std::int32_t state = visible_fields(window).number(attribute::windowstate);
    return state > 0 && state < static_cast<std::int32_t>(std::size(commands)) ? commands[state] : SW_SHOW;
}

// Whether the control is visible and enabled within the window, which may itself still be hidden.
bool can_take_focus(HWND window, HWND control) {
    if (!IsChild(window, control)) return false;
    constexpr std::uint32_t seen = WS_VISIBLE, used = WS_VISIBLE | WS_DISABLED;
    while (control != window && (gui::style_of(control).style & used) == seen) control = GetParent(control);
    return control == window;
}

// Returns the control that last had the focus, or the next one; for a frame perhaps one of its active sheet.
HWND wanted_focus(FN_CTLDATA& window) {
    const HWND last = window.as_window->last_focus;
    if (window.as_window->is_frame()) {
        FN_CTLDATA* const control = app::record_of(last);
        FN_CTLDATA* const sheet = windows::active_sheet(window);
        const bool is_own = control && control->window_around() == &window;
        // A floating sheet gets the focus from the sheets' area instead.
        if (!is_own && sheet && IsChild(window.window, sheet->window) && !IsIconic(sheet->window))
            return wanted_focus(*sheet);
    }
    if (can_take_focus(window.window, last)) return last;
    if (FN_CTLDATA* const left = IsChild(window.window, last) ? app::record_of(last) : nullptr)
        if (const HWND next = controls::next_in_tab_order(*left, false)) return next;
    const std::vector<HWND>& order = controls::tab_order_of(window);
    return !order.empty()                 ? order.front()
           : window.as_window->is_frame() ? windows::sheet_area_of(window.window)
                                          : window.window;
}

}  // namespace

std::optional<windows::animation_steps> windows::animation_of(const visible_fields& fields, attribute which) {
    using item = system_type::windowanimation::item;
    const std::int32_t wanted = fields.number(which), time = fields.number(attribute::animationtime);
    if (wanted == item::animationnone || time <= 0) return std::nullopt;
    const auto last = static_cast<std::int32_t>(item::animationrollleft);
    const gui::animation how = wanted == item::animationcenter ? gui::animation::from_centre
                               : wanted > 0 && wanted <= last  ? static_cast<gui::animation>(wanted - 1)
                                                               : gui::animation::fade;
    return animation_steps{how, time};
}

LRESULT windows::default_procedure(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    const FN_CTLDATA* record = app::record_of(window);
    if (message == WM_CLOSE && record && record->as_window) {
        if (const auto steps = windows::animation_of(visible_fields(*record), attribute::closeanimation))
            gui::hide_in_steps(window, steps->how, steps->milliseconds);
        record = app::record_of(window);
    }
    if (record && record->as_window && record->as_window->is_frame())
        return DefFrameProcW(window, windows::sheet_area_of(window), message, wparam, lparam);
    if (record && record->as_window && record->as_window->is_sheet())
        return DefMDIChildProcW(window, message, wparam, lparam);
    return DefWindowProcW(window, message, wparam, lparam);
}

void windows::show(FN_CTLDATA& window) {
    if (!window.window || !visible_fields(window).is_true(attribute::visible)) return;
    const HWND handle = window.window;
    const auto steps = windows::animation_of(visible_fields(window), attribute::openanimation);
    if (const int command = show_command(window);
        steps && command != SW_SHOWMINIMIZED && !IsWindowVisible(handle))
        gui::show_in_steps(handle, command, steps->how, steps->milliseconds);
    else
        ShowWindow(handle, command);
    UpdateWindow(handle);
}

void windows::note_activation(FN_CTLDATA& window) {
    windows_of(window.session)->active = window.window;
    if (window.as_window->is_frame()) windows::update_frame(window);
}

void windows::restore_focus(FN_CTLDATA& window) {
    const HWND wanted = wanted_focus(window), focus = GetFocus();
    if (focus == wanted || can_take_focus(window.window, focus)) return;
    controls::lead_to(wanted);
}

void windows::note_focus(HWND control) {
    FN_CTLDATA* const record = app::record_of(control);
    FN_CTLDATA* const window = record ? record->window_around() : nullptr;
    if (!window) return;
    window->as_window->last_focus = control;
    if (FN_CTLDATA* const frame = windows::frame_of(*window)) frame->as_window->last_focus = control;
}

void windows::close_with_opened(FN_CTLDATA& record) {
    if (record.as_window->closing) return;
    const kept_control window(&record);
    const HWND handle = record.window;
    (void)windows::end_work(handle);  // the window closes even if a document refuses
    if (!window || std::exchange(window->as_window->closing, true)) return;
    app::fire(handle, 0, 0, ovm_close);
    if (!window) return;
    for (HWND each : app::list_windows(window->session, handle)) {
        const kept_control opened(app::record_of(each));
        if (!opened) continue;
        windows::close_with_opened(*opened);
        // The window layer destroys owned windows with their owner, but a child window can't own any.
        if (window && opened && window->as_window->kind == window_kind::child &&
            opened->as_window->kind != window_kind::child)
            DestroyWindow(each);
    }
    if (!window) return;
    if (window->as_window->kind == window_kind::response) gui::set_modal(handle, false);
    if (!window || window->as_window->kind != window_kind::child || !IsChild(handle, GetFocus())) return;
    FN_CTLDATA* active = app::record_of(windows_of(window->session)->active);
    if (!active || active->window == handle || !active->as_window) return;
    const std::vector<HWND>& order = controls::tab_order_of(*active);
    const auto next = std::ranges::find_if(order, [handle](HWND each) { return !IsChild(handle, each); });
    if (next != order.end()) SetFocus(*next);
}

bool windows::ask_to_close(HWND window) { return SendMessageW(window, WM_CLOSE, 0, 0) == 0; }
