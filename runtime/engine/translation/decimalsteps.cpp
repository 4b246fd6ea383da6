// Rounding decimals.
#include "numberoperands.h"

namespace engine {

namespace {

// Other places than these may be too many.
bool rounds(const rt_instruction* ip, frame* at) {
    expr_stack_slot &number = slot(at, ip->a), &places = slot(at, ip->b), &to = slot(at, ip->c);
    if (is_null(number, places) || places.value.as_int() < 0) return false;
    if (!shr::small_decimal::round(decimal_in(to), decimal_in(number),
                                   static_cast<unsigned>(places.value.as_int())))
        shr_dec_round(&decimal_in(to), &decimal_in(number), places.value.as_int());
    mark_decimal(to);
    return true;
}

// The places stand where the instruction does not need its right operand.
template <operand_form form>
inline int places_of(const rt_instruction* ip) {
    return form == from_slot ? static_cast<int>(ip->bits) : ip->b;
}
template <operand_form form>
inline bool divides_rounding(const rt_instruction* ip, frame* at) {
    return !null_of<form>(ip, at) &&
           shr::small_decimal::divide_rounding(decimal_in(slot(at, ip->c)), decimal_in(slot(at, ip->a)),
                                               right_operand<type_decimal, form>(ip, at),
                                               static_cast<unsigned>(places_of<form>(ip)));
}
template <operand_form form>
bool divides_and_rounds(const rt_instruction* ip, frame* at) {
    if (null_of<form>(ip, at)) return false;
    const numbers::outcome<shr_dec> quotient =
        division::of(decimal_in(slot(at, ip->a)), right_operand<type_decimal, form>(ip, at));
    if (quotient.error) return false;
    expr_stack_slot& to = slot(at, ip->c);
    shr_dec_round(&decimal_in(to), &quotient.value, places_of<form>(ip));
    mark_decimal(to);
    return true;
}
template <operand_form form>
constexpr step* quotient_to_places =
    small_or<divides_rounding<form>, marked, step_of<divides_and_rounds<form>, true>>;

}  // namespace

position round_decimal_to(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return step_of<rounds, true>(session, ip, at);
}

bool round_quotient(rt_instruction& division, std::uint32_t places) {
    const operation_steps& steps = *find_operation(op_div_dec);
    const auto is_of = [&](operand_form form) {
        return std::ranges::find(steps.run[form], division.run) != std::end(steps.run[form]);
    };
    if (is_of(from_slot)) {
        division.run = quotient_to_places<from_slot>;
        division.bits = places;
    } else if (is_of(from_instruction)) {
        division.run = quotient_to_places<from_instruction>;
        division.b = static_cast<std::int32_t>(places);
    } else {
        return false;
    }
    return true;
}

}  // namespace engine
