// Controls that need no shared object. A control that is registered under the same name or id goes first.
#pragma once

#include "embed/controlbase.h"

namespace embed {

// Shows a page of an XPS document, as large as fits.
control_class xps_document_control();
// A picture that users draw on with a pen or the mouse.
control_class ink_picture_control();
// Numbers of the ink picture's properties, as stored controls contain them.
namespace ink_member {
enum : DISPID {
    ink = 1,
    picture,
    takes_pen,
    mode,
    eraser,
    eraser_width,
    colour,
    width,
    height,
    tip,
    transparency,
    smooth,
    ignores_pressure,
    always_readable,
    collects,
    shows_while_drawn,
    auto_erase,
    margin_x,
    margin_y,
    fit,
    background,
    enabled,
    pointer
};
}

// Null when there is none.
const control_class* built_in_control(const CLSID& id);
const control_class* built_in_control(std::u16string_view prog_id);

}  // namespace embed
