// What a pen tells beyond the messages of the pointer: pressure, its eraser end, places between pixels.
//
// A busy thread gets several moves as one message. All points are kept, or quick curves would have corners.
#pragma once

#include <vector>

#include "gui/screen.h"

namespace gui {

struct pen_moves {
    std::vector<pen_point> points;  // since the previous message; the last one is the pointer's place
    pointing device = pointing::mouse;
};
// Returns the moves behind the latest pointer message that this thread has taken.
const pen_moves& latest_pen_moves();

}  // namespace gui
