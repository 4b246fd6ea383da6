// Lists of constants, such as {"Jan", "Feb"}, which a routine makes anew each time.
#pragma once

#include "../translation.h"

namespace engine {

// The first constant's instruction also has the array's bounds in a and b, and in c the word behind the list.
step make_list;

}  // namespace engine
