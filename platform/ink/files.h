// Writes and reads ink as the W3C's InkML, alone or within a PNG that shows it. Writes pictures of sheets.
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

// Scripts use the same numbers for these three enumerations.
enum class format : std::uint8_t { xml, xml_base64, png, png_base64 };
enum class compression : std::uint8_t { plain, small, none };
enum class picture_format : std::uint8_t { bmp, png, jpeg, tiff, pdf };

// Without strokes the result is empty, except for pictures. It is empty, too, when a picture can't be made.
std::string save(std::span<const stroke>, format = format::xml, compression = compression::plain);
// Reads any of the formats; no bytes are ink without strokes. Returns nothing when the bytes are damaged or
// no ink.
std::optional<std::vector<stroke>> load(std::string_view bytes);

// A sheet as the user sees it: ink over a picture.
struct view {
    draw::size area;                    // in units of 1/96 inch
    draw::size pixels;                  // of the file; {}: the same as `area`
    draw::colour ground = draw::white;  // only a PNG can have a transparent one
    const draw::picture* picture = nullptr;
    draw::rectangle place;  // of the picture, in units
    std::span<const stroke> strokes;
};
// Returns an empty text when the picture can't be made.
std::string save_picture(const view&, picture_format);

}  // namespace ink
