// Dragging a control over others. The dragged control captures the pointer until the button is released, and
// the control below the pointer is notified. An outline follows the pointer, unless the control has a picture
// for it. Lists and trees show the outline of their selected items.
#include "dragging.h"
#include "app/app.h"
#include "app/records/dragstate.h"
#include "controls/controls.h"
#include "ctlmethods/ctlmethods.h"
#include "gridlets/gridlets.h"
#include "gui/controls/common.h"
#include "gui/controls/listview/listview.h"
#include "gui/controls/treeview/treeview.h"
#include "gui/cursor.h"
#include "gui/pointers.h"
#include "objmgr/linker.h"
#include "objmgr/sessionwindows.h"
#include "ole/control.h"
#include "ole/controlcodes.h"
#include "shr/text.h"
#include "sysfunc/arguments.h"
#include "systemtypes/enumerations.h"
#include "systemtypes/gridlet.h"
#include "systemtypes/lists.h"
#include "systemtypes/ole.h"
#include "windows/resources/resources.h"
#include "windows/windows.h"

namespace app {

namespace {

// The order counts: tell() uses these values as indexes into its tables of messages and
// notification codes.
enum class told { enter, within, leave, drop };

// The state belongs to the session's windows rather than to one control, so whichever control gets
// a mouse message works on the same drag.
drag_state& state_of(const FN_CTLDATA& control) {
    return windows_of(control.session)->attached.get<drag_state>();
}

// A window gets a message of its own, while a control's event goes through its parent as a
// notification. Either can run a script that destroys controls or ends the drag, so callers
// holding a kept_control check it again afterwards.
void tell(FN_CTLDATA& target, told what) {
    if (target.as_window) {
        // In the order of `told`, which isn't the order of the numbers: told::leave is 2 and so
        // sends 0x803.
        constexpr std::uint32_t messages[]{0x802, 0x804, 0x803, 0x801};
        SendMessageW(target.window, messages[static_cast<std::size_t>(what)], 0, 0);
        return;
    }
    // A class without a kind, or whose kind has no code for this step, isn't told at all.
    const control_kind* const kind = target.its_class.kind;
    if (!kind) return;
    const std::int32_t codes[]{kind->drag_enter, kind->drag_within, kind->drag_leave, kind->drag_drop};
    const std::int32_t code = codes[static_cast<std::size_t>(what)];
    if (code != control_kind::no_code) notify_parent(target.window, code);
}

// The pointer may be over an inner window that has no record, so the search climbs through the
// parents to the nearest window that has one. Outside the windows with records it ends at null.
FN_CTLDATA* control_at(POINT on_screen) {
    HWND window = WindowFromPoint(on_screen);
    while (window && !record_of(window)) window = GetAncestor(window, GA_PARENT);
    return record_of(window);
}

// Whether a control can be dropped at this point: not on a window's frame.
bool takes_drop(const FN_CTLDATA& target, POINT on_screen) {
    // A minimized window has no client area to test, so it takes the drop anywhere.
    if (!target.as_window || IsIconic(target.window)) return true;
    RECT inner{};
    GetClientRect(target.window, &inner);
    return draw::rectangle{0, 0, inner.right, inner.bottom}.contains(
        gui::from_screen(target.window, {on_screen.x, on_screen.y}));
}

// Decides between the two ways to show a drag: a picture as the pointer, or an outline. Both an
// empty name and `none!` mean the outline.
bool has_own_picture(const FN_CTLDATA& control) {
    const std::u16string name = visible_fields(control).text(attribute::dragicon);
    return !name.empty() && !shr_text_same_name(name.c_str(), u"none!");
}

// The zeroed rectangle is also input: for LVM_GETITEMRECT, a `left` of 0 asks for the bounds of
// the entire item. When the message fails, the result is empty.
draw::rectangle area_in(HWND list, std::uint32_t message, std::int64_t item) {
    RECT area{};
    return SendMessageW(list, message, static_cast<WPARAM>(item), reinterpret_cast<LPARAM>(&area))
               ? draw::rectangle{area.left, area.top, area.right, area.bottom}
               : draw::rectangle{};
}

// The result is in screen coordinates. Several selected rows give one rectangle around them all:
// rows from 20 to 40 and from 60 to 80 give an outline from 20 to 80.
draw::rectangle outline_of(const FN_CTLDATA& control) {
    const HWND window = control.window;
    RECT outer{}, inner{};
    GetWindowRect(window, &outer);
    GetClientRect(window, &inner);
    draw::rectangle chosen;
    if (control.class_id() == system_type::listview::id) {
        // This is LVNI_SELECTED. The search starts before the first row, at -1, which is also the
        // answer when no selected row is left, so the comparison ends the loop then.
        constexpr LPARAM selected = 2;
        // A script may handle this message and always return the same item, which must end the loop.
        for (std::int64_t before = -1, item;
             (item = SendMessageW(window, LVM_GETNEXTITEM, static_cast<WPARAM>(before), selected)) > before;
             before = item)
            chosen = chosen | area_in(window, LVM_GETITEMRECT, item);
    } else if (control.class_id() == system_type::treeview::id) {
        // The caret item of a tree is its selected one; 0 means that there is none.
        if (const int item = gui::tree_view::next(window, gui::TVGN_CARET))
            chosen = area_in(window, TVM_GETITEMRECT, item);
    }
    // Selected items may be scrolled partly or wholly out of view. If nothing of them is visible,
    // or the control isn't a list or tree, the outline is that of the entire control.
    chosen = chosen & draw::rectangle{0, 0, inner.right, inner.bottom};
    if (chosen.empty()) return {outer.left, outer.top, outer.right, outer.bottom};
    return chosen.moved(gui::to_screen(window, {}));
}

// The dragged control's own picture appears only where it can be dropped. Elsewhere the forbidding
// pointer replaces it.
void show_pointer(const FN_CTLDATA& dragged, bool can_drop) {
    const std::u16string name = !can_drop                  ? u"nosymbol!"
                                : has_own_picture(dragged) ? visible_fields(dragged).text(attribute::dragicon)
                                                           : u"arrow!";
    windows::set_pointer(dragged.session, dragged.window, name);
}

// An empty `outlined` means that the control has its own picture, and then no overlay is ever
// made.
void show_outline(drag_state& state, const FN_CTLDATA* target, POINT now) {
    if (state.outlined.empty()) return;
    // Over a place that takes no drop the overlay is only hidden, since the pointer may come back
    // to the same window.
    if (!target) {
        if (state.outline) state.outline->hide();
        return;
    }
    // An overlay belongs to one top-level window, so a new one is made when the pointer reaches a
    // control in another.
    const HWND top = GetAncestor(target->window, GA_ROOT);
    if (std::exchange(state.outlined_in, top) != top) state.outline = std::make_unique<gui::overlay>(top);
    // The shift is measured from the start of the drag, not from the last move, so rounding or
    // skipped moves can't add up. Begun at (100, 100) with the pointer now at (130, 90), the
    // outline moves by (30, -10).
    state.outline->outline(state.outlined.moved(now.x - state.begin.x, now.y - state.begin.y));
}

// Takes away the outline, and restores the pointer.
void end(drag_state& state) {
    state.outline.reset();
    state.outlined_in = nullptr;
    // This must be cleared before the capture is released: ReleaseCapture() sends
    // WM_CAPTURECHANGED, whose handler would otherwise see a running drag and cancel it again.
    const HWND dragged = std::exchange(state.dragged, nullptr);
    // Putting an empty function in its place ensures that the pointer is given back only once.
    std::exchange(state.give_pointer_back, [] {})();
    // Another window may have taken the capture meanwhile, and keeps it.
    if (GetCapture() == dragged) ReleaseCapture();
}

// Compares the control now below the pointer with the last one told. The same one gets `within`;
// otherwise the old one gets `leave` before the new one gets `enter`. A null `next` only leaves.
void tell_target(drag_state& state, const kept_control& next) {
    const HWND window = next ? next->window : nullptr;
    const kept_control before(record_of(state.target));
    if (window && window == state.target) return tell(*next, told::within);
    // Stored before any script runs. If the script for `leave` ends the drag, the target changes,
    // and the check below then withholds `enter`.
    state.target = window;
    if (before) tell(*before, told::leave);
    if (next && state.target == window) tell(*next, told::enter);
}

// The attribute can be read only while the control has an object.
bool drags_by_itself(const FN_CTLDATA& control) {
    return control.object && visible_fields(control).is_true(attribute::dragauto);
}

// Moves the pointer into the window, by the shortest way.
void point_at(HWND window) {
    RECT area{};
    POINT now{};
    if (!IsWindowVisible(window) || !GetWindowRect(window, &area) || !GetCursorPos(&now)) return;
    // The right and bottom edges lie just outside the window, hence the 1: with a window from 100
    // to 200, a pointer at 250 goes to 199. std::max keeps the upper limit from falling below the
    // lower one when the window is empty, which std::clamp doesn't allow.
    const POINT inside{std::clamp(now.x, area.left, std::max(area.left, area.right - 1)),
                       std::clamp(now.y, area.top, std::max(area.top, area.bottom - 1))};
    if (inside.x != now.x || inside.y != now.y) SetCursorPos(inside.x, inside.y);
}

}  // namespace

// This is also true while the event of a drop runs, since drop_dragged() sets `dragged` again for
// that time.
bool is_dragging(const FN_CTLDATA& control) {
    const auto* const state = windows_of(control.session)->attached.find<drag_state>();
    return state && state->dragged;
}

// Lists and trees are left out because they report a drag themselves, which begin_told_drag()
// handles.
bool begins_by_press(const FN_CTLDATA& control) {
    const std::uint16_t kind = control.class_id();
    return kind != system_type::listview::id && kind != system_type::treeview::id &&
           kind != system_type::olecontrol::id && drags_by_itself(control);
}

static bool drops_down(const FN_CTLDATA& control) {
    const std::uint16_t kind = control.class_id();
    return kind == system_type::dropdownlistbox::id || kind == system_type::dropdownpicturelistbox::id;
}

bool begins_by_move(const FN_CTLDATA& control) {
    const std::uint16_t kind = control.class_id();
    return kind == system_type::listbox::id || kind == system_type::picturelistbox::id || drops_down(control);
}

// Notes where the press happened, for move_pressed() to measure from. A plain list box still
// handles the press and selects an item. A list that drops down doesn't see it, and captures the
// pointer so that the next move or release arrives here even from outside.
bool press_to_move(const kept_control& control) {
    drag_state& state = state_of(*control);
    state.pressed = control->window;
    GetCursorPos(&state.begin);
    if (!drops_down(*control)) return false;
    SetCapture(control->window);
    return true;
}

// Only a list that drops down has a press to make up for. For a plain list box `pressed` stays
// set, and the next move without the button clears it.
bool release_press(const FN_CTLDATA& control) {
    auto* const state = windows_of(control.session)->attached.find<drag_state>();
    if (!state || state->pressed != control.window || !drops_down(control)) return false;
    state->pressed = nullptr;
    ReleaseCapture();
    return true;
}

// Waits until the pointer is at least 4 pixels from the press in one direction: 3 across and 2
// down is still a click, 4 across begins a drag.
bool move_pressed(const kept_control& control, bool is_held) {
    auto* const state = windows_of(control->session)->attached.find<drag_state>();
    if (!state || state->pressed != control->window) return false;
    constexpr int least = 4;
    POINT now{};
    GetCursorPos(&now);
    const POINT begin = state->begin;
    const bool has_moved = std::abs(now.x - begin.x) >= least || std::abs(now.y - begin.y) >= least;
    if (is_held && !has_moved) return true;  // the list doesn't see small moves, so it selects nothing else
    // Either the drag begins now or the button was released unnoticed; in both cases this press is
    // used up.
    state->pressed = nullptr;
    if (!is_held) return false;
    // Releasing the capture sends a message that may lead to the control's end, so `control` is
    // tested before the drag begins. A control that is gone counts as handled.
    ReleaseCapture();
    return !control || begin_drag(control, begin);
}

// Begins a drag when a list or tree notifies its parent that the user drags an item.
void begin_told_drag(const kept_control& control, std::int32_t code, LPARAM told) {
    const bool in_tree = code == TVN_BEGINDRAGW || code == TVN_BEGINRDRAGW;
    if (!in_tree && code != LVN_BEGINDRAG && code != LVN_BEGINRDRAG) return;
    if (!control || !drags_by_itself(*control)) return;
    // This stays empty if the notification can't be read, and the drag then begins at the
    // pointer's present place.
    std::optional<POINT> pressed;
    if (gui::NMTREEVIEW about{}; in_tree && app::read_memory(told, &about, sizeof about)) {
        pressed = about.at;
        ClientToScreen(control->window, &*pressed);
        // The pressed item is selected first because outline_of() draws around the selected one.
        // This can run scripts, hence the check of `control` before the drag begins.
        SendMessageW(control->window, TVM_SELECTITEM, gui::TVGN_CARET, about.new_item);
    }
    if (gui::NMLISTVIEW about{}; !in_tree && app::read_memory(told, &about, sizeof about)) {
        pressed = about.ptAction;
        ClientToScreen(control->window, &*pressed);
    }
    if (control) begin_drag(control, pressed);
}

bool chooses_dragged(const kept_control& control) {
    if (is_dragging(*control) || control->class_id() != system_type::gridlet::id) return true;
    const auto pressed = gridlets::find(control->session, control->object);
    // Choosing a row can run scripts, so the control must still exist for the answer to be true.
    return pressed && pressed->choose_under_pointer() && control;
}

// Each step that may run a script is followed by a check that the control still exists.
bool begin_drag(const kept_control& control, std::optional<POINT> pressed) {
    drag_state& state = state_of(*control);
    // A drag that has lost the capture gets no more moves or releases, so it is ended here rather
    // than blocking the new one.
    if (state.dragged && GetCapture() != state.dragged) end(state);
    if (state.dragged || !control->window) return false;
    const HWND window = control->window;
    SetCapture(window);
    if (!control) return false;
    state.give_pointer_back = gui::keep_pointer(window);
    // The control is its own first target and gets `enter` below. The first move then tells it
    // `within` or `leave`.
    state.dragged = state.target = window;
    POINT now{};
    GetCursorPos(&now);
    // The outline is shifted by the distance from here, so starting at the press keeps it in step
    // with the pointer even if that has moved already.
    state.begin = pressed.value_or(now);
    state.outlined = has_own_picture(*control) ? draw::rectangle() : outline_of(*control);
    if (!control) return false;
    show_pointer(*control, true);
    show_outline(state, control.get(), now);
    tell(*control, told::enter);
    return true;
}

bool move_drag(const kept_control& control) {
    drag_state& state = state_of(*control);
    if (!state.dragged || state.drops) return false;
    // Without the capture the release of the button might never arrive, so the drag is cancelled.
    if (state.dragged != control->window || GetCapture() != state.dragged) {
        cancel_drag(*control);
        return true;
    }
    POINT now{};
    GetCursorPos(&now);
    kept_control target(control_at(now));
    if (target && !takes_drop(*target, now)) target = {};
    show_pointer(*control, static_cast<bool>(target));
    show_outline(state, target.get(), now);
    // This comes last because its scripts may end the drag or destroy controls; nothing after it
    // uses the state.
    tell_target(state, target);
    return true;
}

// Ends the drag before any script runs, so that the script finds the capture, pointer and outline
// given back. A drop where there is no target ends it without an event.
bool drop_dragged(const FN_CTLDATA& control) {
    drag_state& state = state_of(control);
    if (!state.dragged || state.drops) return false;
    const HWND dragged = state.dragged;
    const kept_control target(record_of(std::exchange(state.target, nullptr)));
    POINT now{};
    GetCursorPos(&now);
    end(state);
    if (!target) return true;
    // The event `dragdrop` may ask which object is dragged.
    state.dragged = dragged;
    // While this is set, moves, drops and cancels return false, so a script for the drop can't end
    // the same drag twice.
    state.drops = true;
    // A list view dropped on itself has its selected rows moved by the distance dragged. The
    // target is checked again afterwards, before it gets its event.
    if (target->window == dragged && target->class_id() == system_type::listview::id)
        ctlmethods::move_selected_rows(*target, {now.x - state.begin.x, now.y - state.begin.y});
    if (target) tell(*target, told::drop);
    state.drops = false;
    state.dragged = nullptr;
    return true;
}

// The last target is forgotten without being told `leave`.
bool cancel_drag(const FN_CTLDATA& control) {
    drag_state& state = state_of(control);
    if (!state.dragged || state.drops) return false;
    state.target = nullptr;
    end(state);
    return true;
}

}  // namespace app

OV_EXPORT std::uint32_t fnDraggedObject(COB_THIS* session, std::uint32_t) {
    OB_OBJECT* const dragged = app::dragged_object(session);
    if (!dragged) return sysfunc::give_null(session, system_type::dragobject::id);
    // The object is given with its actual class, not the general one used for null.
    return sysfunc::give_object(session, dragged, ob_get_obinst_system_class(session, dragged));
}

OV_EXPORT std::uint32_t fnDrag(COB_THIS* session, std::uint32_t count) {
    using mode = system_type::dragmode::item;
    const kept_control control(app::record_of(session, session->current_object));
    sysfunc::arguments given(session, count);
    const std::int16_t wanted = given.enumerated();
    if (given.has_null() || !control || !control->window) return sysfunc::give_success(session, false);
    if (control->class_id() == system_type::olecontrol::id) {
        // This copy shares ownership, so the OLE control outlives its own drag even if a script
        // destroys the object around it.
        const auto held = control->attached.get<std::shared_ptr<ole::control>>();
        constexpr std::int16_t no_control = -99;
        const auto code = [&] {
            return static_cast<std::int16_t>(ole::told(held->drag(), ole::codes::dragging));
        };
        return sysfunc::give_int(session, held ? code() : no_control);
    }
    constexpr std::int16_t never_dragged = -9;
    if (control->class_id() == system_type::olecustomcontrol::id)
        return sysfunc::give_int(session, never_dragged);
    switch (wanted) {
        case mode::dragend: return sysfunc::give_success(session, app::drop_dragged(*control));
        case mode::dragcancel: return sysfunc::give_success(session, app::cancel_drag(*control));
        default:
            // The pointer must be moved first: begin_drag() takes its position as the start, and
            // the control itself as the first target. Every mode other than end and cancel comes
            // here.
            app::point_at(control->window);
            return sysfunc::give_success(session, app::begin_drag(control));
    }
}
