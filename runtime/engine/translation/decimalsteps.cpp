// Making decimals with so many places, as variables are declared and as Round wants them.
#include "../conversion.h"
#include "numberoperands.h"

namespace engine {

namespace {

using shr::small_decimal::parts;

// The places stand where the instruction does not need its right operand.
template <operand_form form>
inline unsigned places_of(const rt_instruction* ip) {
    return static_cast<unsigned>(form == from_slot ? static_cast<std::int32_t>(ip->bits) : ip->b);
}

template <typename Operation>
inline bool computes(parts& a, parts b, unsigned places) {
    if constexpr (std::is_same_v<Operation, division>)
        return shr::small_decimal::divide_rounding(a, b, places);
    else
        return small_operation<Operation>(a, b) && shr::small_decimal::round(a, places);
}
template <typename Operation, operand_form form>
inline bool computes_small(const rt_instruction* ip, frame* at) {
    parts a, b;
    return shr::small_decimal::take_apart(decimal_in(slot(at, ip->a)), a) &&
           shr::small_decimal::take_apart(right_operand<type_decimal, form>(ip, at), b) &&
           computes<Operation>(a, b, places_of<form>(ip)) &&
           shr::small_decimal::put_together(decimal_in(slot(at, ip->c)), a);
}

template <null_form null>
bool put_rounded(expr_stack_slot& to, const shr_dec& number, unsigned places) {
    shr_dec_round(&decimal_in(to), &number, static_cast<int>(places));
    if constexpr (null != plain) mark_decimal(to);
    return true;
}
template <typename Operation, operand_form form, null_form null>
bool computes_any(const rt_instruction* ip, frame* at) {
    const numbers::outcome<shr_dec> result =
        Operation::of(decimal_in(slot(at, ip->a)), right_operand<type_decimal, form>(ip, at));
    return !result.error && put_rounded<null>(slot(at, ip->c), result.value, places_of<form>(ip));
}

template <std::uint16_t source>
inline bool take_number(const expr_stack_slot& from, unsigned places, parts& taken) {
    if constexpr (source == type_double) return round(taken, number_in<type_double>(from), places);
    if constexpr (source == type_decimal) {
        if (!take_apart(number_at<type_decimal>(from), taken)) return false;
    } else if constexpr (source != type_double) {
        taken = {number_in<source>(from), 0};
    }
    return round(taken, places);
}
template <std::uint16_t source>
inline bool converts_small(const rt_instruction* ip, frame* at) {
    parts taken;
    return take_number<source>(slot(at, ip->a), places_of<from_instruction>(ip), taken) &&
           shr::small_decimal::put_together(decimal_in(slot(at, ip->c)), taken);
}
template <std::uint16_t source, null_form null>
bool converts_any(const rt_instruction* ip, frame* at) {
    return put_rounded<null>(slot(at, ip->c), numbers::convert<shr_dec>(number_at<source>(slot(at, ip->a))),
                             places_of<from_instruction>(ip));
}

template <typename Operation, operand_form form, null_form null>
constexpr step* computed =
    small_or<computes_small<Operation, form>, null, step_of<computes_any<Operation, form, null>, true>>;
template <std::uint16_t source, null_form null>
constexpr step* converted = small_or<converts_small<source>, null, step_of<converts_any<source, null>, true>>;

template <typename Operation>
constexpr rounding_steps of_operation[] = {
    {computed<Operation, from_slot, plain>, computed<Operation, from_slot, marked>},
    {computed<Operation, from_instruction, plain>, computed<Operation, from_instruction, marked>}};
template <std::uint16_t source>
constexpr rounding_steps of_conversion = {converted<source, plain>, converted<source, marked>};

constexpr struct {
    std::uint16_t opcode;
    const rounding_steps* steps;  // by operand form
} operations[] = {{op_add_dec, of_operation<addition>},
                  {op_sub_dec, of_operation<subtraction>},
                  {op_mult_dec, of_operation<multiplication>},
                  {op_div_dec, of_operation<division>}};
constexpr named<rounding_steps> conversions[] = {{op_cnv_int_to_dec, of_conversion<type_int>},
                                                 {op_cnv_uint_to_dec, of_conversion<type_uint>},
                                                 {op_cnv_long_to_dec, of_conversion<type_long>},
                                                 {op_cnv_ulong_to_dec, of_conversion<type_ulong>},
                                                 {op_cnv_longlong_to_dec, of_conversion<type_longlong>},
                                                 {op_cnv_double_to_dec, of_conversion<type_double>}};

// Not those for operands that may be null.
bool is_one_of(step* const (&steps)[3], step* made) { return made == steps[plain] || made == steps[marked]; }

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

// The double that the rounded number becomes.
template <null_form null>
inline bool rounds_small_double(const rt_instruction* ip, frame* at) {
    parts taken;
    if (!take_number<type_double>(slot(at, ip->a), places_of<from_instruction>(ip), taken)) return false;
    return put_outcome<type_double, null>(
        slot(at, ip->c),
        {static_cast<double>(taken.digits) / shr::small_decimal::real_power_of_ten[taken.scale]}, 0);
}
template <null_form null>
bool rounds_any_double(const rt_instruction* ip, frame* at) {
    shr_dec number = numbers::convert<shr_dec>(number_in<type_double>(slot(at, ip->a)));
    shr_dec_round(&number, &number, ip->b);
    return put_outcome<type_double, null>(slot(at, ip->c), {numbers::convert<double>(number)}, 0);
}
template <null_form null>
position round_double(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!rounds_small_double<null>(ip, at)) [[unlikely]]
        return step_of<rounds_any_double<null>, true>(session, ip, at);
    NEXT(ip + 1, at);
}

}  // namespace

position round_decimal_to(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return step_of<rounds, true>(session, ip, at);
}

const rounding_steps& steps_of_rounding() { return of_conversion<type_decimal>; }

const rounding_steps* give_double(const rt_instruction& rounded) {
    static constexpr rounding_steps steps = {round_double<plain>, round_double<marked>};
    const rounding_steps& from = of_conversion<type_double>;
    return rounded.run == from.plain || rounded.run == from.marked ? &steps : nullptr;
}

const rounding_steps* round_result(rt_instruction& made, std::uint32_t places) {
    for (const auto& each : operations)
        for (operand_form form : {from_slot, from_instruction})
            if (is_one_of(find_operation(each.opcode)->run[form], made.run)) {
                if (form == from_slot)
                    made.bits = places;
                else
                    made.b = static_cast<std::int32_t>(places);
                return &each.steps[form];
            }
    for (const auto& each : conversions)
        if (is_one_of(find_function(each.opcode)->run, made.run)) {
            made.b = static_cast<std::int32_t>(places);
            return &each.steps;
        }
    return nullptr;
}

}  // namespace engine
