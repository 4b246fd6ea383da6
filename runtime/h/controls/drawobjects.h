#pragma once

#include "app/records/controldata.h"

namespace draw {
class painter;
}  // namespace draw

namespace controls {
// Drawing objects of a window or user object; who changes one calls the second.
void paint_shapes(FN_CTLDATA& holder, draw::painter& on);
void invalidate_shape(FN_CTLDATA& shape);
}  // namespace controls
