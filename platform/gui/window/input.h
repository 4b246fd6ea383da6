// Input from the screen to the messages of a thread, and keys to characters.
#pragma once

#include "gui/screen.h"
#include "win/layer.h"
#include "win/queue.h"

namespace gui {

// From the screen's thread.
void add_input(input&& what);

win::window_layer::input_result next_input(const win::message_filter& filter, bool remove, MSG& message);
bool translate(const MSG& message);

// While something of a frame is dragged, it takes the pointer. False when nothing is.
bool drag_frame(const input& what);

}  // namespace gui
