// Quotients that are computed with at once: part / whole * 100, gross - gross / 1.19.
//
// Most of them don't end, and their many digits are for nothing when the result is rounded. So the division
// leaves dividend and divisor in its slot, and the next computation goes on with these. All digits would give
// the same: their error is too small to matter, unless the ratio lies exactly between two results. Then, and
// when numbers get too long, the division is done after all.
//
// balance * days / 365 * rate / 100: what is computed with a ratio stays one up to the rounding. It knows
// what it was made of, so that all of it can still be done with all digits.
#pragma once

#include "../steps/decimaloperations.h"

namespace engine {

struct made_ratio;

struct ratio {
    parts dividend, divisor;
    const made_ratio* maker = nullptr;  // null for a plain quotient
};

using full_operation = shr_dec*(shr_dec* result, const shr_dec* a, const shr_dec* b);

// Belongs to an instruction that goes on with a ratio and a number.
struct made_ratio {
    shr_dec constant;  // of the instruction, whose data this is
    ratio from;
    shr_dec number;
    full_operation* compute;
    bool is_right;   // the ratio
    bool is_summed;  // added or subtracted next, and rounded with that
};

// In the second half of the cell, with both scales and the address of the maker. No number has it.
inline constexpr std::uint64_t is_ratio = std::uint64_t{1} << 62, address_bits = 47, scale_bits = 4;

inline void keep(expr_stack_slot& slot, const ratio& kept) {
    const std::uint64_t rest = is_ratio | std::uint64_t{kept.dividend.scale} << (address_bits + scale_bits) |
                               std::uint64_t{kept.divisor.scale} << address_bits |
                               reinterpret_cast<std::uint64_t>(kept.maker);
    std::memcpy(slot.cell, &kept.dividend.digits, sizeof kept.dividend.digits);
    std::memcpy(slot.cell + sizeof rest, &rest, sizeof rest);
    slot.value.bits = static_cast<std::uint64_t>(kept.divisor.digits);
}
inline bool take(const expr_stack_slot& slot, ratio& taken) {
    constexpr unsigned any_scale = shr::small_decimal::max_scale;
    std::uint64_t rest;
    std::memcpy(&rest, slot.cell + sizeof rest, sizeof rest);
    std::memcpy(&taken.dividend.digits, slot.cell, sizeof taken.dividend.digits);
    taken.dividend.scale = static_cast<unsigned>(rest >> (address_bits + scale_bits)) & any_scale;
    taken.divisor = {static_cast<std::int64_t>(slot.value.bits),
                     static_cast<unsigned>(rest >> address_bits) & any_scale};
    taken.maker = reinterpret_cast<const made_ratio*>(rest & ((std::uint64_t{1} << address_bits) - 1));
    return rest & is_ratio;
}

// Others can't get further places.
inline bool multiply_short(parts& a, parts b) {
    return multiply(a, b) && a.scale <= shr::small_decimal::max_scale;
}

// The left one becomes the result.
template <typename Operation>
inline bool join(ratio& left, const ratio& right) {
    parts other = right.dividend;
    if constexpr (std::is_same_v<Operation, multiplication>) {
        if (!multiply_short(left.dividend, other)) return false;
    } else if (!multiply_short(left.dividend, right.divisor) || !multiply_short(other, left.divisor) ||
               !on_decimals<Operation>.small(left.dividend, other)) {
        return false;
    }
    if (right.maker) left.maker = right.maker;
    return multiply_short(left.divisor, right.divisor);
}

// What a quotient lacks must stay far below the distance of a result from the next border, which the divisor
// and the places tell. It grows with the numbers that the quotient is multiplied by.
inline constexpr unsigned most_places = 12, most_places_of_made = 6;
inline constexpr std::int64_t largest_dividend = 100'000'000'000'000'000, largest_divisor = 1'000'000'000;

inline bool is_sure(const ratio& rounded, unsigned places) {
    return rounded.maker ? places <= most_places_of_made && rounded.divisor.digits <= largest_divisor
                         : places <= most_places;
}

// By a number below 1 the error would grow, and where most of a number goes away, it stays.
//
// total += amount - amount / 1.07: nothing makes that error larger when only a sum follows. Numbers up to
// 10^10 and their quotients are right to 22 places. A border is at least 5 * 10^-22 away, since no result has
// more than 6 places and no divisor more than 15 digits.
template <typename Operation>
inline bool is_steady(const made_ratio& made, const shr_dec& number, parts result) {
    parts other;
    if (std::is_same_v<Operation, multiplication>) return true;
    if (!take_apart(number, other)) return false;
    const std::int64_t unit = shr::small_decimal::power_of_ten[other.scale];
    if (std::is_same_v<Operation, division>) return other.digits >= unit;
    constexpr std::int64_t most = 4, largest_in_sum = 10'000'000'000;
    if (made.is_summed && !made.from.maker && std::abs(other.digits) / largest_in_sum < unit) return true;
    return multiply_short(other, made.from.divisor) && align(other, result) &&
           std::abs(other.digits) / most <= std::abs(result.digits);
}

}  // namespace engine
