// Converts metafiles, which hold drawing commands, and bitmaps without a file header to files that decoders
// read. Office programs store both beside embedded documents, and put them on the clipboard.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <vector>

#include "draw/geometry.h"

namespace draw {

struct picture_file {
    std::vector<std::byte> bytes;
    const char* format;  // the decoder's name for it
};

// Whether the first bytes are those of a WMF or EMF file.
bool is_metafile(std::span<const std::byte>);
// Converts a metafile; returns nothing when it is damaged or no metafile.
std::optional<picture_file> readable_metafile(std::span<const std::byte>);

// Puts the header of a WMF file before plain commands: their box, the units in an inch, and a checksum.
std::vector<std::byte> metafile_file(std::span<const std::byte> plain, const rectangle& box,
                                     int units_an_inch);

// Puts the header of a BMP file before a bitmap that begins with its own header. Empty when it is damaged.
std::vector<std::byte> bitmap_file(std::span<const std::byte> bitmap);

}  // namespace draw
