// Colours in which text can be read on a ground: the one given, or on its way to the usual one there.
#pragma once

#include "draw/colour.h"

namespace draw {

colour readable(colour ink, colour ground, colour usual);
// For what somebody has drawn or written in colours of his own: black and grey become the usual one, others
// keep some of what they are.
colour readable_ink(colour ink, colour ground, colour usual);

}  // namespace draw
