#include "windowbuttons.h"

#include "gui/controls/button/button.h"
#include "heldobjects.h"
#include "systemtypes/controls.h"

namespace {

constexpr std::uint32_t kind_of_button = 0x0F;

window_state* state_around(FN_CTLDATA& button) {
    FN_CTLDATA* window = button.window_around();
    return window ? window->as_window.get() : nullptr;
}

// Changes only how the button looks.
void show_as_default(HWND button, bool is_default) {
    if (!IsWindow(button)) return;
    const FN_CTLDATA* const record = app::record_of(button);
    if (const auto held = record ? controls::held_by(*record) : nullptr)
        return held->show_as_default(is_default);
    const std::uint32_t style = gui::style_of(button).style;
    if ((style & kind_of_button) > BS_DEFPUSHBUTTON) return;
    SendMessageW(button, BM_SETSTYLE,
                 (style & 0xFFFF & ~kind_of_button) | (is_default ? BS_DEFPUSHBUTTON : 0), 1);
}

void let_enter_press(window_state& window, HWND button) {
    const HWND before = std::exchange(window.enter_button, button);
    if (before == button) return;
    show_as_default(before, false);
    show_as_default(button, true);
}

bool is_button(HWND window) {
    const FN_CTLDATA* record = app::record_of(window);
    if (!record) return false;
    const auto held = controls::held_by(*record);
    return held ? (held->manners() & embed::like_button) != 0
                : record->class_id() == system_type::commandbutton::id ||
                      record->class_id() == system_type::picturebutton::id;
}

// Sets `chosen` to the button. Only one button of a window can have the attribute, so another one loses it.
void choose_one(FN_CTLDATA& button, attribute name, HWND& chosen) {
    const bool is_set = visible_fields(button).is_true(name);
    if (is_set == (chosen == button.window)) return;
    if (FN_CTLDATA* other = is_set ? app::record_of(chosen) : nullptr) visible_fields(*other).set(name, 0);
    chosen = is_set ? button.window : nullptr;
}

}  // namespace

void window_buttons::made(FN_CTLDATA& button) {
    window_state* const window = state_around(button);
    if (!window) return;
    // If several buttons have the attribute, the first one that is made keeps it.
    const visible_fields fields(button);
    if (fields.is_true(attribute::cancel) && window->cancel_button) fields.set(attribute::cancel, 0);
    choose_one(button, attribute::cancel, window->cancel_button);
    if (fields.is_true(attribute::default_) && window->default_button) {
        fields.set(attribute::default_, 0);
        show_as_default(button.window, false);
    }
    choose_one(button, attribute::default_, window->default_button);
    if (window->default_button == button.window) window->enter_button = button.window;
}

void window_buttons::assigned(FN_CTLDATA& button, attribute changed) {
    window_state* const window = state_around(button);
    if (!window || !button.window) return;
    if (changed == attribute::cancel) choose_one(button, changed, window->cancel_button);
    if (changed == attribute::default_) {
        choose_one(button, changed, window->default_button);
        let_enter_press(*window, window->default_button);
    }
}

void window_buttons::take(FN_CTLDATA& button, std::uint32_t message, WPARAM wparam) {
    window_state* const window = state_around(button);
    if (!window) return;
    if (message == WM_SETFOCUS) let_enter_press(*window, button.window);
    if (message == WM_KILLFOCUS && !is_button(reinterpret_cast<HWND>(wparam)))
        let_enter_press(*window, window->default_button);
    if (message == WM_DESTROY) forget(button);
}

void window_buttons::forget(FN_CTLDATA& button) {
    window_state* const window = state_around(button);
    if (!window) return;
    for (HWND* each : {&window->cancel_button, &window->default_button})
        if (*each == button.window) *each = nullptr;
    if (window->enter_button == button.window) let_enter_press(*window, window->default_button);
}
