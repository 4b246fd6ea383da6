// The picture of a picture control or button, which an attribute names, or SetPicture() sets.
#pragma once

#include <memory>

#include "controls/controls.h"
#include "draw/picture.h"

// Returns null when there is no picture, or when it can't be read.
std::shared_ptr<const draw::picture> shown_picture(FN_CTLDATA& control, attribute name);
// Forgets the picture from SetPicture() when a script assigns a new name.
void picture_assigned(FN_CTLDATA& control, attribute changed);
// Gives the control the size of its picture, if the attribute `originalsize` is set. That may run a script.
void fit_to_picture(FN_CTLDATA& control);

void show_picture_button(FN_CTLDATA& button);
