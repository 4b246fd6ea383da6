// Lists of constants, such as {"Jan", "Feb"}, which a routine makes anew each time.
#pragma once

#include "../translation.h"

namespace engine {

// Makes an array at c of constants. Their number is in a, their bits are in the instructions behind; texts
// are lasting ones (lastingtexts.h). b: the group. data: a model of the array, a std::optional<ob_array> that
// is empty until the opcodes' handlers have made the first array. The first constant's instruction also has
// the array's bounds in a and b, and in c the p-code word behind the list.
step make_list;

}  // namespace engine
