#include "pictures.h"

#include <algorithm>

#include "method.h"
#include "sysfunc/units.h"
#include "windows/resources/resources.h"
#include "windows/windows.h"

namespace ctlmethods {

namespace {

// Returns the colour that becomes transparent; nothing when `mask` names none, or when the picture has
// transparent pixels itself.
std::optional<draw::colour> key_of(const draw::picture& picture, std::int32_t mask) {
    constexpr std::uint32_t opaque = 0xFF000000;
    const bool tells =
        std::ranges::any_of(picture.pixels(), [](std::uint32_t pixel) { return pixel < opaque; });
    if (tells || static_cast<std::uint32_t>(mask) & transparent_colour) return std::nullopt;
    return colour_of_script(mask);
}

// Draws the control on its parent at this point, where it stays until the parent is painted again.
bool draw_control(FN_CTLDATA& control, std::int32_t x, std::int32_t y) {
    gui::paint_once(GetParent(control.window),
                    {FN_ConvertUnits(x, x_units_to_pixels), FN_ConvertUnits(y, y_units_to_pixels)},
                    control.window);
    return true;
}

}  // namespace

std::int32_t add_picture(FN_CTLDATA& control, std::shared_ptr<draw::picture_list>& list,
                         std::u16string_view name, const picture_fields& names) {
    constexpr std::int32_t largest = 1024;
    const visible_fields fields(control);
    draw::size each = list ? list->each()
                           : draw::size{std::min(fields.number(names.width), largest),
                                        std::min(fields.number(names.height), largest)};
    const std::shared_ptr<const draw::picture> picture = windows::find_picture(
        control.session, name, each.empty() ? draw::size{} : draw::picture_list::enough_for(each));
    if (!picture) return -1;
    if (!list) {
        if (each.width <= 0) each.width = std::min(picture->area().width, largest);
        if (each.height <= 0) each.height = std::min(picture->area().height, largest);
        fields.set(names.width, each.width);
        fields.set(names.height, each.height);
        list = std::make_shared<draw::picture_list>(each);
    }
    return list->add(picture, key_of(*picture, fields.number(names.mask)));
}

bool remove_picture(std::shared_ptr<draw::picture_list>& list, std::int32_t place) {
    if (!list || !list->remove(place)) return false;
    if (!list->count()) list.reset();
    return true;
}

}  // namespace ctlmethods

OV_METHOD(fnDraw, success, ctlmethods::draw_control)
