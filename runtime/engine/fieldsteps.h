// Steps that reach fields. b: the distance of the field from the object's first.
#pragma once

#include "translation.h"

namespace engine {

// a: the object; c: the result, with its flags. The own object needs no look at its fields' number.
step get_field, get_own_field;
// The same for a double, in the cell of c.
step get_double_field, get_own_double_field;
// a: the object; c: the value, whose type is the field's.
step set_field, set_field_plain;
// Of an object whose class is not known: bits is the last one that was found to take it.
step set_field_of_any, set_cell_of_any;
// a: an object that must be there.
step need_object;

// Ends the use of the operand at a, which nobody reads.
step drop_operand;

}  // namespace engine
