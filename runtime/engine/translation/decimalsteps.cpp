// Making decimals with so many places, as variables are declared, and as Round and Truncate want them.
#include "../conversion.h"
#include "numberoperands.h"

namespace engine {

namespace {

using shr::small_decimal::ending;
using shr::small_decimal::parts;

// The places stand where the instruction does not need its right operand.
template <operand_form form>
inline unsigned places_of(const rt_instruction* ip) {
    return static_cast<unsigned>(form == from_slot ? static_cast<std::int32_t>(ip->bits) : ip->b);
}

template <typename Operation, ending end_as>
inline bool computes(parts& a, parts b, unsigned places) {
    if constexpr (std::is_same_v<Operation, division>)
        return shr::small_decimal::divide<end_as>(a, b, places);
    else
        return small_operation<Operation>(a, b) && shr::small_decimal::set_places<end_as>(a, places);
}
template <typename Operation, operand_form form, ending end_as>
inline bool computes_small(const rt_instruction* ip, frame* at) {
    parts a, b;
    return shr::small_decimal::take_apart(decimal_in(slot(at, ip->a)), a) &&
           shr::small_decimal::take_apart(right_operand<type_decimal, form>(ip, at), b) &&
           computes<Operation, end_as>(a, b, places_of<form>(ip)) &&
           shr::small_decimal::put_together(decimal_in(slot(at, ip->c)), a);
}

template <ending end_as>
void set_places(shr_dec& result, const shr_dec& number, unsigned places) {
    (end_as == ending::rounded ? shr_dec_round : shr_dec_truncate)(&result, &number,
                                                                   static_cast<int>(places));
}
template <null_form null, ending end_as>
bool put_ended(expr_stack_slot& to, const shr_dec& number, unsigned places) {
    set_places<end_as>(decimal_in(to), number, places);
    if constexpr (null != plain) mark_decimal(to);
    return true;
}
template <typename Operation, operand_form form, null_form null, ending end_as>
bool computes_any(const rt_instruction* ip, frame* at) {
    const numbers::outcome<shr_dec> result =
        Operation::of(decimal_in(slot(at, ip->a)), right_operand<type_decimal, form>(ip, at));
    return !result.error && put_ended<null, end_as>(slot(at, ip->c), result.value, places_of<form>(ip));
}

template <std::uint16_t source, ending end_as>
inline bool takes_number(const rt_instruction* ip, frame* at, parts& taken) {
    const expr_stack_slot& from = slot(at, ip->a);
    const unsigned places = places_of<from_instruction>(ip);
    if constexpr (source == type_double) {
        return shr::small_decimal::set_places<end_as>(taken, number_in<type_double>(from), places);
    } else {
        if constexpr (source != type_decimal)
            taken = {number_in<source>(from), 0};
        else if (!take_apart(number_at<type_decimal>(from), taken))
            return false;
        return shr::small_decimal::set_places<end_as>(taken, places);
    }
}
template <std::uint16_t source, ending end_as>
inline bool converts_small(const rt_instruction* ip, frame* at) {
    parts taken;
    return takes_number<source, end_as>(ip, at, taken) &&
           shr::small_decimal::put_together(decimal_in(slot(at, ip->c)), taken);
}
template <std::uint16_t source, null_form null, ending end_as>
bool converts_any(const rt_instruction* ip, frame* at) {
    return put_ended<null, end_as>(slot(at, ip->c),
                                   numbers::convert<shr_dec>(number_at<source>(slot(at, ip->a))),
                                   places_of<from_instruction>(ip));
}

template <typename Operation, operand_form form, null_form null, ending end_as>
constexpr step* computed = small_or<computes_small<Operation, form, end_as>, null,
                                    step_of<computes_any<Operation, form, null, end_as>, true>>;
template <std::uint16_t source, null_form null, ending end_as>
constexpr step* converted =
    small_or<converts_small<source, end_as>, null, step_of<converts_any<source, null, end_as>, true>>;

template <typename Operation, ending end_as>
constexpr ending_steps of_operation[] = {
    {computed<Operation, from_slot, plain, end_as>, computed<Operation, from_slot, marked, end_as>},
    {computed<Operation, from_instruction, plain, end_as>,
     computed<Operation, from_instruction, marked, end_as>}};
template <std::uint16_t source, ending end_as>
constexpr ending_steps of_conversion = {converted<source, plain, end_as>, converted<source, marked, end_as>};

// By the kind of ending, and for operations by the form of the right operand.
constexpr struct {
    std::uint16_t opcode;
    const ending_steps* steps[2];
} operations[] = {
#define BOTH(opcode, type)                                                                     \
    {                                                                                          \
        opcode, { of_operation<type, ending::rounded>, of_operation<type, ending::truncated> } \
    }
    BOTH(op_add_dec, addition), BOTH(op_sub_dec, subtraction), BOTH(op_mult_dec, multiplication),
    BOTH(op_div_dec, division)};
#undef BOTH
constexpr struct {
    std::uint16_t opcode;
    ending_steps steps[2];
} conversions[] = {
#define BOTH(name, type)                                                                 \
    {                                                                                    \
        op_cnv_##name##_to_dec, {                                                        \
            of_conversion<type, ending::rounded>, of_conversion<type, ending::truncated> \
        }                                                                                \
    }
    BOTH(int, type_int),     BOTH(uint, type_uint),         BOTH(long, type_long),
    BOTH(ulong, type_ulong), BOTH(longlong, type_longlong), BOTH(double, type_double)};
#undef BOTH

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

// The double that the number becomes then.
template <null_form null, ending end_as>
bool ends_any_double(const rt_instruction* ip, frame* at) {
    shr_dec number = numbers::convert<shr_dec>(number_in<type_double>(slot(at, ip->a)));
    set_places<end_as>(number, number, places_of<from_instruction>(ip));
    return put_outcome<type_double, null>(slot(at, ip->c), {numbers::convert<double>(number)}, 0);
}
template <null_form null, ending end_as>
position end_double(COB_THIS* session, const rt_instruction* ip, frame* at) {
    parts taken;
    if (!takes_number<type_double, end_as>(ip, at, taken)) [[unlikely]]
        return step_of<ends_any_double<null, end_as>, true>(session, ip, at);
    put_outcome<type_double, null>(
        slot(at, ip->c),
        {static_cast<double>(taken.digits) / shr::small_decimal::real_power_of_ten[taken.scale]}, 0);
    NEXT(ip + 1, at);
}
template <ending end_as>
constexpr ending_steps of_double = {end_double<plain, end_as>, end_double<marked, end_as>};

}  // namespace

position round_decimal_to(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return step_of<rounds, true>(session, ip, at);
}

const ending_steps& steps_of(ending end_as) {
    static constexpr ending_steps steps[] = {of_conversion<type_decimal, ending::rounded>,
                                             of_conversion<type_decimal, ending::truncated>};
    return steps[static_cast<int>(end_as)];
}

const ending_steps* end_result(rt_instruction& made, ending end_as, std::uint32_t places) {
    const auto kind = static_cast<int>(end_as);
    for (const auto& each : operations)
        for (operand_form form : {from_slot, from_instruction})
            if (is_one_of(find_operation(each.opcode)->run[form], made.run)) {
                if (form == from_slot)
                    made.bits = places;
                else
                    made.b = static_cast<std::int32_t>(places);
                return &each.steps[kind][form];
            }
    for (const auto& each : conversions)
        if (is_one_of(find_function(each.opcode)->run, made.run)) {
            made.b = static_cast<std::int32_t>(places);
            return &each.steps[kind];
        }
    return nullptr;
}

const ending_steps* give_double(const rt_instruction& ended) {
    const auto is_of = [&](const ending_steps& steps) {
        return ended.run == steps.plain || ended.run == steps.marked;
    };
    if (is_of(of_conversion<type_double, ending::rounded>)) return &of_double<ending::rounded>;
    return is_of(of_conversion<type_double, ending::truncated>) ? &of_double<ending::truncated> : nullptr;
}

}  // namespace engine
