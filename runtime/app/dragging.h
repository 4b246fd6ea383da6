// Dragging controls over others: dragging.cpp. A session drags one at a time.
#pragma once

#include <optional>

#include "app/records/controldata.h"

namespace app {

bool is_dragging(const FN_CTLDATA& control);  // this control or another one of its session
// Whether pressing the button on the control begins a drag, as its attribute `dragauto` says.
bool begins_by_press(const FN_CTLDATA& control);
// Whether a drag begins only when the pointer moves: in a list box the press selects an item first. A list
// that drops down does so when the button is released, or it would cover what lies below.
bool begins_by_move(const FN_CTLDATA& control);
bool press_to_move(const kept_control& control);  // true when the press is held back
bool release_press(const FN_CTLDATA& control);    // true when the press held back must be passed on now
bool move_pressed(const kept_control& control, bool is_held);  // false when the list must handle the move
// Handles WM_NOTIFY of a list or tree.
void begin_told_drag(const kept_control& control, std::int32_t code, LPARAM told);
// Makes the row that the user presses in a Gridlet current. Returns false when the Gridlet refuses.
bool chooses_dragged(const kept_control& control);
// Begins to drag a control; returns false while another one is dragged. `pressed` is where the button was
// pressed, on the screen; the pointer may have moved since.
bool begin_drag(const kept_control& control, std::optional<POINT> pressed = {});
// Follows the pointer. Returns false in the same cases as drop_dragged().
bool move_drag(const kept_control& control);
// End the drag. Return false when nothing is dragged, or while the event of a drop runs.
bool drop_dragged(const FN_CTLDATA& control);
bool cancel_drag(const FN_CTLDATA& control);

}  // namespace app
