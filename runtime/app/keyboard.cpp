// Keys that move between controls and press buttons. The control with the focus gets them first.
#include "controls/pageholder.h"
#include "controls/taborder.h"
#include "gui/keys.h"
#include "gui/menu.h"
#include "gui/typing.h"
#include "procedures.h"
#include "shr/country.h"
#include "systemtypes/controls.h"
#include "windows/frames.h"
#include "windows/windows.h"

namespace app {

namespace {

bool can_press(const FN_CTLDATA& control) { return pages::can_press(control.window); }

// Collects the controls for which the test is true, in the holder and in its parts.
template <typename Test>
void find_parts(FN_CTLDATA& holder, const Test& test, std::vector<FN_CTLDATA*>& found) {
    for (FN_CTLDATA* each : holder.parts) {
        const bool can_be_pressed = can_press(*each);
        if (!can_be_pressed && !pages::can_be_chosen(*each)) continue;
        if (test(*each)) found.push_back(each);
        if (can_be_pressed) find_parts(*each, test, found);
    }
}

// Whether an underlined letter in the control's text presses the control or leads to the next one.
bool has_letter_in_text(const FN_CTLDATA& control) {
    using namespace system_type;
    constexpr std::uint16_t with_letters[] = {checkbox::id,       commandbutton::id, groupbox::id,
                                              picturebutton::id,  radiobutton::id,   statictext::id,
                                              statichyperlink::id};
    return std::ranges::count(with_letters, control.class_id()) || page_holder_of(control).shows_one();
}

// Returns the control that gets the focus for a label's letter: the next one in the holder, or the selected
// radio button of a group box.
HWND led_to(const FN_CTLDATA& label) {
    if (label.class_id() == system_type::groupbox::id)
        if (const HWND button = controls::radio_button_in(label)) return button;
    const std::vector<FN_CTLDATA*>& all = label.holder->parts;
    for (auto each = std::ranges::find(all, &label) + 1; each < all.end(); ++each)
        if (can_press(**each) && visible_fields(**each).number(attribute::taborder) &&
            (*each)->family.is_tab_stop(**each))
            return (*each)->window;
    return nullptr;
}

bool leads_on(const FN_CTLDATA& control) {
    const bool is_text = control.class_id() == system_type::statictext::id;
    return control.class_id() == system_type::groupbox::id ||
           (is_text && control.events->slot_of(ovm_bnclicked) == no_event);
}

HWND focus_of(const FN_CTLDATA& marked) { return leads_on(marked) ? led_to(marked) : marked.window; }

// Returns the control after the one that has the focus; the first one if that is the last, or if none has it.
FN_CTLDATA* next_of(const std::vector<FN_CTLDATA*>& found) {
    const HWND focus = GetFocus();
    const auto current = std::ranges::find_if(found, [focus](const FN_CTLDATA* each) {
        const HWND its_focus = focus_of(*each);
        return its_focus && (its_focus == focus || IsChild(its_focus, focus));
    });
    return current == found.end() || current + 1 == found.end() ? found.front() : *(current + 1);
}

void press(HWND button) {
    SendMessageW(button, WM_KEYDOWN, VK_SPACE, 0);
    if (IsWindow(button)) PostMessageW(button, WM_KEYUP, VK_SPACE, 0);
}

}  // namespace

bool press_window_button(FN_CTLDATA& window, WPARAM key) {
    if (!window.as_window || (key != VK_RETURN && key != VK_ESCAPE) || GetKeyState(VK_CONTROL) < 0)
        return false;
    const HWND button = key == VK_RETURN ? window.as_window->enter_button : window.as_window->cancel_button;
    if (!pages::can_press(button)) return false;
    press(button);
    return true;
}

bool press_letter_in(FN_CTLDATA& window, char16_t letter) {
    letter = shr::folded_letter(letter);
    const auto has_accelerator = [letter](const FN_CTLDATA& each) {
        const visible_fields fields(each);
        return fields.has(attribute::accelerator) &&
               shr::folded_letter(static_cast<char16_t>(fields.number(attribute::accelerator))) == letter;
    };
    const auto has_letter = [letter](const FN_CTLDATA& each) {
        return has_letter_in_text(each) &&
               gui::marked_letter(visible_fields(each).text(attribute::text)) == letter;
    };
    std::vector<FN_CTLDATA*> all;
    find_parts(window, has_accelerator, all);
    const bool is_accelerator = !all.empty();
    if (!is_accelerator) find_parts(window, has_letter, all);
    if (all.empty()) return false;
    // When several controls share a letter, it only moves the focus, from one to the next.
    const kept_control found(next_of(all));
    const bool is_only_one = all.size() == 1;
    if (!IsWindowVisible(found->holder->window)) return true;
    if (is_accelerator) {
        controls::focus_by_key(found->window);
        return true;
    }
    if (const page_holder& holder = page_holder_of(*found); holder.shows_one()) {
        holder.go_to(*found);
        return true;
    }
    if (leads_on(*found)) {
        const HWND next = focus_of(*found);
        controls::focus_by_key(next);
        return next;
    }
    const HWND chosen = found->window;
    const bool is_pressed = is_only_one && (found->class_id() != system_type::radiobutton::id ||
                                            visible_fields(*found).is_true(attribute::automatic));
    if (gui::lead_press(chosen) && is_pressed && IsWindow(chosen)) press(chosen);
    return true;
}

bool press_letter(FN_CTLDATA& control, char16_t letter) {
    FN_CTLDATA* const around = control.window_around();
    if (!around || letter <= u' ') return false;
    if (press_letter_in(*around, letter)) return true;
    // Letters typed in a frame's own controls, such as a ribbon bar, also serve its active sheet.
    const bool has_sheets = around->as_window->is_frame() && GetKeyState(VK_MENU) < 0;
    FN_CTLDATA* const sheet = has_sheets ? windows::active_sheet(*around) : nullptr;
    return sheet && press_letter_in(*sheet, letter);
}

}  // namespace app
