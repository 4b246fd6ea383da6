// The order in which the Tab key goes through the controls of a window, and groups of radio buttons.
#pragma once

#include "app/records/controldata.h"

// The tab order goes by the window around the controls. It is worked out when somebody asks and must be
// forgotten when a control comes, goes, shows, hides, or gets another place in it.
const std::vector<HWND>& FN_WndTabOrder(FN_CTLDATA& window);
void FN_WndForgetTabOrder(FN_CTLDATA& control);
// The one after or before a control; the first one for a control that is not in it; null when it is empty.
HWND FN_WndNextInTabOrder(FN_CTLDATA& control, bool backwards);
// Goes to a control, if there is one, as keys do: the text of an edit of one line is selected, to be
// replaced.
void FN_WndFocusByKey(HWND control);
// Numbers of radio buttons by their group boxes; after any of them has moved.
void FN_RadioGroupsBuild(FN_CTLDATA& holder);
// The radio button that gets the focus in place of its group box; null in boxes without any.
HWND FN_RadioButtonIn(const FN_CTLDATA& box);
