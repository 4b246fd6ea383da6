// The procedures of windows and controls, and what they share.
#pragma once

#include "app/records/events.h"

namespace app {

// What the user or the layer has changed goes into the object's field.
void store_visible(FN_CTLDATA& record, bool visible);

// The event of a message that was not taken, else `other`; then the procedure behind ours.
LRESULT finish(const kept_control& record, WNDPROC behind, HWND window, std::uint32_t message, WPARAM wparam,
               LPARAM lparam);

// WM_GETOBJECT.
void describe(const FN_CTLDATA& record, WPARAM wparam, LPARAM part);

// keyboard.cpp.
bool press_window_button(FN_CTLDATA& window, WPARAM key);
// The control whose accelerator or underlined letter it is gets the focus, and is pressed.
bool press_letter(FN_CTLDATA& control, char16_t letter);
bool press_letter_in(FN_CTLDATA& window, char16_t letter);  // among what lies in there

// closing.cpp
LRESULT close_window(const kept_control& window);                      // WM_CLOSE
LRESULT may_close(const kept_control& window, WPARAM, LPARAM lparam);  // WM_QUERYENDSESSION
void end_of_session(const kept_control& window);                       // WM_ENDSESSION
void window_has_gone(const kept_control& window);                      // after WM_NCDESTROY

}  // namespace app
