// What the procedures of windows and of controls (app/app.h) share.
#pragma once

#include "app/records/events.h"

namespace app {

// Stores in the object's field whether the control is visible now.
void store_visible(FN_CTLDATA& record, bool visible);

// Runs the event of a message that nothing else has handled, or else the object's event `other`. If the
// script doesn't handle the message, `behind` does: the control's own procedure.
LRESULT finish(const kept_control& record, WNDPROC behind, HWND window, std::uint32_t message, WPARAM wparam,
               LPARAM lparam);

// Presses the button that Enter or Escape stands for in the window: keyboard.cpp.
bool press_window_button(FN_CTLDATA& window, WPARAM key);
// Gives the focus to the control whose accelerator or underlined letter this is. Also presses a button whose
// underlined letter no other control has.
bool press_letter(FN_CTLDATA& control, char16_t letter);
bool press_letter_in(FN_CTLDATA& window, char16_t letter);  // looks only among the window's parts

// These five are in closing.cpp.
LRESULT close_window(const kept_control& window);                      // handles WM_CLOSE
LRESULT may_close(const kept_control& window, WPARAM, LPARAM lparam);  // handles WM_QUERYENDSESSION
void end_of_session(const kept_control& window);                       // handles WM_ENDSESSION
void window_has_gone(const kept_control& window);                      // called after WM_NCDESTROY
// Called when a dialog opens: brings the sheet whose event "closequery" asks to the front.
void show_asking_sheet(const FN_CTLDATA& frame);

}  // namespace app
