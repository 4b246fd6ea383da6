// Paints ink with 96 units to the inch; whoever wants another place or size moves or scales the painter.
#pragma once

#include <span>

#include "draw/painter.h"
#include "ink/stroke.h"

namespace ink {

void paint(draw::painter&, const stroke&);
// Those that can be seen.
void paint(draw::painter&, std::span<const stroke>);

// The units that an area of a sheet touches.
draw::rectangle to_units(const draw::rectangle&);

}  // namespace ink
