// The picture of a picture control or a picture button: that which an attribute names, until a script hands
// over another one.
#pragma once

#include <memory>

#include "controls/controls.h"
#include "draw/picture.h"

// Null when there is none, or it can't be read.
std::shared_ptr<const draw::picture> shown_picture(FN_CTLDATA& control, attribute name);
// A new name takes the place of what a script has handed over.
void picture_assigned(FN_CTLDATA& control, attribute changed);
// In its original size a picture decides the size of its control. That may run a script.
void fit_to_picture(FN_CTLDATA& control);

void show_picture_button(FN_CTLDATA& button);
