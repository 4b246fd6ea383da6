// Pictures of pages as small bitmaps: with a palette and run lengths, as most pages have few colours.
#pragma once

#include <string>

#include "draw/picture.h"

namespace embed {

// Makes a bitmap with its header, on white paper. Empty when 256 colours would visibly change the picture.
std::string compact_bitmap_of(const draw::picture& from);
// Null for other bitmaps, and for damaged ones.
std::shared_ptr<draw::picture> read_compact_bitmap(std::string_view bitmap);

}  // namespace embed
