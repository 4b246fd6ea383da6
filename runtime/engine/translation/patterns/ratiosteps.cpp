// What is computed with quotients (ratios.h).
#include "../steps/placesteps.h"
#include "../steps/transfersteps.h"
#include "ratios.h"

namespace engine {

namespace {

// Leaves a decimal division undone, as dividend and divisor in the result's slot, and gives the
// steps that go on with such a ratio up to a rounding, a double, a comparison or a whole number.
// During translation, take_ratio, take_whole_ratio and compare_ratio walk back to the instructions
// that made the operands and exchange their steps through ratio_finder. When the code runs, a slot
// may hold a ratio or a plain decimal, so a step on a ratio first tries the short way, and else
// settles the slot and runs the ordinary operation.
template <operand_form form>
inline bool keeps_ratio(const rt_instruction* ip, frame* at) {
    ratio kept;
    // A quotient by one with more places may not fit.
    if (!take_apart(decimal_in(slot(at, ip->a)), kept.dividend) ||
        !take_apart(right_operand<type_decimal, form>(ip, at), kept.divisor) || kept.divisor.digits <= 0 ||
        kept.divisor.scale == shr::small_decimal::max_scale)
        return false;
    // The slot is written last: up to here a failure leaves both operands as they were for
    // divide_after_all, which runs the same instruction. A divisor above 0 lets later steps read
    // the sign from the dividend alone.
    keep(slot(at, ip->c), kept);
    return true;
}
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

// The ratio becomes the result.
template <typename Operation, ratio_place place>
inline bool goes_on(const rt_instruction* ip, frame* at, ratio& taken) {
    parts other;
    // The slot holds a plain decimal when the step that filled it had to compute with all digits.
    // Then this one fails as well and its fallback takes over.
    if (!take(ratio_slot<place>(ip, at), taken)) return false;
    // take_ratio gives the steps for left_of_slot also when both operands are ratios, so the right
    // slot is asked here, before it is read as a number.
    if constexpr (place == left_of_slot && !std::is_same_v<Operation, division>)
        if (ratio beside; take(slot(at, ip->b), beside)) return join<Operation>(taken, beside);
    if (!take_apart(number_beside<place>(ip, at), other)) return false;
    if constexpr (std::is_same_v<Operation, multiplication>) return multiply_short(taken.dividend, other);
    if constexpr (std::is_same_v<Operation, division>)
        return other.digits > 0 && multiply_short(taken.divisor, other);
    // dividend / divisor - n is (dividend - n * divisor) / divisor. For 119 - 119 / 1.19, the
    // number becomes 119 * 1.19 = 141.61 and changes sides with the dividend: 141.61 - 119 =
    // 22.61, and over 1.19 that is 19.
    if (!multiply_short(other, taken.divisor)) return false;
    if constexpr (place == right) std::swap(taken.dividend, other);
    return on_decimals<Operation>.small(taken.dividend, other);
}

template <typename Operation, ratio_place place>
inline bool rounds_ratio(const rt_instruction* ip, frame* at) {
    ratio taken;
    std::int64_t whole, rest;
    const unsigned places = places_of<form_beside<place>>(ip);
    if (!goes_on<Operation, place>(ip, at, taken) || !is_sure(taken, places) ||
        !divide_whole(whole, rest, taken.dividend, taken.divisor, places))
        return false;
    const std::int64_t twice = 2 * rest, size = taken.divisor.digits;
    // 2 / 3 to 2 places gives 66 rest 2, and twice 2 is more than 3, so 67. 1 / 8 gives 12 rest 4,
    // exactly half of 8, and goes to settle_and_round. A negative rest moves the result down
    // instead.
    if (twice == size || twice == -size) return false;
    return shr::small_decimal::put_together(decimal_in(slot(at, ip->c)),
                                            whole + (twice > size) - (twice < -size), places);
}
// For left_of_slot both slots are settled, since either may hold a ratio, which the ordinary
// operation would misread as a number. A plain decimal passes settle_ratio unchanged.
template <typename Operation, ratio_place place, null_form null>
position settle_and_round(COB_THIS* session, const rt_instruction* ip, frame* at) {
    settle_ratio(ratio_slot<place>(ip, at));
    if constexpr (place == left_of_slot) settle_ratio(slot(at, ip->b));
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
    // The division cuts towards 0, so the rest decides: -7 / 2 gives -3 rest -1, which Int lowers
    // to -4 and Ceiling leaves at -3, while 7 / 2 gives 3 rest 1, which Ceiling raises to 4.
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
    // 7 / 2 against 3 leaves 7 - 3 * 2 = 1, and against 4 it leaves -1. As the divisor is above 0
    // the sign is right, but the size is not that of the real difference.
    return goes_on<subtraction, place>(ip, at, taken) &&
           shr::small_decimal::put_together(decimal_in(slot(at, ip->c)), taken.dividend);
}
// One slot is enough here, because compare_ratio keeps a ratio on one side only.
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
    parts left = taken.dividend, right = number;
    // With a maker, the value with all digits may differ slightly from dividend / divisor, so
    // equality proves nothing and the full operation has to choose.
    if (!multiply_short(right, taken.divisor) || !align(left, right) ||
        (taken.maker && left.digits == right.digits))
        return false;
    const bool is_number = opcode == op_min_dec ? right.digits < left.digits : right.digits > left.digits;
    // A number is kept as number / 1, so the next step finds a ratio either way. The smaller of 10
    // / 4 and 3 comes from comparing 10 with 12 and stays 10 / 4; with 2 it is 10 against 8, and 2
    // / 1 is kept.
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

template <std::uint16_t opcode, typename Operation, ratio_place place>
inline bool makes_ratio(const rt_instruction* ip, frame* at) {
    // The instruction has one record, which is written again at each run. A ratio that points to
    // it must therefore be used or settled before the instruction runs again.
    auto& made = *static_cast<made_ratio*>(ip->data);
    const shr_dec& number = number_beside<place>(ip, at);
    ratio next;
    if (!take(ratio_slot<place>(ip, at), made.from) || !goes_on<Operation, place>(ip, at, next) ||
        !is_steady<Operation>(made, number, next.dividend) ||
        std::abs(next.dividend.digits) > largest_dividend || next.divisor.digits > largest_divisor)
        return false;
    // number may refer to the slot that keep overwrites, so it is copied first.
    copy_decimal(&made.number, &number);
    next.maker = &made;
    keep(slot(at, ip->c), next);
    return true;
}
template <std::uint16_t opcode, typename Operation, ratio_place place>
position settle_and_go_on(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // keep_product makes a ratio of one operand only, so the other is an ordinary number already.
    // A constant is still found through data, because made_ratio begins with it.
    settle_ratio(ratio_slot<place>(ip, at));
    return find_operation(opcode)->run[form_beside<place>][plain](session, ip, at);
}
template <std::uint16_t opcode, typename Operation, ratio_place place>
constexpr step* make_ratio =
    small_or<makes_ratio<opcode, Operation, place>, plain, settle_and_go_on<opcode, Operation, place>>;

constexpr struct {
    std::uint16_t opcode;
    full_operation* compute;
    step *on_left[2], *on_right;  // by the form of the other operand
} products[] = {
#define PRODUCT(opcode, type, compute, on_right)                                                           \
    {                                                                                                      \
        opcode, compute,                                                                                   \
            {make_ratio<opcode, type, left_of_slot>, make_ratio<opcode, type, left_of_constant>}, on_right \
    }
    PRODUCT(op_mult_dec, multiplication, shr_dec_mul, (make_ratio<op_mult_dec, multiplication, right>)),
    PRODUCT(op_add_dec, addition, shr_dec_add, (make_ratio<op_add_dec, addition, right>)),
    PRODUCT(op_sub_dec, subtraction, shr_dec_sub, (make_ratio<op_sub_dec, subtraction, right>)),
    PRODUCT(op_div_dec, division, shr_dec_div, nullptr)
#undef PRODUCT
};

// With all digits.
shr_dec value_of(const ratio& kept) {
    // The makers are followed down to the plain quotient, and the operations are done on the way
    // back. For a / 365 * rate the quotient comes first, then compute multiplies it by rate. The
    // dividend and divisor of a ratio with a maker are not used. is_right keeps the order of the
    // operands, which matters for number - ratio.
    shr_dec value, other;
    if (const made_ratio* made = kept.maker) {
        value = value_of(made->from);
        made->compute(&value, made->is_right ? &made->number : &value,
                      made->is_right ? &value : &made->number);
    } else {
        put_together(value, kept.dividend);
        put_together(other, kept.divisor);
        shr_dec_div(&value, &value, &other);
    }
    return value;
}

template <typename Operation>
constexpr bool is_sum = std::is_same_v<Operation, addition> || std::is_same_v<Operation, subtraction>;

// What becomes of steps that end a result when one of their operands is a ratio.
constexpr struct {
    // A row is found by the address in ended, not by its content. Where on_right is null, the
    // right operand can't be a ratio: it is a constant or a divisor.
    bool is_rounded, is_sum;
    const ending_steps *ended, *on_left, *on_right;
} with_ratio[] = {
#define ROUNDED(type, on_right)                                                                          \
    {true, is_sum<type>, &of_operation<type, ending::rounded>[from_slot], &of_ratio<type, left_of_slot>, \
     on_right},                                                                                          \
    {                                                                                                    \
        true, is_sum<type>, &of_operation<type, ending::rounded>[from_instruction],                      \
            &of_ratio<type, left_of_constant>, nullptr                                                   \
    }
#define STEPS(type)                                                                                         \
    ROUNDED(type, (&of_ratio<type, right>)),                                                                \
        {false, false, &to_double_at_once<type>[from_slot], &of_double_ratio<type, left_of_slot>,           \
         &of_double_ratio<type, right>},                                                                    \
    {                                                                                                       \
        false, false, &to_double_at_once<type>[from_instruction], &of_double_ratio<type, left_of_constant>, \
            nullptr                                                                                         \
    }
    STEPS(addition), STEPS(subtraction), STEPS(multiplication), ROUNDED(division, nullptr)
#undef STEPS
#undef ROUNDED
};

// How it takes its right operand. Nothing for another operation, and for one that writes flags, too.
std::optional<operand_form> form_of(const rt_instruction& made, std::uint16_t opcode) {
    for (operand_form form : {from_slot, from_instruction})
        if (made.run == find_operation(opcode)->run[form][plain]) return form;
    return {};
}
constexpr std::uint16_t arithmetic[] = {op_add_dec, op_sub_dec, op_mult_dec, op_div_dec};
bool computes_decimal(const rt_instruction& made) {
    return std::ranges::any_of(arithmetic,
                               [&](std::uint16_t each) { return form_of(made, each).has_value(); });
}

// Whole numbers become decimals without an error.
bool converts(const rt_instruction& each) {
    static constexpr std::uint16_t conversions[] = {op_cnv_int_to_dec, op_cnv_uint_to_dec, op_cnv_long_to_dec,
                                                    op_cnv_ulong_to_dec, op_cnv_longlong_to_dec};
    return std::ranges::any_of(
        conversions, [&](std::uint16_t opcode) { return each.run == find_function(opcode)->run[plain]; });
}

// The instruction that has made the number at the place, if those behind it only make others. 0 for
// variables, which get all digits.
std::size_t maker_of(std::int32_t place, const std::vector<rt_instruction>& instructions,
                     std::size_t before) {
    const auto makes_other = [](const rt_instruction& each) {
        return is_load(each.run) || each.run == load_decimal || converts(each) || computes_decimal(each);
    };
    if (place < 0) return 0;
    // before must be at least 1, as it is lowered before the test. Loads, conversions and decimal
    // operations that write another slot are passed over. Anything else, or reaching instruction
    // 0, ends the search with 0, which callers take for none.
    while (--before > 0 && instructions[before].c != place)
        if (!makes_other(instructions[before])) return 0;
    return before;
}

// Makes ratios of what a division has made before that instruction. Those that go on before they are rounded
// need something to remember.
class ratio_finder {
  public:
    ratio_finder(std::vector<rt_instruction>& instructions, bool is_rounded)
        : instructions_(instructions), is_rounded_(is_rounded) {}
    // Tries Min and Max first, then a computation with a ratio if the result is rounded, then the
    // division itself. True means that the instruction now has a step that leaves a ratio, so the
    // caller must choose a step that can read one.
    bool keep_at(std::int32_t place, std::size_t before, bool is_summed = false) {
        const std::size_t index = maker_of(place, instructions_, before);
        return index && (keep_chosen(index) || (is_rounded_ && keep_product(index, is_summed)) ||
                         keep_quotient(index));
    }

  private:
    bool keep_quotient(std::size_t index) {
        rt_instruction& made = instructions_[index];
        const auto form = form_of(made, op_div_dec);
        if (form) made.run = *form == from_slot ? keep_ratio<from_slot> : keep_ratio<from_instruction>;
        return form.has_value();
    }
    bool keep_chosen(std::size_t index);
    bool keep_product(std::size_t index, bool is_summed);

    std::vector<rt_instruction>& instructions_;
    bool is_rounded_;
};

bool ratio_finder::keep_chosen(std::size_t index) {
    rt_instruction& made = instructions_[index];
    for (const auto& each : choices) {
        const auto form = form_of(made, each.opcode);
        if (!form) continue;
        // The right operand is tried only when the left one gives nothing, so of two quotients one
        // becomes a ratio and the other is divided as usual.
        const bool is_left = keep_at(made.a, index);
        if (!is_left && (*form != from_slot || !keep_at(made.b, index))) return false;
        made.run = is_left ? each.on_left[*form] : each.on_right;
        return true;
    }
    return false;
}

bool ratio_finder::keep_product(std::size_t index, bool is_summed) {
    rt_instruction& made = instructions_[index];
    multiply_instead(made);
    for (const auto& each : products) {
        const auto form = form_of(made, each.opcode);
        if (!form) continue;
        // Each call searches before index, so the recursion ends. It leaves is_summed false for
        // the operands: just the last computation before a sum gets the wider limit of is_steady.
        const bool is_left = keep_at(made.a, index);
        if (!is_left && (!each.on_right || *form != from_slot || !keep_at(made.b, index))) return false;
        made.run = is_left ? each.on_left[*form] : each.on_right;
        auto remembered = std::make_shared<made_ratio>();
        // The constant has to be copied before data points to the new record. The owner of the
        // code holds that record from then on, and data is a bare pointer to it.
        if (*form == from_instruction) remembered->constant = *static_cast<const shr_dec*>(made.data);
        remembered->compute = each.compute;
        remembered->is_right = !is_left;
        remembered->is_summed = is_summed;
        made.data = remembered.get();
        instructions_.front().owner->ratios.push_back(std::move(remembered));
        return true;
    }
    return false;
}

}  // namespace

// Does nothing to a plain decimal, so it may be called for an operand that is perhaps no ratio.
// taken is a copy, so the slot can be overwritten.
[[gnu::noinline]] void settle_ratio(expr_stack_slot& slot) {
    ratio taken;
    if (take(slot, taken)) decimal_in(slot) = value_of(taken);
}

// When the last instruction is a Min or Max, the computations that made its operands are ended in
// the given way, with ratios where possible. A constant has the place -1, for which maker_of finds
// nothing.
void end_chosen(std::vector<rt_instruction>& instructions, ending end_as, std::uint32_t places) {
    const std::size_t last = instructions.size() - 1;
    for (std::uint16_t opcode : {op_min_dec, op_max_dec})
        for (operand_form form : {from_slot, from_instruction}) {
            if (!is_one_of(find_operation(opcode)->run[form], instructions[last].run)) continue;
            for (std::int32_t place : {instructions[last].a, form == from_slot ? instructions[last].b : -1}) {
                const std::size_t index = maker_of(place, instructions, last);
                rt_instruction& made = instructions[index];
                if (index && computes_decimal(made))
                    made.run = take_ratio(instructions, index, end_result(made, end_as, places))->plain;
            }
        }
}

// Goes back through sums, differences and products to the makers of their operands and offers each
// to multiply_instead. A branch ends where that returns true, at another operation, or where no
// maker is found. The index falls with each call, so the recursion ends.
void allow_zeros(std::vector<rt_instruction>& instructions, std::int32_t place, std::size_t before) {
    static constexpr std::uint16_t computing[] = {op_add_dec, op_sub_dec, op_mult_dec};
    const std::size_t index = maker_of(place, instructions, before);
    rt_instruction& made = instructions[index];
    if (!index || multiply_instead(made)) return;
    for (std::uint16_t each : computing)
        for (operand_form form : {from_slot, from_instruction})
            if (is_one_of(find_operation(each)->run[form], made.run)) {
                allow_zeros(instructions, made.a, index);
                if (form == from_slot) allow_zeros(instructions, made.b, index);
            }
}

const ending_steps* take_ratio(std::vector<rt_instruction>& instructions, std::size_t index,
                               const ending_steps* ended) {
    const auto* row = std::ranges::find_if(with_ratio, [&](const auto& each) { return each.ended == ended; });
    if (row == std::end(with_ratio)) return ended;
    const rt_instruction& made = instructions[index];
    ratio_finder ratios(instructions, row->is_rounded);
    // This comes before keep_at, which puts ratio steps into run, where allow_zeros would no
    // longer recognize the operations.
    allow_zeros(instructions, made.a, index);
    if (row->on_right) allow_zeros(instructions, made.b, index);
    const bool is_left = ratios.keep_at(made.a, index, row->is_sum);
    // Both operands may be ratios only for a rounded result, because settle_and_round settles both
    // slots and settles_as_double just one. With both kept, on_left is returned, and goes_on joins
    // them.
    const bool is_right =
        row->on_right && (!is_left || row->is_rounded) && ratios.keep_at(made.b, index, row->is_sum);
    return is_left ? row->on_left : is_right ? row->on_right : ended;
}

const ending_steps* take_whole_ratio(std::vector<rt_instruction>& instructions, std::int32_t place,
                                     const function_steps& function) {
    const bool is_up = &function == find_ceiling(type_decimal);
    // The function is checked first, because keep_at changes instructions and must not do so when
    // no step here will read the ratio. The finder gets false, so no products are kept:
    // rounds_to_whole doesn't ask is_sure.
    if ((!is_up && &function != &steps_of_floor(type_decimal)) ||
        !ratio_finder(instructions, false).keep_at(place, instructions.size()))
        return nullptr;
    return is_up ? &whole_of_ratio<true> : &whole_of_ratio<false>;
}

// Gives a step whose result has to be compared with 0, in place of left with right, or null when
// neither operand can be kept as a ratio. The right one is asked only if the left one fails, which
// settle_and_subtract relies on, and not at all when it is a constant.
step* compare_ratio(std::vector<rt_instruction>& instructions, std::int32_t left, std::int32_t right,
                    operand_form form) {
    ratio_finder ratios(instructions, false);
    if (ratios.keep_at(left, instructions.size()))
        return form == from_slot ? leave_difference<left_of_slot> : leave_difference<left_of_constant>;
    return form == from_slot && ratios.keep_at(right, instructions.size())
               ? leave_difference<ratio_place::right>
               : nullptr;
}

}  // namespace engine
