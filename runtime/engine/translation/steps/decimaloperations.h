// Arithmetic on decimals whose results are rounded or cut to a number of places at once, or become doubles.
#pragma once

#include "numberoperands.h"

namespace engine {

using shr::small_decimal::parts;
using shr::small_decimal::rounding;

// Returns the number of places for the result. It is in b, or in `bits` when b names the right operand.
template <operand_form form>
inline unsigned places_of(const rt_instruction* ip) {
    return static_cast<unsigned>(form == from_slot ? static_cast<std::int32_t>(ip->bits) : ip->b);
}

template <typename Operation, rounding how>
inline bool computes(parts& a, parts b, unsigned places) {
    if constexpr (std::is_same_v<Operation, division>)
        return shr::small_decimal::divide<how>(a, b, places);
    else
        return on_digits<Operation>(a, b) && shr::small_decimal::set_places<how>(a, places);
}
template <typename Operation, operand_form form, rounding how>
inline bool computes_small(const rt_instruction* ip, frame* at) {
    parts a, b;
    return shr::small_decimal::take_apart(decimal_in(slot(at, ip->a)), a) &&
           shr::small_decimal::take_apart(right_operand<type_decimal, form>(ip, at), b) &&
           computes<Operation, how>(a, b, places_of<form>(ip)) &&
           shr::small_decimal::put_together(decimal_in(slot(at, ip->c)), a);
}

template <rounding how>
void set_places(shr_dec& result, const shr_dec& number, unsigned places) {
    (how == rounding::rounded ? shr_dec_round : shr_dec_truncate)(&result, &number, static_cast<int>(places));
}
template <null_form null, rounding how>
bool put_rounded(expr_stack_slot& to, const shr_dec& number, unsigned places) {
    set_places<how>(decimal_in(to), number, places);
    if constexpr (null != plain) mark_decimal(to);
    return true;
}
template <typename Operation, operand_form form, null_form null, rounding how>
bool computes_any(const rt_instruction* ip, frame* at) {
    const shr_dec &a = decimal_in(slot(at, ip->a)), &b = right_operand<type_decimal, form>(ip, at);
    constexpr bool adds = std::is_same_v<Operation, addition> || std::is_same_v<Operation, subtraction>;
    if constexpr (adds && how == rounding::rounded)
        if (shr::exact_decimal::compute_rounded<on_digits<Operation>>(decimal_in(slot(at, ip->c)), a, b,
                                                                      places_of<form>(ip))) {
            if constexpr (null != plain) mark_decimal(slot(at, ip->c));
            return true;
        }
    const numbers::outcome<shr_dec> result = Operation()(a, b);
    return !result.error && put_rounded<null, how>(slot(at, ip->c), result.value, places_of<form>(ip));
}

template <typename Operation, operand_form form, null_form null, rounding how>
inline constexpr step* computed = small_or<computes_small<Operation, form, how>, null,
                                           step_of<computes_any<Operation, form, null, how>, true>>;
template <typename Operation, rounding how>
inline constexpr step_pair of_operation[] = {
    {computed<Operation, from_slot, plain, how>, computed<Operation, from_slot, marked, how>},
    {computed<Operation, from_instruction, plain, how>, computed<Operation, from_instruction, marked, how>}};

// Writes the double that `function` computes. When it fails, `otherwise` computes numbers of any size.
template <null_form null, work* otherwise, typename Function>
inline position put_double(COB_THIS* session, const rt_instruction* ip, frame* at, Function function) {
    double result;
    if (!function(result)) [[unlikely]]
        return step_of<otherwise, true>(session, ip, at);
    put_outcome<type_double, null>(slot(at, ip->c), {result}, 0);
    NEXT(ip + 1, at);
}

template <typename Operation, operand_form form, null_form null>
bool computes_any_double(const rt_instruction* ip, frame* at) {
    const numbers::outcome<shr_dec> result =
        Operation()(decimal_in(slot(at, ip->a)), right_operand<type_decimal, form>(ip, at));
    return !result.error &&
           put_outcome<type_double, null>(slot(at, ip->c), {numbers::convert<double>(result.value)}, 0);
}
template <typename Operation, operand_form form, null_form null>
[[gnu::flatten]] position compute_double(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return put_double<null, computes_any_double<Operation, form, null>>(session, ip, at, [&](double& result) {
        parts a, b;
        if (!take_apart(decimal_in(slot(at, ip->a)), a) ||
            !take_apart(right_operand<type_decimal, form>(ip, at), b))
            return false;
        if constexpr (std::is_same_v<Operation, division>)
            return divide_to_double(result, a, b);
        else
            return on_digits<Operation>(a, b) && to_double(result, a);
    });
}

template <typename Operation>
inline constexpr step_pair to_double_at_once[] = {
    {compute_double<Operation, from_slot, plain>, compute_double<Operation, from_slot, marked>},
    {compute_double<Operation, from_instruction, plain>,
     compute_double<Operation, from_instruction, marked>}};

// Whether `made` is one of the steps for operands that can't be null.
inline bool is_one_of(step* const (&steps)[3], step* made) {
    return made == steps[plain] || made == steps[marked];
}

// Turns a division by 10, 100 ... into a multiplication. False for other instructions.
bool multiply_instead(rt_instruction& made);

}  // namespace engine
