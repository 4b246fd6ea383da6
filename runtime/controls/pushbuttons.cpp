// Command and picture buttons. One of a window is pressed by the Enter key and looks so: that whose attribute
// `default` is set, or whichever has the focus.
#include "controls/controls.h"
#include "gui/controls/button/button.h"
#include "shownpicture.h"
#include "systemtypes.h"

namespace {

constexpr std::uint32_t kind_of_button = 0x0F;

window_state* state_around(FN_CTLDATA& button) {
    FN_CTLDATA* window = button.window_around();
    return window ? window->as_window.get() : nullptr;
}

// Its look alone.
void show_as_default(HWND button, bool is_default) {
    if (!IsWindow(button)) return;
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

bool is_push_button(HWND window) {
    const FN_CTLDATA* record = FN_CtlDataFromHwnd(window);
    return record && (record->class_id() == system_type::commandbutton::id ||
                      record->class_id() == system_type::picturebutton::id);
}

void forget(window_state& window, HWND button) {
    for (HWND* each : {&window.cancel_button, &window.default_button})
        if (*each == button) *each = nullptr;
    if (window.enter_button == button) let_enter_press(window, window.default_button);
}

// Only one button of a window has the attribute: another one loses it.
void choose_one(FN_CTLDATA& button, attribute name, HWND& chosen) {
    const bool is_set = visible_fields(button).is_true(name);
    if (is_set == (chosen == button.window)) return;
    if (FN_CTLDATA* other = is_set ? FN_CtlDataFromHwnd(chosen) : nullptr)
        visible_fields(*other).set(name, 0);
    chosen = is_set ? button.window : nullptr;
}

bool is_picture_button(const FN_CTLDATA& button) {
    return button.class_id() == system_type::picturebutton::id;
}

void show_face(FN_CTLDATA& button) {
    if (is_picture_button(button))
        show_picture_button(button);
    else if (visible_fields(button).is_true(attribute::flat))
        gui::button::draw_flat(button.window);
}

const struct : control_family {
    void choose_styles(const visible_fields& fields, control_styles& styles) const override {
        if (fields.is_true(attribute::flat)) styles.style |= BS_OWNERDRAW;
    }

    void made(FN_CTLDATA& button) const override {
        const kept_control kept(&button);
        show_face(button);
        if (!kept) return;
        window_state* window = state_around(button);
        if (!window) return;
        // The first one that is made keeps it.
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

    void assigned(FN_CTLDATA& button, attribute changed) const override {
        window_state* window = state_around(button);
        if (!window || !button.window) return;
        if (changed == attribute::cancel) choose_one(button, changed, window->cancel_button);
        if (changed == attribute::default_) {
            choose_one(button, changed, window->default_button);
            let_enter_press(*window, window->default_button);
        }
        picture_assigned(button, changed);
        show_face(button);
    }

    std::optional<LRESULT> take(FN_CTLDATA& button, std::uint32_t message, WPARAM wparam,
                                LPARAM) const override {
        window_state* window = state_around(button);
        if (!window) return {};
        if (message == WM_SETFOCUS) let_enter_press(*window, button.window);
        if (message == WM_KILLFOCUS && !is_push_button(reinterpret_cast<HWND>(wparam)))
            let_enter_press(*window, window->default_button);
        if (message == WM_DESTROY) forget(*window, button.window);
        return {};
    }
} family;

}  // namespace

const control_family& push_buttons() { return family; }
