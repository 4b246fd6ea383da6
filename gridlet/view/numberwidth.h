// How much room the numbers of a column need, so that none is cut where the definition gives no width.
#pragma once

#include "draw/font.h"
#include "gridlet/operations/contents.h"

namespace gridlet {

// 0 for other columns, and for fields that scripts would have to compute, unless these may run.
std::int32_t width_of_numbers(contents& of, const element& column, const draw::font& font, bool runs_scripts);

}  // namespace gridlet
