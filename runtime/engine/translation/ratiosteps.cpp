// Quotients that are computed with at once: part / whole * 100, gross - gross / 1.19.
//
// Most of them don't end, and their many digits are for nothing when the result is rounded. So the division
// leaves dividend and divisor in its slot, and the next computation goes on with these. All digits would give
// the same: their error is too small to matter, unless the ratio lies exactly between two results. Then, and
// when numbers get too long, the division is done after all.
#include "decimaloperations.h"

namespace engine {

namespace {

// Stands for dividend / divisor, each being digits with a decimal scale. The divisor is always
// positive: keeps_ratio refuses others and chooses puts 1. The later steps rely on it when they
// round or compare by sign.
struct ratio {
    parts dividend, divisor;
};

// In the second half of the cell, with both scales. No number has it.
constexpr std::uint64_t is_ratio = std::uint64_t{1} << 62;

// The dividend's digits go to the first half of the cell, the mark and both scales to the second,
// and the divisor's digits to value.bits. For 12.50 / 3 these are 1250, the mark with scale 2 from
// bit 32 and scale 0 below, and 3. Until it is settled, such a slot must not be read as a decimal.
void keep(expr_stack_slot& slot, const ratio& kept) {
    const std::uint64_t scales = is_ratio | std::uint64_t{kept.dividend.scale} << 32 | kept.divisor.scale;
    std::memcpy(slot.cell, &kept.dividend.digits, sizeof kept.dividend.digits);
    std::memcpy(slot.cell + sizeof scales, &scales, sizeof scales);
    slot.value.bits = static_cast<std::uint64_t>(kept.divisor.digits);
}
// Reads the fields before it knows whether they are a ratio, so `taken` means something only when
// this returns true. The mask takes the mark off the dividend's scale, which works as long as
// max_scale has all its low bits set.
inline bool take(const expr_stack_slot& slot, ratio& taken) {
    std::uint64_t scales;
    std::memcpy(&scales, slot.cell + sizeof scales, sizeof scales);
    std::memcpy(&taken.dividend.digits, slot.cell, sizeof taken.dividend.digits);
    taken.dividend.scale = static_cast<unsigned>(scales >> 32) & shr::small_decimal::max_scale;
    taken.divisor = {static_cast<std::int64_t>(slot.value.bits), static_cast<unsigned>(scales)};
    return scales & is_ratio;
}
// Divides nothing, it only notes both operands. A divisor of zero is left to the ordinary
// division, and so is a negative one, as the steps that go on with a ratio need a positive
// divisor.
template <operand_form form>
inline bool keeps_ratio(const rt_instruction* ip, frame* at) {
    ratio kept;
    // A quotient by one with more places may not fit.
    if (!take_apart(decimal_in(slot(at, ip->a)), kept.dividend) ||
        !take_apart(right_operand<type_decimal, form>(ip, at), kept.divisor) || kept.divisor.digits <= 0 ||
        kept.divisor.scale == shr::small_decimal::max_scale)
        return false;
    keep(slot(at, ip->c), kept);
    return true;
}
// Leaves a finished number without the mark. The next step then finds that take() fails and goes
// its slow way, where settle_ratio has nothing to do. So a step that expects a ratio copes with
// both.
template <operand_form form>
position divide_after_all(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return find_operation(op_div_dec)->run[form][plain](session, ip, at);
}
template <operand_form form>
constexpr step* keep_ratio = small_or<keeps_ratio<form>, plain, divide_after_all<form>>;

// Which operand is the ratio, and what the other one is.
enum ratio_place { left_of_slot, left_of_constant, right };
template <ratio_place place>
constexpr operand_form form_beside = place == left_of_constant ? from_instruction : from_slot;
template <ratio_place place>
inline expr_stack_slot& ratio_slot(const rt_instruction* ip, frame* at) {
    return slot(at, place == right ? ip->b : ip->a);
}

template <ratio_place place>
inline const shr_dec& number_beside(const rt_instruction* ip, frame* at) {
    if constexpr (place == right)
        return decimal_in(slot(at, ip->a));
    else
        return right_operand<type_decimal, form_beside<place>>(ip, at);
}

// Others can't get further places.
inline bool multiply_short(parts& a, parts b) {
    return multiply(a, b) && a.scale <= shr::small_decimal::max_scale;
}

// The dividend becomes that of the result.
template <typename Operation, ratio_place place>
inline bool goes_on(const rt_instruction* ip, frame* at, ratio& taken) {
    parts other;
    if (!take(ratio_slot<place>(ip, at), taken) || !take_apart(number_beside<place>(ip, at), other))
        return false;
    // The ratio stays a fraction over the same divisor: n / d * x is (n * x) / d. Only the copy in
    // `taken` changes, so after a failure the slot still holds the ratio to be settled.
    if constexpr (std::is_same_v<Operation, multiplication>) return multiply_short(taken.dividend, other);
    // For sums and differences the other operand is brought over the divisor first. In 100 - 100 /
    // 1.19 it becomes 100 * 1.19 = 119.00. As the ratio is on the right there, the two are
    // swapped, and 119.00 - 100 leaves 19.00 over 1.19.
    if (!multiply_short(other, taken.divisor)) return false;
    if constexpr (place == right) std::swap(taken.dividend, other);
    return on_decimals<Operation>.small(taken.dividend, other);
}

// Divides once, with just the places that the result keeps, and rounds by the rest. For 19.00 /
// 1.19 and two places, 190000 / 119 is 1596 with rest 76; twice 76 is more than 119, so the result
// is 15.97. For negative dividends the rest is negative and the result goes down by one instead.
template <typename Operation, ratio_place place>
inline bool rounds_ratio(const rt_instruction* ip, frame* at) {
    ratio taken;
    std::int64_t whole, rest;
    if (!goes_on<Operation, place>(ip, at, taken) ||
        !divide_whole(whole, rest, taken.dividend, taken.divisor, places_of<form_beside<place>>(ip)))
        return false;
    const std::int64_t twice = 2 * rest, size = taken.divisor.digits;
    // A rest of exactly half the divisor is a tie. Only there could the cut digits of an ordinary
    // division lead to another result, so that division decides.
    if (twice == size || twice == -size) return false;
    return shr::small_decimal::put_together(decimal_in(slot(at, ip->c)),
                                            whole + (twice > size) - (twice < -size),
                                            places_of<form_beside<place>>(ip));
}
// The slow way: the quotient replaces the ratio in the operand's own slot, and then the ordinary
// step reads it there like any decimal.
template <typename Operation, ratio_place place, null_form null>
position settle_and_round(COB_THIS* session, const rt_instruction* ip, frame* at) {
    settle_ratio(ratio_slot<place>(ip, at));
    return computed<Operation, form_beside<place>, null, ending::rounded>(session, ip, at);
}

template <typename Operation, ratio_place place, null_form null>
bool settles_as_double(const rt_instruction* ip, frame* at) {
    settle_ratio(ratio_slot<place>(ip, at));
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

// Ceiling and Int.
template <bool is_up>
inline bool rounds_to_whole(const rt_instruction* ip, frame* at) {
    ratio taken;
    std::int64_t whole, rest;
    // The rest has the sign of the dividend, and the quotient is cut towards zero. So 7 / 2 is 3
    // with rest 1, which only Ceiling moves, to 4; -7 / 2 is -3 with rest -1, which only the floor
    // moves, to -4. Ties need no care here.
    return take(slot(at, ip->a), taken) && divide_whole(whole, rest, taken.dividend, taken.divisor, 0) &&
           shr::small_decimal::put_together(decimal_in(slot(at, ip->c)),
                                            whole + (is_up ? rest > 0 : -(rest < 0)), 0);
}
template <bool is_up, null_form null>
position settle_and_round_to_whole(COB_THIS* session, const rt_instruction* ip, frame* at) {
    settle_ratio(slot(at, ip->a));
    return (is_up ? *find_ceiling(type_decimal) : steps_of_floor(type_decimal)).run[null](session, ip, at);
}
template <bool is_up>
constexpr ending_steps whole_of_ratio = {
    small_or<rounds_to_whole<is_up>, plain, settle_and_round_to_whole<is_up, plain>>,
    small_or<rounds_to_whole<is_up>, marked, settle_and_round_to_whole<is_up, marked>>};

// The difference relates to 0 as the ratio does to the other operand: it is that many times the divisor.
template <ratio_place place>
inline bool leaves_difference(const rt_instruction* ip, frame* at) {
    ratio taken;
    // Comparing 3 / 4 with 0.5 gives 3 - 0.5 * 4 = 1, which is above 0 just as the ratio is above
    // 0.5. A positive divisor keeps that sign. The amount itself is not the real difference, so
    // only its relation to 0 may be used.
    return goes_on<subtraction, place>(ip, at, taken) &&
           shr::small_decimal::put_together(decimal_in(slot(at, ip->c)), taken.dividend);
}
template <ratio_place place>
position settle_and_subtract(COB_THIS* session, const rt_instruction* ip, frame* at) {
    settle_ratio(ratio_slot<place>(ip, at));
    return find_operation(op_sub_dec)->run[form_beside<place>][plain](session, ip, at);
}
template <ratio_place place>
constexpr step* leave_difference = small_or<leaves_difference<place>, plain, settle_and_subtract<place>>;

template <typename Operation, ratio_place place>
constexpr ending_steps of_ratio = {
    small_or<rounds_ratio<Operation, place>, plain, settle_and_round<Operation, place, plain>>,
    small_or<rounds_ratio<Operation, place>, marked, settle_and_round<Operation, place, marked>>};
template <typename Operation, ratio_place place>
constexpr ending_steps of_double_ratio = {give_ratio<Operation, place, plain>,
                                          give_ratio<Operation, place, marked>};

// Min and Max. The result is a ratio again, for the next computation to go on with.
template <std::uint16_t opcode, ratio_place place>
inline bool chooses(const rt_instruction* ip, frame* at) {
    ratio taken;
    parts number;
    if (!take(ratio_slot<place>(ip, at), taken) || !take_apart(number_beside<place>(ip, at), number))
        return false;
    // The comparison is made on copies, because bringing them to the divisor and to one scale
    // changes them, while the unchanged operands are what is kept. For the lesser of 10 / 4 and 2,
    // it is 10 against 2 * 4 = 8, so the number wins.
    parts left = taken.dividend, right = number;
    if (!multiply_short(right, taken.divisor) || !align(left, right)) return false;
    const bool is_number = opcode == op_min_dec ? right.digits < left.digits : right.digits > left.digits;
    // A chosen number is kept as itself over 1, so that the next step finds a ratio either way.
    // When both are equal, the ratio stays.
    keep(slot(at, ip->c), is_number ? ratio{number, {1, 0}} : taken);
    return true;
}
template <std::uint16_t opcode, ratio_place place>
position settle_and_choose(COB_THIS* session, const rt_instruction* ip, frame* at) {
    settle_ratio(ratio_slot<place>(ip, at));
    return find_operation(opcode)->run[form_beside<place>][plain](session, ip, at);
}
template <std::uint16_t opcode, ratio_place place>
constexpr step* choose = small_or<chooses<opcode, place>, plain, settle_and_choose<opcode, place>>;

constexpr struct {
    std::uint16_t opcode;
    step *on_left[2], *on_right;  // by the form of the other operand
} choices[] = {
#define CHOICE(opcode) \
    { opcode, {choose<opcode, left_of_slot>, choose<opcode, left_of_constant>}, choose<opcode, right> }
    CHOICE(op_min_dec), CHOICE(op_max_dec)
#undef CHOICE
};

// What becomes of steps that end a result when one of their operands is a ratio.
constexpr struct {
    // Rows are found by the address of `ended`. When the second operand is a constant it can't be
    // a ratio, so on_right is null there; take_ratio checks that before it takes the instruction's
    // b for a place.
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

// Whole numbers become decimals without an error.
bool converts(const rt_instruction& each) {
    static constexpr std::uint16_t conversions[] = {op_cnv_int_to_dec, op_cnv_uint_to_dec, op_cnv_long_to_dec,
                                                    op_cnv_ulong_to_dec, op_cnv_longlong_to_dec};
    return std::ranges::any_of(
        conversions, [&](std::uint16_t opcode) { return each.run == find_function(opcode)->run[plain]; });
}

// This and keep_at call each other: an operand of Min or Max may itself come from a division or
// from another Min or Max.
bool keep_chosen(std::vector<rt_instruction>& instructions, std::size_t index);

// Makes a ratio of the number at the place when a division has made it right before that instruction, or
// before conversions there. A variable gets all digits.
bool keep_at(std::int32_t place, std::vector<rt_instruction>& instructions, std::size_t before) {
    if (place < 0) return false;
    while (before > 1 && instructions[before - 1].c != place && converts(instructions[before - 1])) --before;
    rt_instruction& made = instructions[before - 1];
    // The division is recognised by its step, and only in its plain forms. Nothing is changed when
    // the answer is false. After true, the slot may hold a ratio, so the caller has to put a step
    // there that can take one.
    const auto& runs = find_operation(op_div_dec)->run;
    if (made.c != place) return false;
    if (made.run != runs[from_slot][plain] && made.run != runs[from_instruction][plain])
        return keep_chosen(instructions, before - 1);
    made.run = made.run == runs[from_slot][plain] ? keep_ratio<from_slot> : keep_ratio<from_instruction>;
    return true;
}

// The same for one that Min or Max has chosen.
bool keep_chosen(std::vector<rt_instruction>& instructions, std::size_t index) {
    rt_instruction& made = instructions[index];
    for (const auto& each : choices)
        for (operand_form form : {from_slot, from_instruction}) {
            if (made.run != find_operation(each.opcode)->run[form][plain]) continue;
            // Only one operand can become a ratio, namely the one made last. In a Min of a / b and
            // c / d the second division stands right before, so the left place doesn't match and
            // the right one is tried. The step is replaced along with its operand's, as the
            // ordinary one couldn't read a ratio.
            const bool is_left = keep_at(made.a, instructions, index);
            if (!is_left && (form != from_slot || !keep_at(made.b, instructions, index))) return false;
            made.run = is_left ? each.on_left[form] : each.on_right;
            return true;
        }
    return false;
}

}  // namespace

// Does the division that was put off, in place. A slot that holds a number stays as it is. Both
// parts are copied out first, because writing the dividend as a decimal overwrites the cell they
// were read from.
[[gnu::noinline]] void settle_ratio(expr_stack_slot& slot) {
    ratio taken;
    if (!take(slot, taken)) return;
    shr_dec divisor;
    put_together(decimal_in(slot), taken.dividend);
    put_together(divisor, taken.divisor);
    shr_dec_div(&decimal_in(slot), &decimal_in(slot), &divisor);
}

// Goes back through the sums, differences and products that lead to the place, offering each
// instruction to multiply_instead, and stops where that accepts one. Only the instruction right
// before is looked at each time, so an operand made further back is passed over. As `before` falls
// by one with each call, the recursion ends.
void allow_zeros(std::vector<rt_instruction>& instructions, std::int32_t place, std::size_t before) {
    static constexpr std::uint16_t computing[] = {op_add_dec, op_sub_dec, op_mult_dec};
    if (place < 0 || before < 2) return;
    rt_instruction& made = instructions[before - 1];
    if (made.c != place || multiply_instead(made)) return;
    for (std::uint16_t each : computing)
        for (operand_form form : {from_slot, from_instruction})
            if (is_one_of(find_operation(each)->run[form], made.run)) {
                allow_zeros(instructions, made.a, before - 1);
                if (form == from_slot) allow_zeros(instructions, made.b, before - 1);
            }
}

const ending_steps* take_ratio(std::vector<rt_instruction>& instructions, const ending_steps* ended,
                               std::size_t loading) {
    const auto* row = std::ranges::find_if(with_ratio, [&](const auto& each) { return each.ended == ended; });
    if (row == std::end(with_ratio)) return ended;
    const rt_instruction& last = instructions.back();
    // The last instruction is the one that ends the result, and `loading` ones before it are
    // passed over. With five instructions and one loading, `before` is 3 and the search begins at
    // index 2. When there are such, only the right operand is tried.
    const std::size_t before = instructions.size() - 1 - loading;
    if (!loading) allow_zeros(instructions, last.a, before);
    if (row->on_right) allow_zeros(instructions, last.b, before);
    if (!loading && keep_at(last.a, instructions, before)) return row->on_left;
    return row->on_right && keep_at(last.b, instructions, before) ? row->on_right : ended;
}

const ending_steps* take_whole_ratio(std::vector<rt_instruction>& instructions, std::int32_t place,
                                     const function_steps& function) {
    // The function is told by the address of its steps. Null means that nothing has changed and
    // the ordinary steps are to be used; this must be settled before keep_at, which alters the
    // instruction before.
    const bool is_up = &function == find_ceiling(type_decimal);
    if ((!is_up && &function != &steps_of_floor(type_decimal)) ||
        !keep_at(place, instructions, instructions.size()))
        return nullptr;
    return is_up ? &whole_of_ratio<true> : &whole_of_ratio<false>;
}

step* compare_ratio(std::vector<rt_instruction>& instructions, std::int32_t left, std::int32_t right,
                    operand_form form) {
    // On both sides the step leaves left minus right, times the divisor, so the caller can compare
    // with 0 without turning the relation round. Null means that neither operand is a ratio and
    // the ordinary comparison stays.
    if (keep_at(left, instructions, instructions.size()))
        return form == from_slot ? leave_difference<left_of_slot> : leave_difference<left_of_constant>;
    return form == from_slot && keep_at(right, instructions, instructions.size())
               ? leave_difference<ratio_place::right>
               : nullptr;
}

}  // namespace engine
