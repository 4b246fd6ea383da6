/*
 * Converts lengths between pixels and the units of scripts, across and down, and measures the
 * screen. Both exported conversions take the same path through convert, so the direction depends
 * on the kind that the script passes and not on the function it calls.
 */
#include "sysfunc/units.h"

#include "gui/window.h"
#include "sysfunc/arguments.h"

namespace {

// Logical pixels, on every display.
constexpr std::int64_t dots_per_inch = 96;

// Rounds to the nearest whole number, halves away from zero, for a positive divisor. Half the
// divisor is added with the sign of the number because division cuts towards zero: -6144 / 1344
// becomes -6816 / 1344, which is -5.
std::int32_t divide(std::int64_t number, std::int64_t divisor) {
    return static_cast<std::int32_t>((number + (number < 0 ? -divisor : divisor) / 2) / divisor);
}

std::uint32_t convert(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    std::int16_t value = given.int_number();
    auto kind = static_cast<std::uint16_t>(given.enumerated());
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    return sysfunc::give_int(session, static_cast<std::int16_t>(FN_ConvertUnits(value, kind)));
}

}  // namespace

// The products are made in 64 bits, so a large value can't overflow before the division. One pixel
// across is 6144 / 1344 = 4.57 and gives 5 units. An unknown kind gives 0.
std::int32_t FN_ConvertUnits(std::int32_t value, std::uint32_t kind) {
    switch (kind) {
        case x_pixels_to_units: return divide(std::int64_t{value} * 6144, dots_per_inch * 14);
        case y_pixels_to_units: return divide(std::int64_t{value} * 768, dots_per_inch * 2);
        case x_units_to_pixels: return divide(value * dots_per_inch * 7, 3072);
        case y_units_to_pixels: return divide(value * dots_per_inch, 384);
        default: return 0;
    }
}

FN_SCREEN sysfunc::measure_screen() {
    constexpr std::uint32_t colour_bits = 32;
    // Without a screen all three members are 0.
    if (!gui::has_screen()) return {};
    return {GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN), colour_bits};
}

OV_EXPORT std::uint32_t fnPixelsToUnits(COB_THIS* session, std::uint32_t count) {
    return convert(session, count);
}
OV_EXPORT std::uint32_t fnUnitsToPixels(COB_THIS* session, std::uint32_t count) {
    return convert(session, count);
}
