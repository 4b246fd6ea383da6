#pragma once

#include "app/records/controldata.h"

namespace draw {
class painter;
}  // namespace draw

namespace controls {
// Paint the drawing objects of a window or user object, and have one repainted after a change.
void paint_shapes(FN_CTLDATA& holder, draw::painter& on);
void invalidate_shape(FN_CTLDATA& shape);
}  // namespace controls
