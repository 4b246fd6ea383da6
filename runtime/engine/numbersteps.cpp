#include "numbersteps.h"

#include "steps.h"

namespace engine {

namespace {

struct modulus {
    template <typename T>
    static auto of(const T& a, const T& b) {
        return numbers::remainder(a, b);
    }
};

// Of booleans, both of which are there already.
struct conjunction {
    static bool of(std::int16_t a, std::int16_t b) { return (a != 0) & (b != 0); }
};
struct disjunction {
    static bool of(std::int16_t a, std::int16_t b) { return (a | b) != 0; }
};

template <std::uint16_t type, typename Operation, operand_form form, null_form null>
position compute(COB_THIS* session, const rt_instruction* ip, frame* at) {
    using number = numbers::number<type>;
    const expr_stack_slot &a = slot(at, ip->a), &b = form == from_slot ? slot(at, ip->b) : a;
    std::uint16_t flags = null != nullable ? 0 : (a.value.flags | b.value.flags) & value_flag::null;
    number x = number_in<type>(a), y = form == from_slot ? number_in<type>(b) : constant_of<number>(ip);
    auto outcome = Operation::of(x, y);
    if (outcome.error) [[unlikely]]
        return bail_out(session, ip, at);
    expr_stack_slot& to = slot(at, ip->c);
    if constexpr (null == plain)
        put_bare<type>(to, outcome.value);
    else
        put_complete<type>(to, outcome.value, flags);
    NEXT(ip + 1, at);
}

template <std::uint16_t type, typename Relation, operand_form form>
inline bool compares(const rt_instruction* ip, frame* at) {
    using number = numbers::number<type>;
    number x = number_in<type>(slot(at, ip->a));
    number y = form == from_slot ? number_in<type>(slot(at, ip->b)) : constant_of<number>(ip);
    return Relation::of(x, y);
}
template <operand_form form>
inline std::uint16_t null_of(const rt_instruction* ip, frame* at) {
    const expr_stack_slot &a = slot(at, ip->a), &b = form == from_slot ? slot(at, ip->b) : a;
    return (a.value.flags | b.value.flags) & value_flag::null;
}

template <std::uint16_t type, typename Relation, operand_form form, null_form null>
position compare_value(COB_THIS* session, const rt_instruction* ip, frame* at) {
    std::uint16_t flags = null == plain ? 0 : null_of<form>(ip, at);
    bool result = compares<type, Relation, form>(ip, at);
    expr_stack_slot& to = slot(at, ip->c);
    to.value.bits = result;
    put_type(to, type_boolean, value_word::inline16 | flags);
    NEXT(ip + 1, at);
}

// Null counts as false.
template <std::uint16_t type, typename Relation, operand_form form, null_form null, bool when>
position compare_and_jump(COB_THIS* session, const rt_instruction* ip, frame* at) {
    bool result = compares<type, Relation, form>(ip, at);
    if constexpr (null == nullable) result = result && !null_of<form>(ip, at);
    if (result != when) NEXT(ip + 1, at);
    ip += ip->c;
    NEXT(ip, at);
}

template <std::uint16_t type, typename Operation>
constexpr operation_steps operation() {
    return {type,
            {{compute<type, Operation, from_slot, nullable>, compute<type, Operation, from_slot, plain>,
              compute<type, Operation, from_slot, marked>},
             {compute<type, Operation, from_instruction, nullable>,
              compute<type, Operation, from_instruction, plain>,
              compute<type, Operation, from_instruction, marked>}}};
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

struct named_operation {
    std::uint16_t opcode;
    operation_steps steps;
};
struct named_comparison {
    std::uint16_t opcode;
    comparison_steps steps;
};

#define OPERATIONS(name, type)                                                                       \
    {op_add_##name, operation<type, addition>()}, {op_sub_##name, operation<type, subtraction>()}, { \
        op_mult_##name, operation<type, multiplication>()                                            \
    }
const named_operation operations[] = {OPERATIONS(int, type_int),
                                      OPERATIONS(uint, type_uint),
                                      OPERATIONS(long, type_long),
                                      OPERATIONS(ulong, type_ulong),
                                      OPERATIONS(longlong, type_longlong),
                                      OPERATIONS(float, type_real),
                                      OPERATIONS(double, type_double),
                                      {op_div_float, operation<type_real, division>()},
                                      {op_div_double, operation<type_double, division>()},
                                      {op_mod_long, operation<type_long, modulus>()},
                                      {op_mod_ulong, operation<type_ulong, modulus>()},
                                      {op_mod_longlong, operation<type_longlong, modulus>()}};

#define COMPARISONS(name, type)                                                                \
    {op_eq_##name, comparison<type, equal>()}, {op_ne_##name, comparison<type, unequal>()},    \
        {op_gt_##name, comparison<type, greater>()}, {op_lt_##name, comparison<type, less>()}, \
        {op_ge_##name, comparison<type, greater_or_equal>()}, {                                \
        op_le_##name, comparison<type, less_or_equal>()                                        \
    }
const named_comparison comparisons[] = {COMPARISONS(int, type_int),
                                        COMPARISONS(uint, type_uint),
                                        COMPARISONS(long, type_long),
                                        COMPARISONS(ulong, type_ulong),
                                        COMPARISONS(longlong, type_longlong),
                                        COMPARISONS(double, type_double),
                                        {op_and, comparison<type_int, conjunction>()},
                                        {op_or, comparison<type_int, disjunction>()},
                                        {op_eq_bool, comparison<type_int, equal>()},
                                        {op_ne_bool, comparison<type_int, unequal>()},
                                        {op_eq_enum, comparison<type_int, equal>()},
                                        {op_ne_enum, comparison<type_int, unequal>()},
                                        {op_eq_char, comparison<type_int, equal>()},
                                        {op_ne_char, comparison<type_int, unequal>()}};

template <typename Named, std::size_t count>
auto find(const Named (&named)[count], std::uint16_t opcode) {
    const Named* found =
        std::find_if(named, named + count, [opcode](const Named& each) { return each.opcode == opcode; });
    return found == named + count ? nullptr : &found->steps;
}

}  // namespace

const operation_steps* find_operation(std::uint16_t opcode) { return find(operations, opcode); }
const comparison_steps* find_comparison(std::uint16_t opcode) { return find(comparisons, opcode); }

}  // namespace engine
