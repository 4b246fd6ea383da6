// Input from the screen to the messages of a thread, and keys to characters.
#pragma once

#include "gui/screen.h"
#include "win/layer.h"
#include "win/queue.h"

namespace gui {

// From the screen's thread.
void add_input(input&& what);
void add_input_for_all(input&& what);  // to every thread that has windows
// Where the clipboard's owner gives its data; set by whoever keeps it.
extern std::vector<std::byte> (*clipboard_source)(std::string_view kind);

win::window_layer::input_result next_input(const win::message_filter& filter, bool remove, MSG& message);
bool translate(const MSG& message);

// While something of a frame is dragged, it takes the pointer. False when nothing is.
bool drag_frame(const input& what);

}  // namespace gui
