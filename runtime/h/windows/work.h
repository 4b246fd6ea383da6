// The user's work on embedded documents inside windows (embed/inplace.h). Meanwhile the window shows the
// document's menus and tools, and hides its own toolbars. A window has one such document at a time. Each
// sheet of a frame may have its own; the frame shows menus and tools of the active sheet's document.
#pragma once

#include <memory>
#include <optional>

#include "app/records/controldata.h"
#include "draw/geometry.h"
#include "ole/control.h"
#include "win/message.h"

namespace windows {

// Begins the work. Returns null when another document in the window refuses to end its own.
std::shared_ptr<ole::work_window> open_work(HWND control, ole::control& its);

// Called when the user clicks or focuses this place. If the window's document is elsewhere, the work on it
// ends soon: its control gets the message `work_is_left` and calls leave_work_now(). The document may refuse.
void leave_work(HWND place);
void leave_work_now(HWND control);
// Called before a window closes. Returns false when a document in it or its sheets refuses to end its work;
// when that agrees later, the window closes.
bool end_work(HWND closing);

// Runs a command of the document that a frame or main window shows. Returns false without a document.
bool run_work_command(FN_CTLDATA& window, std::uint16_t command);
void activate_work(FN_CTLDATA& window, bool is_active);  // tells the document whether its window is active
bool take_work_key(const MSG& key);                      // handles a shortcut of the document's menus

// Called when a frame shows another sheet, or a main window itself.
void show_work(FN_CTLDATA& frame, FN_CTLDATA& shown);
// Places the document's tools at the frame's border. Returns the area that is left; nothing without tools.
std::optional<draw::rectangle> place_frame_tools(FN_CTLDATA& frame, const draw::rectangle& inside);
// Places the document's tools again after the window's size has changed.
void place_work_tools(FN_CTLDATA& window);

// Fires the events of documents that the user has saved in another program. They must come before the window
// closes or becomes active, not only when the file watch notices the change.
void tell_saved_documents(const FN_CTLDATA& window);

}  // namespace windows
