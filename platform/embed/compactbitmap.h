// Pictures of pages as small bitmaps: with a palette and run lengths, as most pages have few colours.
#pragma once

#include <string>

#include "draw/picture.h"

namespace embed {

// Behind its header, on white paper. Empty for a picture with so many colours that people would see the
// difference.
std::string compact_bitmap_of(const draw::picture& from);

}  // namespace embed
