// How a step answers that compares the two values which instructions behind it name.
#pragma once

#include "steps.h"

namespace engine {

enum class answer { value, when_false, when_true };

// To c, or a jump.
template <answer wanted>
inline position put_answer(COB_THIS* session, const rt_instruction* ip, frame* at, bool holds) {
    if constexpr (wanted == answer::value) {
        expr_stack_slot& to = slot(at, ip->c);
        to.value.bits = holds;
        put_type(to, type_boolean, value_word::inline16);
        to.flags = 0;
    } else if (holds == (wanted == answer::when_true)) {
        NEXT(jump_target(ip), at);
    }
    NEXT(ip + 3, at);
}

}  // namespace engine
