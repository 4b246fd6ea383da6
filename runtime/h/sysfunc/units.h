// Converts between pixels and units, in which programs measure windows. A unit is about a quarter of a pixel,
// at 96 pixels to the inch.
#pragma once

#include <cstdint>

#include "export.h"

enum unit_conversion : std::uint32_t {
    x_pixels_to_units = 1,
    y_pixels_to_units = 2,
    x_units_to_pixels = 3,
    y_units_to_pixels = 4
};

// Rounds halves away from zero. Returns 0 for an unknown kind.
OV_EXPORT std::int32_t FN_ConvertUnits(std::int32_t value, std::uint32_t kind);

// All 0 without a screen.
struct FN_SCREEN {
    std::int32_t width, height;
    std::uint32_t color_bits;
};
namespace sysfunc {
FN_SCREEN measure_screen();
}
