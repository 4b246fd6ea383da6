// Ended arrays of numbers that are used again.
//
// Most arrays are variables of a routine, its arguments and results, and soon end. Those of numbers wait then
// for the next one, with their blocks, and with the cells of their numbers as prepared items: to fill that
// takes no more than to write numbers. Those without cells have a list of their own.
#pragma once

#include "objmgr/arrays.h"

namespace objmgr {

// False when it is to be freed.
bool keep_spare(ob_array& array);

// One without items, for the same ones as the other array. Null when there is none.
ob_array* take_spare(COB_THIS* session, const ob_array& model);

void free_spare_arrays(COB_THIS* session);

}  // namespace objmgr
