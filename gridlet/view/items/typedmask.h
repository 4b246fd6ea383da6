// The masks of items that people type.
#pragma once

#include "gui/controls/masks/textmask.h"
#include "itemkind.h"

namespace gridlet {

gui::mask_kind mask_kind_of(type its_type);
// That of the column, or the nearest one that can be typed through: dates keep its order.
std::u16string mask_to_type(const typed_form& form);

}  // namespace gridlet
