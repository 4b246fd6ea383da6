// The order in which the Tab key goes through the controls of a window, and groups of radio buttons.
#pragma once

#include "app/records/controldata.h"

namespace controls {
// The tab order of a window. It is computed when it is needed, and must be forgotten when a control comes,
// goes, shows, hides, or gets another number.
const std::vector<HWND>& tab_order_of(FN_CTLDATA& window);
void forget_tab_order(FN_CTLDATA& control);
// Returns the control after or before this one, which may be unreachable itself; null when there is none.
HWND next_in_tab_order(FN_CTLDATA& control, bool backwards);
// Gives the focus to a control, or to none for null. As after the Tab key, a single line is selected.
void focus_by_key(HWND control);
// lead_to gives the focus to a control, and selects its text if the caret is at the beginning and nothing is
// selected. lead_by_script does so for a script; if the Enter key has started that, the caret may be
// anywhere.
void lead_by_script(HWND control);
void lead_to(HWND control);
// Moves the focus to the next control.
void go_on_from(const kept_control& control, bool backwards);
// Finds the group box of each radio button again, after a button or box has moved.
void number_radio_buttons(FN_CTLDATA& holder);
// Returns the radio button that gets the focus in place of its group box; null when the box has none.
HWND radio_button_in(const FN_CTLDATA& box);
}  // namespace controls
