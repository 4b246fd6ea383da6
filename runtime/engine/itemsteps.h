// Steps that reach items of arrays. a: the array, b: the subscript, from 1. An unbounded array grows where
// that needs no more than counting.
#pragma once

#include "numbersteps.h"

namespace engine {

struct item_steps {
    // c: the result, with its flags. Doubles are copied into its cell.
    step* get;
    step* get_double;
    // c: the value. The high half of bits is the items' type and flags, the low half the constant.
    step* set;
    step* set_plain;
    step* set_constant;
    // c: an lvalue operand; bits: the group.
    step* find;
};
// Plain: the subscript can't be null.
const item_steps& steps_of_items(bool is_bounded, bool is_plain);

}  // namespace engine
