// The order in which the Tab key goes through the controls of a window, and groups of radio buttons.
#pragma once

#include "app/records/controldata.h"

namespace controls {
// The tab order goes by the window around the controls. It is worked out when it is needed, and must be
// forgotten when a control comes, goes, shows, hides, or gets another place in it.
const std::vector<HWND>& tab_order_of(FN_CTLDATA& window);
void forget_tab_order(FN_CTLDATA& control);
// The one after or before a control, also when that can't be reached any more; null when there is none.
HWND next_in_tab_order(FN_CTLDATA& control, bool backwards);
// Goes to a control, if there is one, as keys do: the text of an edit of one line is selected, to be
// replaced.
void focus_by_key(HWND control);
// The same for scripts and windows, unless something is selected there or the caret stands in the text. For
// scripts that Enter has begun the caret doesn't count.
void lead_by_script(HWND control);
void lead_to(HWND control);
void go_on_from(const kept_control& control, bool backwards);  // to the next one
// Numbers of radio buttons by their group boxes; after any of them has moved.
void number_radio_buttons(FN_CTLDATA& holder);
// The radio button that gets the focus in place of its group box; null in boxes without any.
HWND radio_button_in(const FN_CTLDATA& box);
}  // namespace controls
