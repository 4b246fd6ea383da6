// Dragging controls over others: dragging.cpp. A session drags one at a time.
#pragma once

#include <optional>

#include "app/records/controldata.h"

namespace app {

bool is_dragging(const FN_CTLDATA& control);      // this one or another of its session
bool begins_by_press(const FN_CTLDATA& control);  // since its object says so
// In a list box a press chooses, and only moving the pointer then begins it. A list that drops down does so
// when the button is released, or it would lie in the way.
bool begins_by_move(const FN_CTLDATA& control);
bool press_to_move(const kept_control& control);               // true when the control gets the press later
bool release_press(const FN_CTLDATA& control);                 // true when it gets it now
bool move_pressed(const kept_control& control, bool is_held);  // false when the move is the list's
void begin_told_drag(const kept_control& control, std::int32_t code, LPARAM told);  // WM_NOTIFY
// The row that the user presses in a Gridlet to drag it becomes its current one. False when the Gridlet
// refuses.
bool chooses_dragged(const kept_control& control);
// False while another one is dragged. The pointer may have moved since it pressed there, on the screen.
bool begin_drag(const kept_control& control, std::optional<POINT> pressed = {});
bool move_drag(const kept_control& control);  // with the pointer; false when nothing is dragged
// `drop_dragged` and `cancel_drag` end the drag; false when nothing is dragged, or while a drop is told.
bool drop_dragged(const FN_CTLDATA& control);
bool cancel_drag(const FN_CTLDATA& control);

}  // namespace app
