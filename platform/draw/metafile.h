// Metafiles, which hold a picture as drawing commands, and bitmaps as they stand in memory. Office programs
// put them beside what documents embed, and on the clipboard.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <vector>

#include "draw/geometry.h"

namespace draw {

struct picture_file {
    std::vector<std::byte> bytes;
    const char* format;  // the name of its decoder
};

// Whether it begins as one, WMF or EMF.
bool is_metafile(std::span<const std::byte>);
// A metafile as a file that a decoder reads. Nothing for what is none, and for damaged ones.
std::optional<picture_file> readable_metafile(std::span<const std::byte>);

// A WMF file for commands alone: in front of them stand their box, how many units an inch has, and a sum.
std::vector<std::byte> metafile_file(std::span<const std::byte> plain, const rectangle& box,
                                     int units_an_inch);

// A BMP file for a bitmap that begins with its own header. Empty for a damaged one.
std::vector<std::byte> bitmap_file(std::span<const std::byte> bitmap);

}  // namespace draw
