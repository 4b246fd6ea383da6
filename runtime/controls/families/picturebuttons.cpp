#include "gui/controls/button/button.h"
#include "shownpicture.h"
#include "systemtypes/enumerations.h"
#include "windows/resources/resources.h"
#include "windows/windows.h"

namespace {

using namespace system_type;

draw::align side_of(const visible_fields& fields) {
    switch (fields.number(attribute::alignment)) {
        case alignment::item::left: return draw::align::left;
        case alignment::item::center: return draw::align::centre;
        case alignment::item::right: return draw::align::right;
        default: fields.set(attribute::alignment, alignment::item::left); return draw::align::left;
    }
}

// Returns nothing for the usual colours of buttons.
std::optional<draw::colour> own_colour(std::int32_t colour, std::uint32_t usual) {
    const auto number = static_cast<std::uint32_t>(colour);
    if (!number || number & (usual | transparent_colour)) return std::nullopt;
    return colour_of_script(colour);
}

}  // namespace

void show_picture_button(FN_CTLDATA& button) {
    const visible_fields fields(button);
    gui::button::picture_button how;
    how.picture = shown_picture(button, attribute::picturename);
    how.disabled_picture = shown_picture(button, attribute::disabledpicturename);
    how.original_size = fields.is_true(attribute::originalsize);
    how.greyed = fields.is_true(attribute::greyed);
    how.flat = fields.is_true(attribute::flat);
    how.standard = fields.is_true(attribute::default_);
    how.across = side_of(fields);
    using lines = gui::button::picture_button::lines;
    switch (fields.number(attribute::verticalalignment)) {
        case verticalalignment::item::verticalmultiline: how.down = lines::several; break;
        case verticalalignment::item::verticalcenter: how.down = lines::middle; break;
        case verticalalignment::item::verticalbottom: how.down = lines::bottom; break;
        default: how.down = lines::top;
    }
    how.text = own_colour(fields.number(attribute::textcolor), window_text_colour);
    how.ground = own_colour(fields.number(attribute::backcolor), button_face_colour);
    // The text colour of the look is readable on the button's background.
    if (how.text || how.ground) how.text = gui::look_of(button.window).text;
    gui::button::draw_as(button.window, how);
    fit_to_picture(button);
}
