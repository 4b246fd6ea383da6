// Paints ink with 96 units to the inch. For another place or size, move or scale the painter.
#pragma once

#include <span>

#include "draw/painter.h"
#include "ink/stroke.h"

namespace ink {

void paint(draw::painter&, const stroke&);
// Paints the strokes that lie in the painter's clip.
void paint(draw::painter&, std::span<const stroke>);

// Returns the painter's units that an area of a sheet touches.
draw::rectangle to_units(const draw::rectangle&);

}  // namespace ink
