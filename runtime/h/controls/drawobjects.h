#pragma once

#include "app/records/controldata.h"

namespace draw {
class painter;
}

// Drawing objects of a window or user object; who changes one calls the second.
void FN_DrawObjectsPaint(FN_CTLDATA& holder, draw::painter& on);
void FN_DrawObjectInvalidate(FN_CTLDATA& shape);
