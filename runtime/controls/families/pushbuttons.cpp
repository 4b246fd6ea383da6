// Command buttons and picture buttons.
#include "controls/controls.h"
#include "gui/controls/button/button.h"
#include "shownpicture.h"
#include "systemtypes/controls.h"
#include "windowbuttons.h"

namespace {

bool is_picture_button(const FN_CTLDATA& button) {
    return button.class_id() == system_type::picturebutton::id;
}

void show_face(FN_CTLDATA& button) {
    if (is_picture_button(button))
        show_picture_button(button);
    else if (visible_fields(button).is_true(attribute::flat))
        gui::button::draw_as(button.window, gui::button::flat_face{});
}

const struct : control_family {
    void choose_styles(const visible_fields& fields, control_styles& styles) const override {
        if (fields.is_true(attribute::flat)) styles.style |= BS_OWNERDRAW;
    }

    void made(FN_CTLDATA& button) const override {
        const kept_control kept(&button);
        show_face(button);
        if (kept) window_buttons::made(button);
    }

    void assigned(FN_CTLDATA& button, attribute changed) const override {
        if (!button.window) return;
        window_buttons::assigned(button, changed);
        picture_assigned(button, changed);
        show_face(button);
    }

    std::optional<LRESULT> take(FN_CTLDATA& button, std::uint32_t message, WPARAM wparam,
                                LPARAM) const override {
        window_buttons::take(button, message, wparam);
        return {};
    }
} family;

}  // namespace

const control_family& push_buttons() { return family; }
