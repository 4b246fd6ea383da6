// Picture controls and picture hyperlinks.
#include "gui/controls/button/button.h"
#include "hyperlinks.h"
#include "shownpicture.h"
#include "sysfunc/arguments.h"
#include "systemtypes/controls.h"
#include "windows/resources/resources.h"
#include "windows/windows.h"

namespace {

using namespace system_type;

struct given_picture {
    std::shared_ptr<const draw::picture> picture;
};

bool is_hyperlink(const FN_CTLDATA& control) { return control.class_id() == picturehyperlink::id; }

void show_picture(FN_CTLDATA& control) {
    const visible_fields fields(control);
    gui::button::image how;
    how.picture = shown_picture(control, attribute::picturename);
    how.original_size = fields.is_true(attribute::originalsize);
    how.inverted = fields.is_true(attribute::invert);
    how.greyed = fields.is_true(attribute::greyed);
    how.focus_frame = fields.is_true(attribute::focusrectangle);
    gui::button::draw_as(control.window, how);
}

const struct : control_family {
    void made(FN_CTLDATA& control) const override {
        if (is_hyperlink(control) && visible_fields(control).text(attribute::pointer).empty())
            gui::set_pointer(control.window, IDC_HAND);
        show_picture(control);
        fit_to_picture(control);
    }

    void assigned(FN_CTLDATA& control, attribute changed) const override {
        picture_assigned(control, changed);
        show_picture(control);
        if (changed == attribute::picturename || changed == attribute::originalsize) fit_to_picture(control);
    }

    std::optional<LRESULT> take(FN_CTLDATA& control, std::uint32_t message, WPARAM wparam,
                                LPARAM) const override {
        if (is_hyperlink(control)) tell_address(control, message, wparam);
        return {};
    }

    void has_told(FN_CTLDATA& control, std::int32_t code, std::uint16_t, LPARAM,
                  event_result& result) const override {
        if (!is_hyperlink(control) || code != BN_CLICKED) return;
        open_address(control);
        result.answer = 0;
    }
} family;

}  // namespace

const control_family& pictures() { return family; }

std::shared_ptr<const draw::picture> shown_picture(FN_CTLDATA& control, attribute name) {
    if (const auto* given = control.attached.find<given_picture>(); given && given->picture)
        return name == attribute::picturename ? given->picture : nullptr;
    return windows::find_picture(control.session, visible_fields(control).text(name));
}

void picture_assigned(FN_CTLDATA& control, attribute changed) {
    if (changed == attribute::picturename || changed == attribute::disabledpicturename)
        control.attached.get<given_picture>().picture = nullptr;
}

void fit_to_picture(FN_CTLDATA& control) {
    if (!visible_fields(control).is_true(attribute::originalsize)) return;
    const draw::size wanted = gui::button::natural_size(control.window);
    if (wanted.empty()) return;
    SetWindowPos(control.window, nullptr, 0, 0, wanted.width, wanted.height,
                 SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

OV_EXPORT std::uint32_t fnSetPicture(COB_THIS* session, std::uint32_t count) {
    FN_CTLDATA* const control = app::record_of(session, session->current_object);
    sysfunc::arguments given(session, count);
    const std::span<const std::byte> bytes = given.blob();
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    const std::shared_ptr<const draw::picture> picture = draw::read_picture(bytes);
    if (!picture || !control || !control->window) return sysfunc::give_success(session, false);
    control->attached.get<given_picture>().picture = picture;
    // Shows the picture. A change of `picturename` would make the control forget it.
    control->family.assigned(*control, attribute::originalsize);
    return sysfunc::give_success(session, true);
}
