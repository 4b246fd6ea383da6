// Inks that can be read on their ground. Both functions return `ink` if it can be read; otherwise they mix it
// with `usual` until it can.
#pragma once

#include "draw/colour.h"

namespace draw {

colour readable(colour ink, colour ground, colour usual);
// For drawings and texts with colours of their own: black and grey become `usual`, others keep some hue.
colour readable_ink(colour ink, colour ground, colour usual);

}  // namespace draw
