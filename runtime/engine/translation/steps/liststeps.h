// Lists of constants, such as {"Jan", "Feb"}, which a routine makes anew each time.
#pragma once

#include "../translation.h"

namespace engine {

// The operand at c becomes an array of the a constants whose bits stand behind the instruction, texts as
// lasting ones. b: the group. data: what the array is like, a std::optional<ob_array> that is empty until the
// handler has made the first one.
// The first constant also has the bounds in a and b, and in c the word behind the list's p-code.
step make_list;

}  // namespace engine
