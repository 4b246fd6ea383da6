// The width that the numbers of a column need, for columns whose definition gives no width.
#pragma once

#include "draw/font.h"
#include "gridlet/operations/contents.h"

namespace gridlet {

// Returns 0 for columns without numbers. Unless `runs_scripts`, also for fields that call functions of the
// application.
std::int32_t width_of_numbers(contents& of, const element& column, const draw::font& font, bool runs_scripts);

}  // namespace gridlet
