#pragma once

#include "controls/controls.h"
#include "gui/theme/themefile.h"

// What the theme says of the control. Without colours there is no theme.
gui::theme::element theme_of(const FN_CTLDATA& control);
