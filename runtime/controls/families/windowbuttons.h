// The buttons that the Enter and Escape keys press. Enter presses the button with the focus, or else the one
// whose attribute `default` is set. Component controls can be such buttons, too.
#pragma once

#include "controls/controls.h"

namespace window_buttons {

// Called when the control's window has been made.
void made(FN_CTLDATA& button);
void assigned(FN_CTLDATA& button, attribute changed);
// Gets the messages to a button.
void take(FN_CTLDATA& button, std::uint32_t message, WPARAM wparam);
// Called when the button's window is destroyed.
void forget(FN_CTLDATA& button);

}  // namespace window_buttons
