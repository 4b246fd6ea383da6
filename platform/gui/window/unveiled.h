// What shows of a child that comes or goes in steps. It hangs on the window for that time alone.
#pragma once

#include "draw/geometry.h"
#include "win/desk.h"

namespace gui {

struct unveiled {
    draw::rectangle area;  // from the outer corner
    draw::point by;        // how far all of it is moved
};

// Null for all others. With the lock held.
const unveiled* unveiled_part(const win::window& record);

}  // namespace gui
