// The buttons of a window that the Enter and the Escape key press. For Enter it is that whose attribute
// `default` is set, or whichever has the focus, and it looks so.
//
// All controls with these attributes take part: command and picture buttons, and those that others have
// written.
#pragma once

#include "controls/controls.h"

namespace window_buttons {

// The control's window has been made.
void made(FN_CTLDATA& button);
void assigned(FN_CTLDATA& button, attribute changed);
// Messages to a control that is a button.
void take(FN_CTLDATA& button, std::uint32_t message, WPARAM wparam);
// Its window goes.
void forget(FN_CTLDATA& button);

}  // namespace window_buttons
