// The control `gridlet` in windows. The engine's library has the control itself, and tells its own events
// through the host. This file joins it to the window around it.
#include "controls/controls.h"
#include "controls/taborder.h"
#include "ctlmethods/ctlmethods.h"
#include "gridlets/gridlets.h"
#include "gui/dialogs.h"
#include "gui/keys.h"
#include "host.h"
#include "reading.h"
#include "systemtypes/controls.h"
#include "systemtypes/events.h"
#include "windows/windows.h"

namespace {

HWND window_in(WPARAM parameter) { return reinterpret_cast<HWND>(parameter); }

// Runs the script of `keydown` in the window around, for a key that the Gridlet uses itself. Other keys come
// to the window by controls::press_key().
void tell_window(FN_CTLDATA& control, WPARAM key, LPARAM details) {
    if (FN_CTLDATA* const around = control.window_around())
        app::fire(around->session, around->object, key, details, ovm_keydown);
}

// Gives a key to the Gridlet. If that doesn't use it, the key may lead out or press a button of the window.
LRESULT press_key(const kept_control& control, WPARAM key, LPARAM details) {
    const LRESULT answer = CallWindowProcW(control->replaced, control->window, WM_KEYDOWN, key, details);
    const bool is_new_line = answer == gridlet::key_of_editor && key == VK_RETURN;
    if (control && answer && answer != gridlet::key_of_script && !is_new_line && key != VK_TAB)
        tell_window(*control, key, details);
    if (answer == gridlet::key_taken || answer == gridlet::key_of_script) return gridlet::key_taken;
    if (answer == gridlet::key_of_editor || !control) return 0;
    // F6 leaves the Gridlet at once, since Tab may lead through a million rows. Ctrl+F6 is for sheets.
    const bool leaves = key == VK_F1 + 5 && GetKeyState(VK_CONTROL) >= 0;
    if (leaves) tell_window(*control, key, details);
    if (!leaves && controls::press_key(control, key, details)) return gridlet::key_taken;
    const bool is_here = control && (GetFocus() == control->window || IsChild(control->window, GetFocus()));
    if (is_here && (key == VK_TAB || leaves)) {
        controls::go_on_from(control, GetKeyState(VK_SHIFT) < 0);
        return gridlet::key_taken;
    }
    // When Enter has pressed no button, the Gridlet may go on to the next row.
    if (control && key == VK_RETURN) CallWindowProcW(control->replaced, control->window, WM_COMMAND, IDOK, 0);
    if (control && key == VK_ESCAPE) app::fire(control->window, 0, 0, ovm_gtescape);
    return 0;
}

const struct : control_family {
    void choose_styles(const visible_fields& fields, control_styles& styles) const override {
        if (fields.has(attribute::style1) && fields.is_true(attribute::style1)) styles.style &= ~WS_VSCROLL;
    }
    void made(FN_CTLDATA& control) const override {
        if (!control.window) return;
        const kept_control kept(&control);
        SetWindowTextW(control.window, visible_fields(control).text(attribute::title).c_str());
        const auto shown = gridlets::find(control.session, control.object);
        if (kept && shown) shown->show_in(control.window);
    }

    std::optional<LRESULT> take(FN_CTLDATA& control, std::uint32_t message, WPARAM wparam,
                                LPARAM lparam) const override {
        const kept_control kept(&control);
        const auto hand_on = [&] {
            return CallWindowProcW(control.replaced, control.window, message, wparam, lparam);
        };
        switch (message) {
            case WM_KEYDOWN: return press_key(kept, wparam, lparam);
            // The editor of an item is a part of the control, so the focus has not left it.
            case WM_SETFOCUS:
            case WM_KILLFOCUS:
                if (window_in(wparam) && IsChild(control.window, window_in(wparam))) return hand_on();
                return {};
            case WM_MOUSEACTIVATE: {
                constexpr LRESULT no_activation = 3;
                if (!visible_fields(control).number(attribute::taborder)) return no_activation;
                return {};
            }
            // A Gridlet with a title bar of its own is only hidden when it is closed.
            case WM_SYSCOMMAND: {
                constexpr WPARAM kind = 0xFFF0;
                if ((wparam & kind) != SC_CLOSE) return {};
                const event_result result = app::fire(control.window, wparam, lparam, ovm_syscommand);
                if (kept && !(result && result.answer)) ShowWindow(control.window, SW_HIDE);
                return 0;
            }
            default: return {};
        }
    }
    bool takes_text(const FN_CTLDATA&) const override { return true; }

    // Adds the row and element under the pointer to the arguments of events about dragging.
    void tell_arguments(FN_CTLDATA& control, std::uint16_t event, LPARAM,
                        std::span<value_record> values) const override {
        if (event != ovm_gtndragdrop && event != ovm_gtndragwithin) return;
        const gridlet_place place = ctlmethods::gridlet_place_at_cursor(control);
        values[1].bits = static_cast<std::uint32_t>(place.row);
        values[2].set_pointer(place.object);
        if (!place.object) values[2].flags |= value_flag::null;
    }
} family;

}  // namespace

const control_family& gridlet_controls() {
    // The engine's library registers this kind of window. When it can't be loaded, a script learns of that
    // when it asks for the Gridlet.
    (void)gridlets::load_engine();
    return family;
}

gridlet_place ctlmethods::gridlet_place_at_cursor(FN_CTLDATA& control) {
    const auto found = gridlets::find(control.session, control.object);
    if (!found) return {};
    const gridlet::pointed_place where = found->under_pointer();
    return {where.row,
            where.element.empty() ? nullptr : gridlets::make_element(control.session, where.element)};
}

// The first argument is 0 for no mark, 1 for a frame, or a picture control. The mark's place may follow.
OV_EXPORT std::uint32_t fnSetRowFocusIndicator(COB_THIS* session, std::uint32_t count) {
    const auto found = gridlets::find(session, session->current_object);
    sysfunc::arguments given(session, count);
    gridlet::row_mark mark;
    const bool is_picture = is_class_type(given.next_type());
    if (is_picture) {
        OB_OBJECT* picture = given.object();
        const auto* name = picture ? static_cast<const char16_t*>(ob_get_ptr_field(
                                         session, picture, system_type::picture::field::picturename))
                                   : nullptr;
        mark.kind = gridlet::row_mark::picture;
        if (name) mark.shown = windows::find_picture(session, name);
    } else {
        mark.kind = given.int_number() ? gridlet::row_mark::frame : gridlet::row_mark::nothing;
    }
    if (given.has_more()) mark.x = given.int_number();
    if (given.has_more()) mark.y = given.int_number();
    if (!session->current_object || given.has_null()) return sysfunc::give_null(session, type_int);
    const bool is_sound = found && (!is_picture || mark.shown);
    if (is_sound) found->mark_current_row(mark);
    return sysfunc::give_success(session, is_sound);
}
