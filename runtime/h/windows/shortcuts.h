#pragma once

#include "win/message.h"

namespace app {

// Must be called before a message is dispatched. Returns true when it was a shortcut of a window around the
// focus, of its menu or of a control in it (control_family::takes_shortcut).
bool take_shortcut(const MSG& message);

}  // namespace app
