// Groups of radio buttons: those of a holder that stand in the same group box, or in none.
#pragma once

#include "controls/controls.h"
#include "systemtypes/controls.h"

inline bool is_radio_button(const FN_CTLDATA& control) {
    return control.class_id() == system_type::radiobutton::id;
}
// Returns the button's group in the order of the arrow keys: from left to right, then from top to bottom.
std::vector<FN_CTLDATA*> radio_group_of(FN_CTLDATA& button);
