// Work on objects inside of windows (embed/inplace.h). The object's menus stand in the bar, its tools at the
// border, and the toolbars of the window are hidden. A window has one such object at a time. Each sheet of a
// frame may have its own, and the frame shows what belongs to the active one.
#pragma once

#include <memory>
#include <optional>

#include "app/records/controldata.h"
#include "draw/geometry.h"
#include "ole/control.h"
#include "win/message.h"

namespace windows {

// Null when another object in the window refuses to end.
std::shared_ptr<ole::work_window> open_work(HWND control, ole::control& its);

// The user has gone to this place by a click or with the focus. Work on an object elsewhere in the same
// window ends soon: its control gets the message `work_is_left` and calls leave_work_now(). The object may
// refuse.
void leave_work(HWND place);
void leave_work_now(HWND control);
// Before the window closes. False when an object in it or in its sheets refuses; once that agrees, the window
// closes.
bool end_work(HWND closing);

// For a frame or a main window: whether the command is one of the object's that it shows, which then has run.
bool run_work_command(FN_CTLDATA& window, std::uint16_t command);
void activate_work(FN_CTLDATA& window, bool is_active);  // the object that it shows is told
bool take_work_key(const MSG& key);                      // a shortcut of the object's menus

// The frame shows another window, or a main window itself.
void show_work(FN_CTLDATA& frame, FN_CTLDATA& shown);
// What the object's tools leave of a frame, when there are any.
std::optional<draw::rectangle> place_frame_tools(FN_CTLDATA& frame, const draw::rectangle& inside);
// After a window has changed its size.
void place_work_tools(FN_CTLDATA& window);

// People may have worked on documents in programs of the desktop. Their events come now, before what happens
// to the window, and not when the watch of the file notices.
void tell_saved_documents(const FN_CTLDATA& window);

}  // namespace windows
