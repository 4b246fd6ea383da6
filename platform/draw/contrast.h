// Colours in which text can be read on a ground: the one given, or on its way to the usual one there.
#pragma once

#include "draw/colour.h"

namespace draw {

colour readable(colour ink, colour ground, colour usual);
// For drawings and texts that have their own colours: black and grey become the usual colour, others keep
// some of their hue.
colour readable_ink(colour ink, colour ground, colour usual);

}  // namespace draw
