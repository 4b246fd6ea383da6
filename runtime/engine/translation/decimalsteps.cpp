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
    // end_result writes the places to the same fields, so the two have to change together.
    return static_cast<unsigned>(form == from_slot ? static_cast<std::int32_t>(ip->bits) : ip->b);
}

template <typename Operation, ending end_as>
inline bool computes(parts& a, parts b, unsigned places) {
    // A sum or a product is finished first and then brought to its places. A quotient may have no
    // last digit, so the division is told the places and stops there: 10 / 3 with two places
    // becomes 3.33. The result is left in a, while b is a copy that may be changed.
    if constexpr (std::is_same_v<Operation, division>)
        return shr::small_decimal::divide<end_as>(a, b, places);
    else
        return small_operation<Operation>(a, b) && shr::small_decimal::set_places<end_as>(a, places);
}
template <typename Operation, operand_form form, ending end_as>
inline bool computes_small(const rt_instruction* ip, frame* at) {
    // The parts are worked on outside the slots, and the target is written last. When something
    // before that gives up, both operands are still whole for computes_any, even if c is the same
    // slot as a.
    parts a, b;
    return shr::small_decimal::take_apart(decimal_in(slot(at, ip->a)), a) &&
           shr::small_decimal::take_apart(right_operand<type_decimal, form>(ip, at), b) &&
           computes<Operation, end_as>(a, b, places_of<form>(ip)) &&
           shr::small_decimal::put_together(decimal_in(slot(at, ip->c)), a);
}

// Result and number may be the same object; ends_any_double calls it this way.
template <ending end_as>
void set_places(shr_dec& result, const shr_dec& number, unsigned places) {
    (end_as == ending::rounded ? shr_dec_round : shr_dec_truncate)(&result, &number,
                                                                   static_cast<int>(places));
}
template <null_form null, ending end_as>
bool put_ended(expr_stack_slot& to, const shr_dec& number, unsigned places) {
    // The marked form also notes in the slot that a decimal stands there; the plain form leaves
    // that note as it was.
    set_places<end_as>(decimal_in(to), number, places);
    if constexpr (null != plain) mark_decimal(to);
    return true;
}
template <typename Operation, operand_form form, null_form null, ending end_as>
bool computes_any(const rt_instruction* ip, frame* at) {
    // The result is held outside the slots until it is known to have no error, so a failed
    // computation leaves the target as it was.
    const numbers::outcome<shr_dec> result =
        Operation::of(decimal_in(slot(at, ip->a)), right_operand<type_decimal, form>(ip, at));
    return !result.error && put_ended<null, end_as>(slot(at, ip->c), result.value, places_of<form>(ip));
}

template <std::uint16_t source, ending end_as>
inline bool takes_number(const rt_instruction* ip, frame* at, parts& taken) {
    const expr_stack_slot& from = slot(at, ip->a);
    const unsigned places = places_of<from_instruction>(ip);
    // A double has no digits and scale to take over, so set_places finds them for the wanted
    // places from the double itself.
    if constexpr (source == type_double) {
        return shr::small_decimal::set_places<end_as>(taken, number_in<type_double>(from), places);
    } else {
        // An integer becomes digits with scale 0. A decimal that take_apart refuses gives false
        // before anything is written, so converts_any can still work on the whole number.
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

// The rows have to follow the values of operand_form, because end_result and with_ratio pick them
// by the form. In the wrong order a step would look for a constant where the instruction names a
// slot.
template <typename Operation, ending end_as>
constexpr ending_steps of_operation[] = {
    {computed<Operation, from_slot, plain, end_as>, computed<Operation, from_slot, marked, end_as>},
    {computed<Operation, from_instruction, plain, end_as>,
     computed<Operation, from_instruction, marked, end_as>}};
template <std::uint16_t source, ending end_as>
constexpr ending_steps of_conversion = {converted<source, plain, end_as>, converted<source, marked, end_as>};

// By the kind of ending.
constexpr struct {
    // The opcode leads to the conversion without an ending; end_result compares its steps with
    // that of the instruction to find the row.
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

// 1, 0.1, 0.01 ...
constexpr auto tenths = [] {
    // The entries differ in their scale alone: entry 2 is the digit 1 with scale 2, which is 0.01.
    std::array<shr_dec, shr::small_decimal::max_scale + 1> all{};
    for (std::uint16_t i = 0; i < all.size(); ++i) all[i] = {{1}, static_cast<std::uint16_t>(0x200 | i)};
    return all;
}();

// The decimal to multiply by in place of a division; null when the divisor is not 1, 10, 100 ...
const shr_dec* reciprocal_of(const shr_dec& divisor) {
    using shr::small_decimal::power_of_ten;
    parts number;
    if (!take_apart(divisor, number) || number.scale) return nullptr;
    // The index of a power is also its number of zeros: 100 is found at 2, and entry 2 of the
    // tenths is 0.01.
    const auto found = std::ranges::find(power_of_ten, number.digits);
    return found == power_of_ten.end() ? nullptr
                                       : &tenths[static_cast<std::size_t>(found - power_of_ten.begin())];
}

// Not those for operands that may be null.
bool is_one_of(step* const (&steps)[3], step* made) { return made == steps[plain] || made == steps[marked]; }

// A division by 10, 100 ... leaves no zeros at the end of its result, which takes longer than the division.
bool multiply_instead(rt_instruction& made) {
    // Only divisions by a constant come into question. The step has to be compared first, since it
    // tells that data points to a decimal.
    const auto& divisions = find_operation(op_div_dec)->run[from_instruction];
    if (!is_one_of(divisions, made.run)) return false;
    const shr_dec* factor = reciprocal_of(*static_cast<const shr_dec*>(made.data));
    if (!factor) return false;
    // The comparison still reads the old step, so a plain division becomes a plain multiplication
    // and a marked one stays marked.
    made.run =
        find_operation(op_mult_dec)->run[from_instruction][made.run == divisions[plain] ? plain : marked];
    // The instruction now points into a constant table that lasts as long as the program. Nothing
    // may be written through this pointer.
    made.data = const_cast<shr_dec*>(factor);
    return true;
}

// Other places than these may be too many.
bool rounds(const rt_instruction* ip, frame* at) {
    expr_stack_slot &number = slot(at, ip->a), &places = slot(at, ip->b), &to = slot(at, ip->c);
    // Null is ruled out before the places are read as an int. When this gives false, the target
    // has not been written.
    if (is_null(number, places) || places.value.as_int() < 0) return false;
    if (!shr::small_decimal::round(decimal_in(to), decimal_in(number),
                                   static_cast<unsigned>(places.value.as_int())))
        shr_dec_round(&decimal_in(to), &decimal_in(number), places.value.as_int());
    mark_decimal(to);
    return true;
}

// ---- results that become doubles at once

// Puts the double that a function has found, or the one that another finds for numbers of any size.
template <null_form null, work* otherwise, typename Function>
inline position put_double(COB_THIS* session, const rt_instruction* ip, frame* at, Function function) {
    // When the function gives false, the same instruction is done from its start by the other way.
    // So the function must not change a slot before it fails.
    double result;
    if (!function(result)) [[unlikely]]
        return step_of<otherwise, true>(session, ip, at);
    put_outcome<type_double, null>(slot(at, ip->c), {result}, 0);
    NEXT(ip + 1, at);
}

template <null_form null, ending end_as>
bool ends_any_double(const rt_instruction* ip, frame* at) {
    // The double goes through a decimal, so that the places are counted in decimal digits, and
    // then becomes a double again.
    shr_dec number = numbers::convert<shr_dec>(number_in<type_double>(slot(at, ip->a)));
    set_places<end_as>(number, number, places_of<from_instruction>(ip));
    return put_outcome<type_double, null>(slot(at, ip->c), {numbers::convert<double>(number)}, 0);
}
template <null_form null, ending end_as>
[[gnu::flatten]] position end_double(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // Parts go straight into the double, and no decimal is put together on the way. Numbers that
    // this can't hold go to ends_any_double.
    return put_double<null, ends_any_double<null, end_as>>(session, ip, at, [&](double& result) {
        parts taken;
        return takes_number<type_double, end_as>(ip, at, taken) && to_double(result, taken);
    });
}

template <typename Operation, operand_form form, null_form null>
bool computes_any_double(const rt_instruction* ip, frame* at) {
    const numbers::outcome<shr_dec> result =
        Operation::of(decimal_in(slot(at, ip->a)), right_operand<type_decimal, form>(ip, at));
    return !result.error &&
           put_outcome<type_double, null>(slot(at, ip->c), {numbers::convert<double>(result.value)}, 0);
}
template <typename Operation, operand_form form, null_form null>
[[gnu::flatten]] position compute_double(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return put_double<null, computes_any_double<Operation, form, null>>(session, ip, at, [&](double& result) {
        // These are copies, which matters because the operation changes a: if it fails,
        // computes_any_double still finds both operands in their slots.
        parts a, b;
        if (!take_apart(decimal_in(slot(at, ip->a)), a) ||
            !take_apart(right_operand<type_decimal, form>(ip, at), b))
            return false;
        // The quotient is made as a double directly from the parts, so no decimal digits are
        // computed that the double would drop.
        if constexpr (std::is_same_v<Operation, division>)
            return divide_to_double(result, a, b);
        else
            return small_operation<Operation>(a, b) && to_double(result, a);
    });
}

template <ending end_as>
constexpr ending_steps as_double_at_end = {end_double<plain, end_as>, end_double<marked, end_as>};
// Rows by the form of the right operand, as in of_operation, since give_double picks them by the
// form.
template <typename Operation>
constexpr ending_steps as_double[] = {
    {compute_double<Operation, from_slot, plain>, compute_double<Operation, from_slot, marked>},
    {compute_double<Operation, from_instruction, plain>,
     compute_double<Operation, from_instruction, marked>}};

// ---- quotients that are computed with at once: part / whole * 100, gross - gross / 1.19
//
// Most of them don't end, and their many digits are for nothing when the result is rounded. So the division
// leaves dividend and divisor in its slot, and the next computation goes on with these. All digits would give
// the same: their error is too small to matter, unless the ratio lies exactly between two results. Then, and
// when numbers get too long, the division is done after all.

struct ratio {
    // Stands for dividend / divisor, each with a scale of its own: 7.5 / 1.19 is 75 with scale 1
    // and 119 with scale 2. The divisor is above zero, because keep_ratio accepts no other and
    // goes_on leaves it unchanged.
    parts dividend, divisor;
};

// In the second half of the cell, with both scales. No number has it.
constexpr std::uint64_t is_ratio = std::uint64_t{1} << 62;

void keep(expr_stack_slot& slot, const ratio& kept) {
    // The dividend's scale begins at bit 32, the divisor's at bit 0. With scales 1 and 2 this is
    // 0x4000000100000002. The divisor's digits find no room in the cell and go to the value of the
    // slot, so take has to read the same three places.
    const std::uint64_t scales = is_ratio | std::uint64_t{kept.dividend.scale} << 32 | kept.divisor.scale;
    std::memcpy(slot.cell, &kept.dividend.digits, sizeof kept.dividend.digits);
    std::memcpy(slot.cell + sizeof scales, &scales, sizeof scales);
    slot.value.bits = static_cast<std::uint64_t>(kept.divisor.digits);
}
// The parts are filled in either case; they mean something only when the result is true.
inline bool take(const expr_stack_slot& slot, ratio& taken) {
    std::uint64_t scales;
    std::memcpy(&scales, slot.cell + sizeof scales, sizeof scales);
    std::memcpy(&taken.dividend.digits, slot.cell, sizeof taken.dividend.digits);
    taken.dividend.scale = static_cast<unsigned>(scales >> 32) & shr::small_decimal::max_scale;
    taken.divisor = {static_cast<std::int64_t>(slot.value.bits), static_cast<unsigned>(scales)};
    return scales & is_ratio;
}
// Does the division.
[[gnu::noinline]] void settle(expr_stack_slot& slot) {
    // A slot that holds a number already is left alone. This happens when keep_ratio had to do the
    // division itself.
    ratio taken;
    if (!take(slot, taken)) return;
    shr_dec divisor;
    // The ratio has been copied, so its slot can now take the dividend and then the quotient. The
    // divisor can't be zero here, since keep_ratio lets none in.
    put_together(decimal_in(slot), taken.dividend);
    put_together(divisor, taken.divisor);
    shr_dec_div(&decimal_in(slot), &decimal_in(slot), &divisor);
}

template <operand_form form>
position keep_ratio(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // A divisor of zero is left to the ordinary division. So is a negative one, because
    // rounds_ratio compares the rest with a size above zero. The slot then holds a finished
    // quotient, and the next step learns from take that it is no ratio.
    ratio kept;
    // A quotient by one with more places may not fit.
    if (!take_apart(decimal_in(slot(at, ip->a)), kept.dividend) ||
        !take_apart(right_operand<type_decimal, form>(ip, at), kept.divisor) || kept.divisor.digits <= 0 ||
        kept.divisor.scale == shr::small_decimal::max_scale) [[unlikely]]
        return find_operation(op_div_dec)->run[form][plain](session, ip, at);
    // No mark is set here, so this step can stand in for the plain division but not for the marked
    // one.
    keep(slot(at, ip->c), kept);
    NEXT(ip + 1, at);
}

// Which operand is the ratio, and what the other one is.
enum ratio_place { left_of_slot, left_of_constant, right };
// With the ratio on the right, the other number is in the slot at a. Both a and b then name slots,
// so this counts as from_slot and the places are in bits.
template <ratio_place place>
constexpr operand_form form_beside = place == left_of_constant ? from_instruction : from_slot;
template <ratio_place place>
inline expr_stack_slot& ratio_slot(const rt_instruction* ip, frame* at) {
    return slot(at, place == right ? ip->b : ip->a);
}

// The dividend becomes that of the result.
template <typename Operation, ratio_place place>
inline bool goes_on(const rt_instruction* ip, frame* at, ratio& taken) {
    // Everything here is done on copies. If a product gets too long, the ratio in the slot is
    // still there for settle.
    parts other;
    const shr_dec& number = place == right ? decimal_in(slot(at, ip->a))
                                           : right_operand<type_decimal, form_beside<place>>(ip, at);
    if (!take(ratio_slot<place>(ip, at), taken) || !take_apart(number, other)) return false;
    // (n / d) * x is (n * x) / d, so the divisor stays and it doesn't matter on which side the
    // ratio is.
    if constexpr (std::is_same_v<Operation, multiplication>) return multiply(taken.dividend, other);
    // n / d + x is (n + x * d) / d, so the other number is first brought over the same divisor.
    if (!multiply(other, taken.divisor)) return false;
    // The order counts in a subtraction. For 119 - 119 / 1.19 the other number has become 119 *
    // 1.19 = 141.61; the swap makes it the dividend, and 141.61 - 119 = 22.61 over 1.19 is 19.
    if constexpr (place == right) std::swap(taken.dividend, other);
    return small_operation<Operation>(taken.dividend, other);
}

template <typename Operation, ratio_place place>
inline bool rounds_ratio(const rt_instruction* ip, frame* at) {
    ratio taken;
    std::int64_t whole, rest;
    if (!goes_on<Operation, place>(ip, at, taken) ||
        !divide_whole(whole, rest, taken.dividend, taken.divisor, places_of<form_beside<place>>(ip)))
        return false;
    // The whole part counts units of the last place. 2 / 3 with two places gives 66 and rest 2;
    // twice the rest is 4, more than 3, so one is added and the result is 0.67. For -2 / 3 the
    // rest is negative and one is taken away.
    const std::int64_t twice = 2 * rest, size = taken.divisor.digits;
    // 1 / 8 with two places gives 12 and rest 4, exactly half of 8. Such a case goes to
    // settle_and_round, which rounds it as it would without a ratio.
    if (twice == size || twice == -size) return false;
    return shr::small_decimal::put_together(decimal_in(slot(at, ip->c)),
                                            whole + (twice > size) - (twice < -size),
                                            places_of<form_beside<place>>(ip));
}
template <typename Operation, ratio_place place, null_form null>
position settle_and_round(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // After this the slot holds a decimal, whether the ratio was too long, lay in the middle or
    // was never kept. The usual step can then run with the same instruction.
    settle(ratio_slot<place>(ip, at));
    return computed<Operation, form_beside<place>, null, ending::rounded>(session, ip, at);
}

template <typename Operation, ratio_place place, null_form null>
bool settles_as_double(const rt_instruction* ip, frame* at) {
    // This has to come first, as the computation behind it reads the slot as a decimal.
    settle(ratio_slot<place>(ip, at));
    return computes_any_double<Operation, form_beside<place>, null>(ip, at);
}
template <typename Operation, ratio_place place, null_form null>
[[gnu::flatten]] position give_ratio(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return put_double<null, settles_as_double<Operation, place, null>>(session, ip, at, [&](double& result) {
        ratio taken;
        return goes_on<Operation, place>(ip, at, taken) &&
               divide_to_double(result, taken.dividend, taken.divisor);
    });
}

template <typename Operation, ratio_place place>
constexpr ending_steps of_ratio = {
    small_or<rounds_ratio<Operation, place>, plain, settle_and_round<Operation, place, plain>>,
    small_or<rounds_ratio<Operation, place>, marked, settle_and_round<Operation, place, marked>>};
template <typename Operation, ratio_place place>
constexpr ending_steps of_double_ratio = {give_ratio<Operation, place, plain>,
                                          give_ratio<Operation, place, marked>};

// What becomes of steps that end a result when one of their operands is a ratio.
constexpr struct {
    // A row is found by the address in its first field, which is what end_result and give_double
    // return. Truncating steps, divisions and powers have no row and so don't work with ratios.
    // The last field is null when the right operand is a constant.
    const ending_steps *ended, *on_left, *on_right;
} with_ratio[] = {
#define STEPS(type)                                                                                         \
    {&of_operation<type, ending::rounded>[from_slot], &of_ratio<type, left_of_slot>,                        \
     &of_ratio<type, right>},                                                                               \
        {&of_operation<type, ending::rounded>[from_instruction], &of_ratio<type, left_of_constant>,         \
         nullptr},                                                                                          \
        {&as_double<type>[from_slot], &of_double_ratio<type, left_of_slot>, &of_double_ratio<type, right>}, \
    {                                                                                                       \
        &as_double<type>[from_instruction], &of_double_ratio<type, left_of_constant>, nullptr               \
    }
    STEPS(addition), STEPS(subtraction), STEPS(multiplication)
#undef STEPS
};

// By the form of the right operand; with so many places by the kind of ending, too.
constexpr struct {
    std::uint16_t opcode;
    const ending_steps *steps[2], *as_double;
} operations[] = {
#define STEPS(opcode, type) \
    { opcode, {of_operation<type, ending::rounded>, of_operation<type, ending::truncated>}, as_double<type> }
    STEPS(op_add_dec, addition), STEPS(op_sub_dec, subtraction), STEPS(op_mult_dec, multiplication),
    STEPS(op_div_dec, division), STEPS(op_power_dec, exponentiation)};
#undef STEPS

}  // namespace

position round_decimal_to(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return step_of<rounds, true>(session, ip, at);
}

const ending_steps& steps_of(ending end_as) {
    // These steps expect the places in b, where takes_number reads them. The two entries have to
    // follow the values of ending.
    static constexpr ending_steps steps[] = {of_conversion<type_decimal, ending::rounded>,
                                             of_conversion<type_decimal, ending::truncated>};
    return steps[static_cast<int>(end_as)];
}

const ending_steps* end_result(rt_instruction& made, ending end_as, std::uint32_t places) {
    const auto kind = static_cast<int>(end_as);
    // This comes before the search, because it may turn the division into a multiplication, which
    // is then found in the row of op_mult_dec.
    multiply_instead(made);
    for (const auto& each : operations)
        for (operand_form form : {from_slot, from_instruction})
            if (is_one_of(find_operation(each.opcode)->run[form], made.run)) {
                if (form == from_slot)
                    made.bits = places;
                else
                    made.b = static_cast<std::int32_t>(places);
                // The instruction still has its old step: the caller has to put in the plain or
                // the marked one of this pair, which reads the places just stored.
                return &each.steps[kind][form];
            }
    for (const auto& each : conversions)
        if (is_one_of(find_function(each.opcode)->run, made.run)) {
            // A conversion has its one operand at a, so b is free for the places.
            made.b = static_cast<std::int32_t>(places);
            return &each.steps[kind];
        }
    // No places have been stored, but a division by 10 or 100 may have become a multiplication.
    return nullptr;
}

const ending_steps* give_double(const rt_instruction& made) {
    const auto is_of = [&](const ending_steps& steps) {
        return made.run == steps.plain || made.run == steps.marked;
    };
    // A double brought to its places is known by the steps that end_result returned for it. The
    // operations below are the ones that have no ending yet.
    if (is_of(of_conversion<type_double, ending::rounded>)) return &as_double_at_end<ending::rounded>;
    if (is_of(of_conversion<type_double, ending::truncated>)) return &as_double_at_end<ending::truncated>;
    for (const auto& each : operations)
        for (operand_form form : {from_slot, from_instruction})
            if (is_one_of(find_operation(each.opcode)->run[form], made.run)) return &each.as_double[form];
    return nullptr;
}

// Goes back from a result that will be rounded or become a double, where zeros at the end no
// longer matter. It looks at the one instruction before `before` and does nothing unless that one
// made the value in `place`.
void allow_zeros(std::vector<rt_instruction>& instructions, std::int32_t place, std::size_t before) {
    static constexpr std::uint16_t computing[] = {op_add_dec, op_sub_dec, op_mult_dec};
    if (place < 0 || before < 2) return;
    rt_instruction& made = instructions[before - 1];
    if (made.c != place || multiply_instead(made)) return;
    for (std::uint16_t each : computing)
        for (operand_form form : {from_slot, from_instruction})
            if (is_one_of(find_operation(each)->run[form], made.run)) {
                // Both calls look at the same instruction, the one right before this one. Its c
                // tells which of the operands it made, so the way back follows that operand and
                // ends at the other.
                allow_zeros(instructions, made.a, before - 1);
                if (form == from_slot) allow_zeros(instructions, made.b, before - 1);
            }
}

const ending_steps* take_ratio(std::vector<rt_instruction>& instructions, const ending_steps* ended) {
    static constexpr step* keep[] = {keep_ratio<from_slot>, keep_ratio<from_instruction>};
    const auto* row = std::ranges::find_if(with_ratio, [&](const auto& each) { return each.ended == ended; });
    const auto converts = [](const rt_instruction& each) {
        return std::ranges::any_of(conversions, [&](const auto& conversion) {
            return each.run == find_function(conversion.opcode)->run[plain];
        });
    };
    if (row == std::end(with_ratio)) return ended;
    const rt_instruction& last = instructions.back();
    // Divisions by 10 or 100 become multiplications before a division is looked for. They then no
    // longer match the steps below and are not kept as ratios.
    allow_zeros(instructions, last.a, instructions.size() - 1);
    if (row->on_right) allow_zeros(instructions, last.b, instructions.size() - 1);
    // Conversions may stand between the division and its use, when the other operand was an
    // integer or a double. They are passed over; anything else ends the search.
    auto division = std::find_if_not(instructions.rbegin() + 1, instructions.rend(), converts);
    const auto& runs = find_operation(op_div_dec)->run;
    for (operand_form form : {from_slot, from_instruction}) {
        // With a constant on the right, b holds no slot and may equal c by chance. That row has no
        // steps for the right side, so this is not taken for a match.
        const ending_steps* steps = division->c == last.a   ? row->on_left
                                    : division->c == last.b ? row->on_right
                                                            : nullptr;
        // A variable gets all digits.
        if (division->run != runs[form][plain] || division->c < 0 || !steps) continue;
        // The operands stay where they are, as keep_ratio reads them from the same fields. The
        // returned steps have to go into the last instruction, which would otherwise read the
        // ratio as a number.
        division->run = keep[form];
        return steps;
    }
    return ended;
}

}  // namespace engine
