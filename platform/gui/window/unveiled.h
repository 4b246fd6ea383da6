// What shows of a child while an animation shows or hides it. A property of the window points to this.
#pragma once

#include "draw/geometry.h"
#include "win/desk.h"

namespace gui {

struct unveiled {
    draw::rectangle area;  // counted from the outer corner
    draw::point by;        // how far the window's content is moved
};

// Returns null when no animation runs for the window. Call it with `win::the_desk().lock` held.
const unveiled* unveiled_part(const win::window& record);

}  // namespace gui
