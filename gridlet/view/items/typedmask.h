// The masks of items that people type.
#pragma once

#include "gui/controls/masks/textmask.h"
#include "itemkind.h"

namespace gridlet {

gui::mask_kind mask_kind_of(type its_type);
// That of the column, or the nearest one that can be typed through: dates keep its order.
std::u16string mask_to_type(const typed_form& form);
// For a field without a mask. Where the format shows hundredths people type them, as in a mask: 12.5
// is 12.5%.
std::u16string text_to_type(const typed_form& form, std::u16string_view plain);
std::u16string typed_behind(const typed_form& form, std::u16string_view written);

}  // namespace gridlet
