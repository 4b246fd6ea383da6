// Texts that the user types, in edits, edit masks, lists and drop-downs.
#pragma once

#include "app/records/controldata.h"

// For control_family::tell_typed: fires the event, if the user has changed the text in the edit.
void tell_typed(FN_CTLDATA& control, HWND edit, std::uint16_t event);
// Has the family tell of the text when the focus is lost, unless it comes back at once, as from a menu.
void tell_left(FN_CTLDATA& control, HWND edit);
// Whether the Enter key presses a button of the window now.
bool enter_presses_button(FN_CTLDATA& control);
// Sends the attribute `tabstops`, in letters, with EM_SETTABSTOPS or LB_SETTABSTOPS. A single 0 means none.
void set_tab_stops(FN_CTLDATA& control, std::uint32_t message);
