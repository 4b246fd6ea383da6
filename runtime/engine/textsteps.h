// Steps for texts.
//
// The texts that a step reads are named by instructions behind it, which run nothing: a, the place; b, a
// text_kind. A constant one stands there itself: bits, and c, its length.
#pragma once

#include "translation.h"

namespace engine {

enum text_kind : std::int32_t {
    text_constant,
    text_record,  // of a variable, an item or a field
    text_operand  // in its slot, which may own it
};

// a: the number of texts, c: where they go joined. The first kind appends them to the variable at c.
step append_texts, join_texts;
// Into the variable at c.
step assign_text;
// To c.
step take_text_length;
// Two texts; to c.
step equal_texts, unequal_texts, greater_texts, less_texts, greater_or_equal_texts, less_or_equal_texts;

}  // namespace engine
