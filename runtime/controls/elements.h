#pragma once

#include "controls/controls.h"
#include "gui/theme/themefile.h"

// Returns the styles of a control in its holder. In a right-to-left window, columns, levels, days and ribbons
// run from right to left, too.
control_styles styles_in(const FN_CTLDATA& control, FN_CTLDATA* holder);
// Returns the theme's element for the control; `colours` is null when there is no theme.
gui::theme::element theme_of(const FN_CTLDATA& control);
