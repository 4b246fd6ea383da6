#pragma once

#include "controls/controls.h"
#include "gui/theme/themefile.h"

// The styles of a control in its holder: in a window that is read from the right, columns, levels, days and
// ribbons begin there, too.
control_styles styles_in(const FN_CTLDATA& control, FN_CTLDATA* holder);
// What the theme says of the control. Without colours there is no theme.
gui::theme::element theme_of(const FN_CTLDATA& control);
