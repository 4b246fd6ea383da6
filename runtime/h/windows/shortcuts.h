#pragma once

#include "win/message.h"

namespace app {

// Asked before a message is dispatched. True when it was a shortcut of a window around the focus, of its
// menu, or of anything in it (control_family::takes_shortcut).
bool take_shortcut(const MSG& message);

}  // namespace app
