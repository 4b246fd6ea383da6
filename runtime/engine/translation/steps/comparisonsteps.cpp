// Comparing numbers, and joining booleans.
#include "numberoperands.h"

namespace engine {

using shr::small_decimal::parts;

namespace {

// Join two booleans, both of which have been computed.
struct conjunction {
    bool operator()(std::int16_t a, std::int16_t b) const { return (a != 0) & (b != 0); }
};
struct disjunction {
    bool operator()(std::int16_t a, std::int16_t b) const { return (a | b) != 0; }
};

template <std::uint16_t type, typename Relation, operand_form form>
[[gnu::always_inline]] inline bool compares(const rt_instruction* ip, frame* at) {
    const auto &a = number_at<type>(slot(at, ip->a)), &b = right_operand<type, form>(ip, at);
    if constexpr (type == type_decimal) {
        parts left, right;
        if (align(a, b, left, right)) [[likely]]
            return Relation()(left.digits, right.digits);
    }
    return holds<Relation>(a, b);
}

template <std::uint16_t type, typename Relation, operand_form form, null_form null>
position compare_value(COB_THIS* session, const rt_instruction* ip, frame* at) {
    std::uint16_t flags = null == plain ? 0 : null_of<form>(ip, at);
    put_truth(slot(at, ip->c), compares<type, Relation, form>(ip, at), flags);
    NEXT(ip + 1, at);
}

// Null counts as false.
template <std::uint16_t type, typename Relation, operand_form form, null_form null>
inline bool is_met(const rt_instruction* ip, frame* at) {
    return compares<type, Relation, form>(ip, at) && (null != nullable || !null_of<form>(ip, at));
}
template <std::uint16_t type, typename Relation, operand_form form, null_form null, bool when>
position compare_and_jump(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (is_met<type, Relation, form, null>(ip, at) != when) NEXT(ip + 1, at);
    NEXT(jump_target(ip), at);
}

template <std::uint16_t type, typename Relation, operand_form form, null_form null>
constexpr void add_comparison(comparison_steps& steps) {
    steps.value[form][null] = compare_value<type, Relation, form, null>;
    steps.jump[form][null][false] = compare_and_jump<type, Relation, form, null, false>;
    steps.jump[form][null][true] = compare_and_jump<type, Relation, form, null, true>;
}
template <std::uint16_t type, typename Relation>
constexpr comparison_steps comparison() {
    comparison_steps steps{type, {}, {}};
    add_comparison<type, Relation, from_slot, nullable>(steps);
    add_comparison<type, Relation, from_slot, plain>(steps);
    add_comparison<type, Relation, from_instruction, nullable>(steps);
    add_comparison<type, Relation, from_instruction, plain>(steps);
    return steps;
}

#define COMPARISONS(name, type)                                                                \
    {op_eq_##name, comparison<type, equal>()}, {op_ne_##name, comparison<type, unequal>()},    \
        {op_gt_##name, comparison<type, greater>()}, {op_lt_##name, comparison<type, less>()}, \
        {op_ge_##name, comparison<type, greater_or_equal>()}, {                                \
        op_le_##name, comparison<type, less_or_equal>()                                        \
    }
constexpr named<comparison_steps> comparisons[] = {COMPARISONS(int, type_int),
                                                   COMPARISONS(uint, type_uint),
                                                   COMPARISONS(long, type_long),
                                                   COMPARISONS(ulong, type_ulong),
                                                   COMPARISONS(longlong, type_longlong),
                                                   COMPARISONS(double, type_double),
                                                   COMPARISONS(dec, type_decimal),
                                                   {op_and, comparison<type_int, conjunction>()},
                                                   {op_or, comparison<type_int, disjunction>()},
                                                   {op_eq_bool, comparison<type_int, equal>()},
                                                   {op_ne_bool, comparison<type_int, unequal>()},
                                                   {op_eq_enum, comparison<type_int, equal>()},
                                                   {op_ne_enum, comparison<type_int, unequal>()},
                                                   {op_eq_char, comparison<type_int, equal>()},
                                                   {op_ne_char, comparison<type_int, unequal>()}};

}  // namespace

const comparison_steps* find_comparison(std::uint16_t opcode) { return find<comparisons>(opcode); }

position either_holds(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record &a = slot(at, ip->a).value, &b = slot(at, ip->b).value;
    std::uint16_t null = a.flags & b.flags & value_flag::null;
    put_truth(slot(at, ip->c), (!a.is_null() && a.as_uint()) || (!b.is_null() && b.as_uint()), null);
    NEXT(ip + 1, at);
}

}  // namespace engine
