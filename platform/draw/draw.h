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

// Loads libraries and fonts on a thread of their own, which takes as long as the rest of a first window.
// Whoever knows that there will be one calls it early; whoever draws meanwhile waits for them.
void prepare();

}  // namespace draw
