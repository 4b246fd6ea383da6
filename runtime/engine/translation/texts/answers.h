// How the steps that compare two values answer (pair_comparison in textsteps.h).
#pragma once

#include "../steps/steps.h"
#include "textsteps.h"

namespace engine {

enum class answer { value, when_false, when_true };

// Writes the answer to c, or jumps when it is the wanted one; null then counts as false.
template <answer wanted>
inline position give_answer(COB_THIS* session, const rt_instruction* ip, frame* at, bool holds,
                            bool is_null = false) {
    if constexpr (wanted == answer::value) {
        expr_stack_slot& to = slot(at, ip->c);
        put_truth(to, holds, is_null ? value_flag::null : 0);
        to.flags = 0;
    } else if (holds == (wanted == answer::when_true)) {
        NEXT(jump_target(ip), at);
    }
    NEXT(ip + 3, at);
}

// The cases of a switch: an opcode for each relation between two values of a type. Other arguments of the
// template follow the relation.
#define COMPARISONS_OF(type, comparison, ...)                                           \
    case op_eq_##type: return &comparison<equal __VA_OPT__(, ) __VA_ARGS__>;            \
    case op_ne_##type: return &comparison<unequal __VA_OPT__(, ) __VA_ARGS__>;          \
    case op_gt_##type: return &comparison<greater __VA_OPT__(, ) __VA_ARGS__>;          \
    case op_lt_##type: return &comparison<less __VA_OPT__(, ) __VA_ARGS__>;             \
    case op_ge_##type: return &comparison<greater_or_equal __VA_OPT__(, ) __VA_ARGS__>; \
    case op_le_##type: return &comparison<less_or_equal __VA_OPT__(, ) __VA_ARGS__>;

}  // namespace engine
