// Radio buttons of one holder belong together when they stand in the same group box, or in none.
#pragma once

#include "controls/controls.h"
#include "systemtypes/controls.h"

inline bool is_radio_button(const FN_CTLDATA& control) {
    return control.class_id() == system_type::radiobutton::id;
}
// In the order in which the arrow keys go: from the left, and from the top.
std::vector<FN_CTLDATA*> radio_group_of(FN_CTLDATA& button);
