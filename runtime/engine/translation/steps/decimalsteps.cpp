// Rounds or cuts decimals to a number of places: that of a variable, or of the functions Round and Truncate.
#include "../../conversion.h"
#include "decimaloperations.h"

namespace engine {

namespace {

template <std::uint16_t source, rounding how>
inline bool takes_number(const rt_instruction* ip, frame* at, parts& taken) {
    const expr_stack_slot& from = slot(at, ip->a);
    const unsigned places = places_of<from_instruction>(ip);
    if constexpr (source == type_double) {
        return shr::small_decimal::set_places<how>(taken, number_in<type_double>(from), places);
    } else {
        if constexpr (source != type_decimal)
            taken = {number_in<source>(from), 0};
        else if (!take_apart(number_at<type_decimal>(from), taken))
            return false;
        return shr::small_decimal::set_places<how>(taken, places);
    }
}
template <std::uint16_t source, rounding how>
inline bool converts_small(const rt_instruction* ip, frame* at) {
    parts taken;
    return takes_number<source, how>(ip, at, taken) &&
           shr::small_decimal::put_together(decimal_in(slot(at, ip->c)), taken);
}
template <std::uint16_t source, null_form null, rounding how>
bool converts_any(const rt_instruction* ip, frame* at) {
    return put_rounded<null, how>(slot(at, ip->c),
                                  numbers::convert<shr_dec>(number_at<source>(slot(at, ip->a))),
                                  places_of<from_instruction>(ip));
}

template <std::uint16_t source, null_form null, rounding how>
constexpr step* converted =
    small_or<converts_small<source, how>, null, step_of<converts_any<source, null, how>, true>>;

template <std::uint16_t source, rounding how>
constexpr step_pair of_conversion = {converted<source, plain, how>, converted<source, marked, how>};

// The steps are in the order of `rounding`.
constexpr struct {
    std::uint16_t opcode;
    step_pair steps[2];
} conversions[] = {
#define BOTH(name, type)                                                                     \
    {                                                                                        \
        op_cnv_##name##_to_dec, {                                                            \
            of_conversion<type, rounding::rounded>, of_conversion<type, rounding::truncated> \
        }                                                                                    \
    }
    BOTH(int, type_int),     BOTH(uint, type_uint),         BOTH(long, type_long),
    BOTH(ulong, type_ulong), BOTH(longlong, type_longlong), BOTH(double, type_double)};
#undef BOTH

// 1, 0.1, 0.01 ...
constexpr auto tenths = [] {
    std::array<shr_dec, shr::small_decimal::max_scale + 1> all{};
    for (std::uint16_t i = 0; i < all.size(); ++i) all[i] = {{1}, static_cast<std::uint16_t>(0x200 | i)};
    return all;
}();

// The decimal to multiply by in place of a division; null when the divisor is not 1, 10, 100 ...
const shr_dec* reciprocal_of(const shr_dec& divisor) {
    using shr::small_decimal::power_of_ten;
    parts number;
    if (!take_apart(divisor, number)) return nullptr;
    strip_zeros(number);
    if (number.scale) return nullptr;
    const auto found = std::ranges::find(power_of_ten, number.digits);
    return found == power_of_ten.end() ? nullptr
                                       : &tenths[static_cast<std::size_t>(found - power_of_ten.begin())];
}

// Rounds the decimal at a to the places at b. False for null, and for a negative number of places.
bool rounds(const rt_instruction* ip, frame* at) {
    expr_stack_slot &number = slot(at, ip->a), &places = slot(at, ip->b), &to = slot(at, ip->c);
    if (is_null(number, places) || places.value.as_int() < 0) return false;
    if (!shr::small_decimal::round(decimal_in(to), decimal_in(number),
                                   static_cast<unsigned>(places.value.as_int())))
        shr_dec_round(&decimal_in(to), &decimal_in(number), places.value.as_int());
    mark_decimal(to);
    return true;
}

template <null_form null, rounding how>
bool rounds_any_double(const rt_instruction* ip, frame* at) {
    shr_dec number = numbers::convert<shr_dec>(number_in<type_double>(slot(at, ip->a)));
    set_places<how>(number, number, places_of<from_instruction>(ip));
    return put_outcome<type_double, null>(slot(at, ip->c), {numbers::convert<double>(number)}, 0);
}
template <null_form null, rounding how>
[[gnu::flatten]] position round_double(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return put_double<null, rounds_any_double<null, how>>(session, ip, at, [&](double& result) {
        parts taken;
        return takes_number<type_double, how>(ip, at, taken) && to_double(result, taken);
    });
}

template <rounding how>
constexpr step_pair to_rounded_double = {round_double<plain, how>, round_double<marked, how>};

// `steps` is in the order of `rounding`, and then by the form of the right operand, as `as_double` is.
constexpr struct {
    std::uint16_t opcode;
    const step_pair *steps[2], *as_double;
} operations[] = {
#define STEPS(opcode, type)                                                                       \
    {                                                                                             \
        opcode, {of_operation<type, rounding::rounded>, of_operation<type, rounding::truncated>}, \
            to_double_at_once<type>                                                               \
    }
    STEPS(op_add_dec, addition), STEPS(op_sub_dec, subtraction), STEPS(op_mult_dec, multiplication),
    STEPS(op_div_dec, division), STEPS(op_power_dec, exponentiation)};
#undef STEPS

}  // namespace

bool multiply_instead(rt_instruction& made) {
    const auto& divisions = find_operation(op_div_dec)->run[from_instruction];
    if (!is_one_of(divisions, made.run)) return false;
    const shr_dec* factor = reciprocal_of(*static_cast<const shr_dec*>(made.data));
    if (!factor) return false;
    made.run =
        find_operation(op_mult_dec)->run[from_instruction][made.run == divisions[plain] ? plain : marked];
    made.data = const_cast<shr_dec*>(factor);
    return true;
}

position round_decimal_to(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return step_of<rounds, true>(session, ip, at);
}

const step_pair& steps_of(rounding how) {
    static constexpr step_pair steps[] = {of_conversion<type_decimal, rounding::rounded>,
                                          of_conversion<type_decimal, rounding::truncated>};
    return steps[static_cast<int>(how)];
}

const step_pair* merged_with_rounding(rt_instruction& made, rounding how, std::uint32_t places) {
    const auto kind = static_cast<int>(how);
    multiply_instead(made);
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

const step_pair* merged_with_conversion(const rt_instruction& made) {
    const auto is_of = [&](const step_pair& steps) {
        return made.run == steps.plain || made.run == steps.marked;
    };
    if (is_of(of_conversion<type_double, rounding::rounded>)) return &to_rounded_double<rounding::rounded>;
    if (is_of(of_conversion<type_double, rounding::truncated>))
        return &to_rounded_double<rounding::truncated>;
    for (const auto& each : operations)
        for (operand_form form : {from_slot, from_instruction})
            if (is_one_of(find_operation(each.opcode)->run[form], made.run)) return &each.as_double[form];
    return nullptr;
}

}  // namespace engine
