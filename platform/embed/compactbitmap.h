// Pictures of pages as small bitmaps: with a palette and run lengths, as most pages have few colours.
#pragma once

#include <string>

#include "draw/picture.h"

namespace embed {

// Behind its header, on white paper. Empty for a picture with so many colours that people would see the
// difference.
std::string compact_bitmap_of(const draw::picture& from);
// Null for others, and for damaged ones.
std::shared_ptr<draw::picture> read_compact_bitmap(std::string_view bitmap);

}  // namespace embed
