// Converts scripts' colours, and finds fonts.
#include <algorithm>

#include "gui/theme/theme.h"
#include "windows/resources/resources.h"

std::uint32_t FN_ResGetColor(std::uint32_t colour) { return gui::theme::colour_of_program(colour).number(); }

std::shared_ptr<const draw::font> windows::find_font(draw::font_request request, std::int32_t size) {
    constexpr std::int32_t pixels_to_the_inch = 96, points_to_the_inch = 72;
    // Each letter is cached as a picture, which at 30,000 pixels would take hundreds of megabytes.
    constexpr std::int32_t largest = 1000;
    size = std::clamp(size, -largest, largest);
    // A size below 0 is in points. One above 0 is the height of a line in pixels, which font_request has
    // below 0.
    request.pixels =
        size < 0 ? (-size * pixels_to_the_inch + points_to_the_inch / 2) / points_to_the_inch : -size;
    return draw::find_font(request);
}
