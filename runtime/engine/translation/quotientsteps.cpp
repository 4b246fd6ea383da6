// Dividing whole numbers by constants: two multiplications take less time than a division.
#include "numberoperands.h"

namespace engine {

namespace {

// The remainder comes without a division. ip->bits holds the reciprocal of ip->b as a 64-bit
// fraction; times x, with the whole part lost to overflow, it leaves the fraction of the quotient,
// and that times ip->b is the rest. For 7 and 3 the fraction is about 1/3, and three times that
// gives 1. The sign is that of x, so -7 leaves -1.
template <null_form null>
inline bool leaves_remainder(const rt_instruction* ip, frame* at) {
    const expr_stack_slot& a = slot(at, ip->a);
    std::int32_t x = number_in<type_long>(a);
    std::uint64_t fraction = ip->bits * static_cast<std::uint32_t>(numbers::absolute(x));
    auto rest = static_cast<std::int32_t>(
        static_cast<unsigned __int128>(fraction) * static_cast<std::uint32_t>(ip->b) >> 64);
    return put_outcome<type_long, null>(slot(at, ip->c), {x < 0 ? -rest : rest},
                                        null != nullable ? 0 : a.value.flags & value_flag::null);
}

// The quotient of a negative number is found among the others: it is turned round before and after. For the
// floor, -1 and 0 change places.
template <std::uint16_t type, null_form null, bool is_floor = true>
position divide_whole(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const std::int32_t a = number_in<type_long>(slot(at, ip->a)), turn = a >> 31, below = is_floor ? 0 : turn;
    // Floor of -7 / 3: a ^ turn is 6, a third of it is 2, and turned back that is -3. When
    // truncating, below is -1, so the size is 7, a third is again 2, turned back -3, and minus
    // below -2. Being unsigned, the size also holds the 2^31 of the least value.
    const std::uint32_t size = static_cast<std::uint32_t>(a ^ turn) - static_cast<std::uint32_t>(below);
    const auto whole = static_cast<std::int32_t>(static_cast<unsigned __int128>(ip->bits) * size >> 64);
    put_outcome<type, null>(slot(at, ip->c), {static_cast<numbers::number<type>>((whole ^ turn) - below)}, 0);
    NEXT(ip + 1, at);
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
    step* const becomes_double = find_function(op_cnv_long_to_double)->run[plain];
    step* const divides = find_operation(op_div_double)->run[from_instruction][plain];
    step* const multiplies = find_operation(op_mult_double)->run[from_instruction][plain];
    if (instructions.size() < 2) return false;
    rt_instruction &first = *(instructions.end() - 2), &second = instructions.back();
    // Only a power of two has an exact reciprocal as a double: times 0.25 is the same as divided
    // by 4. Other factors leave 0, which is refused below.
    const double divisor = second.run == divides                                      ? second.real
                           : second.run == multiplies && is_power_of_two(second.real) ? 1 / second.real
                                                                                      : 0;
    // The negated comparison also refuses NaN. A divisor of 1 is left out because its reciprocal,
    // 2^64, needs more than 64 bits. Both steps must work in one slot, since only the first one
    // stays.
    if (first.run != becomes_double || second.a != first.c || second.c != first.c || !(divisor >= 2) ||
        divisor > INT32_MAX || divisor != std::floor(divisor))
        return false;
    // From here on the slot gets the floor of the quotient, without a fraction: 7 / 2 gives 3, not
    // 3.5. That fits only where the fraction would be dropped anyway.
    first.run = whole_quotient(type_double, plain);
    first.bits = reciprocal(static_cast<std::uint32_t>(divisor));
    instructions.pop_back();
    return true;
}

}  // namespace engine
