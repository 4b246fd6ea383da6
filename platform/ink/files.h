// Ink as InkML of the W3C, alone or within a picture that shows it, and pictures of sheets.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "draw/picture.h"
#include "ink/stroke.h"

namespace ink {

// The numbers of all three are those of programs.
enum class format : std::uint8_t { xml, xml_base64, png, png_base64 };
enum class compression : std::uint8_t { plain, small, none };
enum class picture_format : std::uint8_t { bmp, png, jpeg, tiff, pdf };

// No strokes are no bytes, but for pictures. Those are empty when they can't be made.
std::string save(std::span<const stroke>, format = format::xml, compression = compression::plain);
// In any of the formats. Nothing for what is damaged or no ink.
std::optional<std::vector<stroke>> load(std::string_view bytes);

// What people see of a sheet: ink over a picture.
struct view {
    draw::size area;                    // in units of 96 to the inch
    draw::size pixels;                  // of the file; {}: one for each unit
    draw::colour ground = draw::white;  // only PNG keeps a transparent one
    const draw::picture* picture = nullptr;
    draw::rectangle place;  // of the picture, in units
    std::span<const stroke> strokes;
};
// Empty when it can't be made.
std::string save_picture(const view&, picture_format);

}  // namespace ink
