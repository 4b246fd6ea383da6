// What people see of an item.
#pragma once

#include "gridlet/rows/itemtext.h"

namespace gridlet {

// By the list of values of its column or computed field, or by the format. Without either as it is.
std::u16string shown_text(const element& of, const value& item);

}  // namespace gridlet
