// Comparing numbers of one type, for the opcodes and translated code.
#pragma once

#include <functional>

#include "arithmetic.h"

namespace engine {

using equal = std::equal_to<>;
using unequal = std::not_equal_to<>;
using greater = std::greater<>;
using less = std::less<>;
using greater_or_equal = std::greater_equal<>;
using less_or_equal = std::less_equal<>;

template <typename Relation, typename T>
inline bool holds(const T& a, const T& b) {
    if constexpr (std::is_same_v<T, shr_dec>)
        return Relation()(std::int32_t{shr_dec_compare(&a, &b)}, 0);
    else
        return Relation()(a, b);
}

// Compares the topmost operands. The result takes the place of the left one. It is null when an operand is.
template <std::uint16_t type, typename Relation>
inline std::int32_t compare(COB_THIS* session) {
    expr_stack_slot& left = operand(session, 2);
    const expr_stack_slot& right = operand(session, 1);
    bool null = (left.value.flags | right.value.flags) & value_flag::null;
    bool result =
        (!null || type != type_decimal) && holds<Relation>(number_in<type>(left), number_in<type>(right));
    drop_numbers(session);
    put_boolean(left, result, null);
    return go_on;
}

}  // namespace engine
