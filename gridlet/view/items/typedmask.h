// Formats through which people type numbers, dates and texts.
#pragma once

#include "gui/controls/masks/textmask.h"
#include "itemkind.h"

namespace gridlet {

gui::mask_kind mask_kind_of(type its_type);
// The column's format, or the nearest one that can be typed through. Dates keep the order of their parts.
std::u16string mask_to_type(const typed_form& form);
// The text for a field without a mask. When the column's format shows hundredths, people type percents: 12.5
// for the value 0.125.
std::u16string text_to_type(const typed_form& form, std::u16string_view plain);
std::u16string typed_behind(const typed_form& form, std::u16string_view written);

}  // namespace gridlet
