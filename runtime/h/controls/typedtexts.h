// What edits, edit masks, lists and the edits of drop-downs have in common.
#pragma once

#include "app/records/controldata.h"

// The event `modified`: once for what was typed, when the user has done with it.
void tell_typed(FN_CTLDATA& control, HWND edit, std::uint16_t event);
// The same at the loss of the focus, which may only be lent.
void tell_left(FN_CTLDATA& control, HWND edit, std::uint16_t event);
// Whether the Enter key is for a button of the window, which is there and can be pressed.
bool enter_presses_button(FN_CTLDATA& control);
// By EM_SETTABSTOPS or LB_SETTABSTOPS. The attribute counts letters; a single 0 stands for none.
void set_tab_stops(FN_CTLDATA& control, std::uint32_t message);
