// The pointer over all windows of this thread at once, also while the thread is busy, until it handles the
// pointer's next move. What windows show otherwise is `set_pointer` of window.h.
#pragma once

#include <memory>

#include "gui/window.h"

namespace gui {

void show_pointer_now(int stock);
void show_pointer_now(std::shared_ptr<const draw::picture> picture, draw::point hot_spot);

}  // namespace gui
