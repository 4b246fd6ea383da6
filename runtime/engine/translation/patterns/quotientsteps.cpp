// Dividing whole numbers by constants: two multiplications take less time than a division. A decimal needs
// none: cents / 100 are the same digits with two places.
#include "../steps/decimaloperations.h"

namespace engine {

namespace {

// Replaces divisions of whole numbers by a constant with multiplications by a factor prepared in
// the instruction. join_quotient and join_decimal look at the last two instructions, a conversion
// to double and a division by a constant, and turn them into one: the first writes the quotient
// rounded down, the second an exact decimal. end_joined then stretches such a decimal to a fixed
// number of places. Other functions hand out the steps for remainders and whole quotients.
template <null_form null>
inline bool leaves_remainder(const rt_instruction* ip, frame* at) {
    const expr_stack_slot& a = slot(at, ip->a);
    std::int32_t x = number_in<type_long>(a);
    std::uint64_t fraction = ip->bits * static_cast<std::uint32_t>(numbers::absolute(x));
    // The low 64 bits are the fraction of the quotient, and times the divisor they give the rest.
    // With bits 2^64 / 10 rounded up and b 10, 37 leaves slightly more than 0.7 * 2^64, hence 7.
    // Rounded down, it would be just under 7 and give 6.
    auto rest = static_cast<std::int32_t>(
        static_cast<unsigned __int128>(fraction) * static_cast<std::uint32_t>(ip->b) >> 64);
    return put_outcome<type_long, null>(slot(at, ip->c), {x < 0 ? -rest : rest},
                                        null != nullable ? 0 : a.value.flags & value_flag::null);
}

// The quotient of a negative number is found among the others: for the floor all bits are turned round before
// and after, else the sign.
template <std::uint16_t type, null_form null, bool is_floor = true>
position divide_whole(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const std::int32_t a = number_in<type_long>(slot(at, ip->a)), turn = a >> 31;
    const std::uint32_t carry = is_floor ? 0 : static_cast<std::uint32_t>(a) >> 31;
    // For -7 / 2 the floor takes ~-7 = 6, 6 / 2 = 3 and ~3 = -4. Otherwise the carry of 1 makes
    // the size 7, 7 / 2 = 3 and ~3 + 1 = -3. The size is unsigned, so that of the smallest number
    // fits, too.
    const std::uint32_t size = static_cast<std::uint32_t>(a ^ turn) + carry;
    const auto whole = static_cast<std::int32_t>(static_cast<unsigned __int128>(ip->bits) * size >> 64);
    const std::int32_t quotient = (whole ^ turn) + static_cast<std::int32_t>(carry);
    put_outcome<type, null>(slot(at, ip->c), {static_cast<numbers::number<type>>(quotient)}, 0);
    NEXT(ip + 1, at);
}

// The quotient is a times the factor in the instruction, with b places.
template <std::uint16_t type, bool is_ended>
inline bool moves_point(const rt_instruction* ip, frame* at) {
    // end_joined allows no factor above INT32_MAX and join_decimal makes none above 5000, so the
    // product fits in 64 bits.
    parts number{number_in<type>(slot(at, ip->a)) * static_cast<std::int64_t>(ip->bits),
                 static_cast<unsigned>(ip->b)};
    if (!is_ended) strip_zeros(number);
    return put_together(decimal_in(slot(at, ip->c)), number);
}
template <std::uint16_t type, bool is_ended>
constexpr ending_steps moving_point = {small_or<moves_point<type, is_ended>, plain, bail_out>,
                                       small_or<moves_point<type, is_ended>, marked, bail_out>};

// steps_of_moved_point picks the row by type == type_int, so type_long must stay first.
constexpr struct {
    std::uint16_t type, to_double;
    ending_steps stripped, ended;
} whole_types[] = {
    {type_long, op_cnv_long_to_double, moving_point<type_long, false>, moving_point<type_long, true>},
    {type_int, op_cnv_int_to_double, moving_point<type_int, false>, moving_point<type_int, true>}};

// The constant that the last two instructions divide a whole number of that type by, which becomes a double
// for that. 0 when they do something else.
double divisor_of(const std::vector<rt_instruction>& instructions, std::uint16_t to_double) {
    step* const divides = find_operation(op_div_double)->run[from_instruction][plain];
    step* const multiplies = find_operation(op_mult_double)->run[from_instruction][plain];
    if (instructions.size() < 2) return 0;
    const rt_instruction &first = *(instructions.end() - 2), &second = instructions.back();
    // The division must read and write the slot of the conversion, so that dropping it leaves the
    // result in the right place.
    if (first.run != find_function(to_double)->run[plain] || second.a != first.c || second.c != first.c)
        return 0;
    return second.run == divides                                      ? second.real
           : second.run == multiplies && is_power_of_two(second.real) ? 1 / second.real
                                                                      : 0;
}

}  // namespace

step* remainder_step(null_form null) {
    constexpr step* steps[] = {step_of<leaves_remainder<nullable>, false>,
                               step_of<leaves_remainder<plain>, false>,
                               step_of<leaves_remainder<marked>, false>};
    return steps[null];
}

step* whole_quotient(std::uint16_t type, null_form null) {
    if (type == type_long)
        return null == plain ? divide_whole<type_long, plain> : divide_whole<type_long, marked>;
    return null == plain ? divide_whole<type_double, plain> : divide_whole<type_double, marked>;
}

step* truncated_quotient(null_form null) {
    return null == plain ? divide_whole<type_long, plain, false> : divide_whole<type_long, marked, false>;
}

bool join_quotient(std::vector<rt_instruction>& instructions) {
    const double divisor = divisor_of(instructions, op_cnv_long_to_double);
    // Written with !, the first test also turns away a divisor that is not a number. For 1, the
    // factor 2^64 would not fit in bits.
    if (!(divisor >= 2) || divisor > INT32_MAX || divisor != std::floor(divisor)) return false;
    instructions.pop_back();
    rt_instruction& joined = instructions.back();
    joined.run = whole_quotient(type_double, plain);
    joined.bits = reciprocal(static_cast<std::uint32_t>(divisor));
    return true;
}

const ending_steps& steps_of_moved_point(std::uint16_t type, bool is_ended) {
    const auto& steps = whole_types[type == type_int];
    return is_ended ? steps.ended : steps.stripped;
}

const ending_steps* join_decimal(std::vector<rt_instruction>& instructions) {
    constexpr int most_places = 4;
    for (const auto& each : whole_types) {
        const double divisor = divisor_of(instructions, each.to_double);
        for (int places = 1; divisor >= 2 && places <= most_places; ++places) {
            const double factor = shr::small_decimal::real_power_of_ten[places] / divisor;
            // The first whole factor is taken: for 8, 1.25 and 12.5 fail and 1000 / 8 = 125 is
            // used with 3 places, so 10 becomes 1250, that is 1.25. For 3 none is whole.
            if (factor != std::floor(factor)) continue;
            instructions.pop_back();
            rt_instruction& joined = instructions.back();
            joined.run = each.stripped.plain;
            joined.bits = static_cast<std::uint64_t>(factor);
            joined.b = places;
            return &each.stripped;
        }
    }
    return nullptr;
}

const ending_steps* end_joined(rt_instruction& made, std::uint32_t places) {
    const auto* type = std::ranges::find_if(whole_types, [&](const auto& each) {
        return made.run == each.stripped.plain || made.run == each.stripped.marked;
    });
    // With fewer places than b the unsigned difference wraps to a huge number and is refused. From
    // 3 places to 4, the factor 125 becomes 1250. Only bits and b change here, so run must come
    // from the returned steps.
    const std::uint32_t more = places - static_cast<std::uint32_t>(made.b);
    if (type == std::end(whole_types) || more > shr::small_decimal::max_scale) return nullptr;
    const std::uint64_t factor =
        made.bits * static_cast<std::uint64_t>(shr::small_decimal::power_of_ten[more]);
    if (factor > INT32_MAX) return nullptr;
    made.bits = factor;
    made.b = static_cast<std::int32_t>(places);
    return &type->ended;
}

}  // namespace engine
