// What a pen tells beyond the messages of the pointer: pressure, its other end, and places between the
// pixels.
//
// A thread that is busy gets several moves as one message. All their points are still here, or quick curves
// would have corners.
#pragma once

#include <vector>

#include "gui/screen.h"

namespace gui {

struct pen_moves {
    std::vector<pen_point> points;  // since the message before; the last one is where the pointer is
    pointing device = pointing::mouse;
};
// Of the pointer's message that this thread has taken last.
const pen_moves& moves_in_hand();

}  // namespace gui
