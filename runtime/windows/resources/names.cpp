// Colours and fonts as scripts name them.
#include "gui/window.h"
#include "windows/windows.h"

std::uint32_t FN_ResGetColor(std::uint32_t colour) {
    constexpr struct {
        std::uint32_t flag;
        int system_colour;
    } flags[] = {
        {window_colour, 5}, {window_text_colour, 8}, {workspace_colour, 12}, {button_face_colour, 15}};
    for (const auto& each : flags)
        if (colour & each.flag) return GetSysColor(each.system_colour);
    if (!(colour & numbered_colour)) return colour & colour_below_flags;
    // Links that were visited or not, and what else has a colour by convention.
    constexpr std::uint32_t first_other = 128, others[] = {0xFF0000, 0x0000FF, 0x800080, 0x800080};
    const std::uint32_t index = colour & colour_below_flags;
    if (index < first_other) return GetSysColor(static_cast<int>(index));
    return index - first_other < std::size(others) ? others[index - first_other] : colour_below_flags;
}

std::shared_ptr<const draw::font> FN_ResFont(draw::font_request request, std::int32_t size) {
    constexpr std::int32_t pixels_to_the_inch = 96, points_to_the_inch = 72;
    // A size above 0 is the height of a line in pixels.
    request.pixels =
        size < 0 ? (-size * pixels_to_the_inch + points_to_the_inch / 2) / points_to_the_inch : -size;
    return draw::find_font(request);
}
