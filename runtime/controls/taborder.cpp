// The order in which the Tab key goes through the controls of a window, including those of user objects and
// visible pages. It is computed when it is needed, since a script may hide a thousand controls in a loop.
#include "controls/taborder.h"
#include "app/records/controldata.h"
#include "controls/pageholder.h"
#include "extension/visualextensions.h"
#include "gui/control.h"
#include "gui/controls/combobox/combobox.h"
#include "gui/controls/dropped.h"
#include "gui/controls/edit/edit.h"
#include "gui/controls/writtentext.h"
#include "gui/keys.h"
#include "gui/typing.h"
#include "gui/window.h"
#include "radiogroups.h"
#include "systemtypes/controls.h"
#include "systemtypes/lists.h"
#include "systemtypes/windows.h"
#include "win/cause.h"

namespace {

using namespace system_type;

struct candidate {
    FN_CTLDATA* control;
    std::int32_t place;
};

// An exchange sort isn't stable, but existing programs rely on the order that it gives equal numbers.
void exchange_sort(std::vector<candidate>& all) {
    for (std::size_t i = 0; i < all.size(); ++i)
        for (std::size_t k = i + 1; k < all.size(); ++k)
            if (all[i].place > all[k].place) std::swap(all[i], all[k]);
}

// Adds a holder's controls that the Tab key can reach. The control `left` is added even if it can't be
// reached any more, to find the one after it.
void collect(FN_CTLDATA& holder, std::vector<HWND>& order, const FN_CTLDATA* left = nullptr) {
    std::vector<candidate> all;
    for (FN_CTLDATA* each : holder.parts) {
        if (!each->window || each->class_id() == mdiclient::id) continue;
        const std::int32_t place = visible_fields(*each).number(attribute::taborder);
        const auto style = static_cast<std::uint32_t>(GetWindowLongPtrW(each->window, GWL_STYLE));
        const bool is_reached =
            place && (style & (WS_VISIBLE | WS_DISABLED)) == WS_VISIBLE && each->family.is_tab_stop(*each);
        if (is_reached || each == left) all.push_back({each, place});
    }
    exchange_sort(all);
    for (const candidate& each : all) {
        if (each.control == left) {
            order.push_back(left->window);
            continue;
        }
        // The Tab key stops at tabs and at controls of extensions, but only at the parts of other user
        // objects.
        if (each.control->class_id() != userobject::id || extension::visual_part_of(each.control->object))
            order.push_back(each.control->window);
        collect(*each.control, order, left);
    }
}

// Returns the control itself, or for a radio button the one at which the Tab key stops in its group.
FN_CTLDATA& stop_of(FN_CTLDATA& control) {
    if (is_radio_button(control))
        for (FN_CTLDATA* each : radio_group_of(control))
            if (each->family.is_tab_stop(*each)) return *each;
    return control;
}

HWND text_in(HWND control) {
    const HWND in_list = gui::combo_box::edit_of(control);
    return in_list ? in_list : control;
}

}  // namespace

const std::vector<HWND>& controls::tab_order_of(FN_CTLDATA& window) {
    window_state& state = *window.as_window;
    if (!std::exchange(state.knows_tab_order, true)) {
        state.tab_order.clear();
        collect(window, state.tab_order);
    }
    return state.tab_order;
}

void controls::forget_tab_order(FN_CTLDATA& control) {
    if (FN_CTLDATA* window = control.window_around()) window->as_window->knows_tab_order = false;
}

HWND controls::next_in_tab_order(FN_CTLDATA& from, bool backwards) {
    FN_CTLDATA& control = stop_of(from);
    FN_CTLDATA* window = control.window_around();
    if (!window) return nullptr;
    std::vector<HWND> order = controls::tab_order_of(*window);
    if (order.empty()) return nullptr;
    auto at = std::ranges::find(order, control.window);
    for (FN_CTLDATA* left = &control; at == order.end() && left != window; left = left->holder) {
        order.clear();
        collect(*window, order, left);
        at = std::ranges::find(order, left->window);
    }
    if (at == order.end()) return controls::tab_order_of(*window).front();
    const std::size_t place = static_cast<std::size_t>(at - order.begin()), count = order.size();
    return order[(place + (backwards ? count - 1 : 1)) % count];
}

// The text is selected before the focus moves, since a script of the event `getfocus` may select something
// else. If a script has changed the text, it is selected again.
void controls::focus_by_key(HWND control) {
    const FN_CTLDATA* const record = control ? app::record_of(control) : nullptr;
    const std::uint16_t kind = record ? record->class_id() : 0;
    const bool is_combo = kind == dropdownlistbox::id || kind == dropdownpicturelistbox::id;
    const bool is_line = kind == singlelineedit::id || kind == editmask::id || kind == datepicker::id;
    const auto select = [&] {
        if (is_line) SendMessageW(control, EM_SETSEL, 0, -1);
        if (is_combo) SendMessageW(control, CB_SETEDITSEL, 0, static_cast<LPARAM>(0xFFFF0000));
    };
    select();
    if (!IsWindow(control)) return;
    const std::u16string before = win::text_of(control);
    SetFocus(control);
    if (!IsWindow(control) || win::text_of(control) == before) return;
    std::uint32_t end = 0;
    SendMessageW(control, is_combo ? CB_GETEDITSEL : EM_GETSEL, 0, reinterpret_cast<LPARAM>(&end));
    if (!end) select();
}

// After Enter the whole text is selected, so that a barcode scanner's next code replaces it.
void controls::lead_by_script(HWND control) {
    const HWND text = text_in(control);
    const auto [begin, end] = gui::edit::selected(text);
    const bool is_ended = win::is_by_user() && GetKeyState(VK_RETURN) < 0;
    if (is_ended && begin == end && gui::control_of<gui::written_text>(text))
        controls::focus_by_key(control);
    else
        controls::lead_to(control);
}

void controls::lead_to(HWND control) {
    const HWND text = text_in(control);
    const bool is_new = gui::control_of<gui::written_text>(text) && !gui::edit::selected(text).end;
    if (is_new && GetFocus() != text)
        controls::focus_by_key(control);
    else
        SetFocus(control);
}

// When the focus moves, a script may enable a nearer control: the focus goes there instead.
void controls::go_on_from(const kept_control& control, bool backwards) {
    const HWND next = controls::next_in_tab_order(*control, backwards);
    controls::focus_by_key(next);
    if (!control || (GetFocus() != next && !IsChild(next, GetFocus()))) return;
    if (const HWND nearer = controls::next_in_tab_order(*control, backwards); nearer != next)
        controls::focus_by_key(nearer);
}

bool controls::press_key(const kept_control& control, WPARAM key, LPARAM details) {
    const bool ends_choice = (key == VK_RETURN || key == VK_ESCAPE) && gui::has_dropped(control->window);
    if (ends_choice || control->family.wants_key(*control, static_cast<std::uint32_t>(key))) return false;
    if (key == VK_RETURN) {  // ends a text, of which the program is told before a button is pressed
        gui::take_typed();
        if (control) control->family.tell_typed(*control);
        if (!control) return true;
    }
    const bool backwards = GetKeyState(VK_SHIFT) < 0;
    if (key == VK_TAB && GetKeyState(VK_CONTROL) < 0) {
        const auto* const text = gui::control_of<gui::written_text>(control->window);
        if (text && text->several_lines() && text->can_write()) return false;
        if (pages::show_next(*control, backwards)) return true;
    } else if (key == VK_TAB) {
        controls::go_on_from(control, backwards);
        return true;
    }
    return SendMessageW(GetParent(control->window), WM_KEYDOWN, key, details) != 0;
}
