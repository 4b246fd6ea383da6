// Colours and fonts as scripts name them.
#include "gui/window.h"
#include "windows.h"

std::uint32_t FN_ResGetColor(std::uint32_t colour) {
    constexpr std::uint32_t number = 0x00FFFFFF, by_index = 0x08000000;
    constexpr struct {
        std::uint32_t flag;
        int system_colour;
    } flags[] = {{0x40000000, 5}, {0x02000000, 8}, {0x10000000, 12}, {0x04000000, 15}};
    for (const auto& each : flags)
        if (colour & each.flag) return GetSysColor(each.system_colour);
    if (!(colour & by_index)) return colour & number;
    // Links that were visited or not, and what else has a colour by convention.
    constexpr std::uint32_t first_other = 128, others[] = {0xFF0000, 0x0000FF, 0x800080, 0x800080};
    const std::uint32_t index = colour & number;
    if (index < first_other) return GetSysColor(static_cast<int>(index));
    return index - first_other < std::size(others) ? others[index - first_other] : number;
}

std::shared_ptr<const draw::font> FN_ResFont(draw::font_request request, std::int32_t size) {
    constexpr std::int32_t pixels_to_the_inch = 96, points_to_the_inch = 72;
    // A size above 0 is the height of a line in pixels.
    request.pixels =
        size < 0 ? (-size * pixels_to_the_inch + points_to_the_inch / 2) / points_to_the_inch : -size;
    return draw::find_font(request);
}
