// Colours, fonts, text, painting, pictures and print jobs. Nothing here knows a window. The libraries behind
// it are loaded at the first use.
#pragma once

#include "draw/colour.h"
#include "draw/font.h"
#include "draw/geometry.h"
#include "draw/painter.h"
#include "draw/picture.h"
#include "draw/picturelist.h"
#include "draw/printjob.h"
#include "draw/text.h"

namespace draw {

// The name of a library that must be installed before anything can be drawn; null when all are there.
const char* missing_library();

}  // namespace draw
