// What the steps on numbers share: operands, results, and tables by opcode.
#pragma once

#include "numbersteps.h"
#include "shr/exactdecimal.h"
#include "steps.h"

namespace engine {

// Returns the right operand. For a constant decimal the instruction has its address.
template <std::uint16_t type, operand_form form>
inline decltype(auto) right_operand(const rt_instruction* ip, frame* at) {
    if constexpr (form == from_slot)
        return number_at<type>(slot(at, ip->b));
    else if constexpr (type == type_decimal)
        return *static_cast<const shr_dec*>(ip->data);
    else
        return constant_of<numbers::number<type>>(ip);
}
template <operand_form form>
inline std::uint16_t null_of(const rt_instruction* ip, frame* at) {
    const expr_stack_slot &a = slot(at, ip->a), &b = form == from_slot ? slot(at, ip->b) : a;
    return (a.value.flags | b.value.flags) & value_flag::null;
}

inline shr_dec& decimal_in(expr_stack_slot& slot) { return reinterpret_cast<shr_dec&>(slot.cell); }
inline void mark_decimal(expr_stack_slot& slot) {
    slot.value.set_pointer(slot.cell);
    put_type(slot, type_decimal, value_word::heap);
}

// Runs `body` in a call of its own: it passes decimals by address, which a step must not do with its locals.
using work = bool(const rt_instruction* ip, frame* at);
template <work* body>
[[gnu::noinline]] bool apart(const rt_instruction* ip, frame* at) {
    return body(ip, at);
}
template <work* body, bool with_decimals>
[[gnu::noinline]] position step_of(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!(with_decimals ? apart<body>(ip, at) : body(ip, at))) [[unlikely]]
        return bail_out(session, ip, at);
    NEXT(ip + 1, at);
}
// Tries `body`, which computes small decimals, as most are, before `otherwise`.
template <work* body, null_form null, step* otherwise>
[[gnu::flatten]] position small_or(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!body(ip, at)) [[unlikely]]
        return otherwise(session, ip, at);
    if constexpr (null != plain) mark_decimal(slot(at, ip->c));
    NEXT(ip + 1, at);
}

template <std::uint16_t type, null_form null>
inline bool put_outcome(expr_stack_slot& to, const numbers::outcome<numbers::number<type>>& outcome,
                        std::uint16_t flags) {
    if (outcome.error) return false;
    if constexpr (null == plain)
        put_bare<type>(to, outcome.value);
    else
        put_complete<type>(to, outcome.value, flags);
    return true;
}

using numbers::modulus, numbers::minimum, numbers::maximum;

// Compute decimals: on digits that fit a machine word, and on any size. Null where there is no function.
using digits_operation = bool(shr::small_decimal::parts& a, shr::small_decimal::parts b);
using record_operation = bool(shr_dec& result, const shr_dec& a, const shr_dec& b);
template <typename Operation>
constexpr digits_operation* on_digits = nullptr;
template <typename Operation>
constexpr record_operation* on_any_size = nullptr;
#define OPERATION(type, function)                                                      \
    template <>                                                                        \
    inline constexpr digits_operation* on_digits<type> = shr::small_decimal::function; \
    template <>                                                                        \
    inline constexpr record_operation* on_any_size<type> = shr::exact_decimal::function;
OPERATION(addition, add)
OPERATION(subtraction, subtract)
OPERATION(multiplication, multiply)
OPERATION(division, divide)
#undef OPERATION
template <>
inline constexpr digits_operation* on_digits<exponentiation> = shr::small_decimal::raise_to;
template <>
inline constexpr digits_operation* on_digits<modulus> = shr::small_decimal::find_remainder;
template <>
inline constexpr digits_operation* on_digits<minimum> = shr::small_decimal::find_smaller;
template <>
inline constexpr digits_operation* on_digits<maximum> = shr::small_decimal::find_larger;

template <typename Steps>
struct named {
    std::uint16_t opcode;
    Steps steps;
};

template <const auto& table>
auto find(std::uint16_t opcode) {
    static constexpr auto by_opcode = [] {
        std::array<decltype(&table->steps), opcode_count> all{};
        for (const auto& each : table) all[each.opcode] = &each.steps;
        return all;
    }();
    return by_opcode[opcode];
}

}  // namespace engine
