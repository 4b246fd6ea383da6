// The shortest decimal digits that stand for a floating-point number and no other; among several the nearest.
//
// The number and the borders half way to its neighbours are multiplied by a power of ten. Between the borders
// then lies at most one multiple of ten, or else some whole numbers, of which the nearest counts. Products
// are counted in quarters; their lowest bit is also set when a smaller part was cut off.
#pragma once

#include <bit>
#include <limits>

#include "shr/wide.h"

namespace shr {

// Stands for digits * 10^exponent; the digits may end with zeros.
struct real_digits {
    std::uint64_t digits;
    int exponent;
};

// The first 128 bits of powers of ten, rounded up.
class leading_bits {
  public:
    static constexpr int least = -26, most = 50;

    constexpr leading_bits() {
        constexpr int last = powers_of_ten - 1;
        for (int i = least; i < 0; ++i) all_[i - least] = reciprocals[-i] + 1;
        for (int i = 0; i <= most; ++i) {
            const u256 power =
                multiply(power_of_ten[i < last ? i : last], power_of_ten[i < last ? 0 : i - last]);
            all_[i - least] = first_bits(power, bit_length(power));
        }
    }
    constexpr u128 operator[](int power) const { return all_[power - least]; }

  private:
    u128 all_[most - least + 1]{};
};
inline constexpr leading_bits leading_bits_of_power;

inline std::uint64_t product_with(u128 power, std::uint64_t number) {
    const u128 low = u128(static_cast<std::uint64_t>(power)) * number,
               high = (power >> 64) * number + (low >> 64);
    return static_cast<std::uint64_t>(high >> 64) | (static_cast<std::uint64_t>(high) > 1);
}

// For numbers from 1e-34 to 1e34.
template <typename Float>
real_digits shortest_digits(Float number) {
    using word = std::conditional_t<sizeof(Float) == 8, std::uint64_t, std::uint32_t>;
    constexpr int fraction_bits = std::numeric_limits<Float>::digits - 1;
    constexpr word first_bit = word{1} << fraction_bits;
    const auto bits = std::bit_cast<word>(number);
    const std::uint64_t fraction = bits & (first_bit - 1), whole = fraction | first_bit;
    const int power = static_cast<int>(bits >> fraction_bits) - fraction_bits -
                      (std::numeric_limits<Float>::max_exponent - 1);
    // The neighbour below a power of two is nearer. Borders belong to even numbers.
    const bool is_odd = whole & 1, is_near = !fraction;
    const int exponent = (power * 1262611 - (is_near ? 524031 : 0)) >> 22,
              shift = power + (-exponent * 1741647 >> 19) + 1;
    const u128 factor = leading_bits_of_power[-exponent];
    const std::uint64_t quarters = product_with(factor, 4 * whole << shift),
                        lower = product_with(factor, (4 * whole - 2 + is_near) << shift) + is_odd,
                        upper = product_with(factor, (4 * whole + 2) << shift) - is_odd;
    const std::uint64_t digits = quarters / 4, shorter = digits / 10 * 10;
    const bool is_inside = lower <= 4 * shorter, is_next_inside = 4 * shorter + 40 <= upper;
    if (is_inside != is_next_inside) return {shorter + (is_next_inside ? 10 : 0), exponent};
    const bool is_below = lower <= 4 * digits, is_above = 4 * digits + 4 <= upper;
    if (is_below != is_above) return {digits + is_above, exponent};
    const std::uint64_t half = 4 * digits + 2;
    return {digits + (quarters > half || (quarters == half && (digits & 1))), exponent};
}

}  // namespace shr
