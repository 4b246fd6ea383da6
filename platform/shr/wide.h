// Whole numbers of 128 and 256 bits and powers of ten, for the decimals.
#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <type_traits>

namespace shr {

using u128 = unsigned __int128;

struct u256 {
    u128 high;
    u128 low;
};

constexpr int powers_of_ten = 39;
inline constexpr std::array<u128, powers_of_ten> power_of_ten = [] {
    std::array<u128, powers_of_ten> table{};
    u128 power = 1;
    for (u128& entry : table) {
        entry = power;
        power *= 10;
    }
    return table;
}();

constexpr int bit_length(u128 value) {
    const auto high = static_cast<std::uint64_t>(value >> 64);
    return high ? 128 - std::countl_zero(high) : 64 - std::countl_zero(static_cast<std::uint64_t>(value));
}
constexpr int bit_length(const u256& value) {
    return value.high ? 128 + bit_length(value.high) : bit_length(value.low);
}

constexpr u256 multiply(u128 a, u128 b) {
    const auto a0 = static_cast<std::uint64_t>(a), a1 = static_cast<std::uint64_t>(a >> 64);
    const auto b0 = static_cast<std::uint64_t>(b), b1 = static_cast<std::uint64_t>(b >> 64);
    const u128 low = u128(a0) * b0;
    const u128 left = u128(a1) * b0 + static_cast<std::uint64_t>(low >> 64);
    const u128 right = u128(a0) * b1 + static_cast<std::uint64_t>(left);
    return {u128(a1) * b1 + (left >> 64) + (right >> 64), right << 64 | static_cast<std::uint64_t>(low)};
}

constexpr u256 add(const u256& a, const u256& b) {
    const u128 low = a.low + b.low;
    return {a.high + b.high + (low < a.low), low};
}

constexpr u256 subtract(const u256& a, const u256& b) {
    return {a.high - b.high - (a.low < b.low), a.low - b.low};
}

constexpr bool less(const u256& a, const u256& b) {
    return a.high != b.high ? a.high < b.high : a.low < b.low;
}

// The processor divides 128 bits by 64, as long as the quotient fits 64, too.
constexpr std::uint64_t divide(u128 value, std::uint64_t by, std::uint64_t& rest) {
    if (std::is_constant_evaluated()) {
        rest = static_cast<std::uint64_t>(value % by);
        return static_cast<std::uint64_t>(value / by);
    }
    auto low = static_cast<std::uint64_t>(value), high = static_cast<std::uint64_t>(value >> 64);
    asm("divq %2" : "+a"(low), "+d"(high) : "r"(by) : "cc");
    rest = high;
    return low;
}

// Returns the next 64 bits of a long division by a number whose highest bit is set. `rest` must be below that
// number.
constexpr std::uint64_t divide_on(u128& rest, std::uint64_t next, u128 by) {
    const auto high = static_cast<std::uint64_t>(by >> 64), low = static_cast<std::uint64_t>(by);
    // Dividing by the upper half of the divisor gives a quotient that is up to two too large.
    std::uint64_t quotient = ~std::uint64_t{0};
    u128 over = 0;
    if (rest >> 64 < high) {
        std::uint64_t small = 0;
        quotient = divide(rest, high, small);
        over = small;
    } else {
        over = rest - u128(quotient) * high;
    }
    for (; !(over >> 64) && u128(quotient) * low > (over << 64 | next); over += high) --quotient;
    rest = (rest << 64 | next) - quotient * by;
    return quotient;
}

// The quotient must fit 128 bits: value.high is below the divisor.
constexpr u128 divide(const u256& value, u128 by, u128& rest) {
    if (!(by >> 64)) {
        const auto divisor = static_cast<std::uint64_t>(by);
        std::uint64_t left = 0;
        const u128 upper = divide(value.high << 64 | value.low >> 64, divisor, left);
        const std::uint64_t lower =
            divide(u128(left) << 64 | static_cast<std::uint64_t>(value.low), divisor, left);
        rest = left;
        return upper << 64 | lower;
    }
    const int shift = 128 - bit_length(by);
    by <<= shift;
    rest = value.high << shift | value.low >> 1 >> (127 - shift);
    const u128 low = value.low << shift, upper = divide_on(rest, static_cast<std::uint64_t>(low >> 64), by);
    const std::uint64_t lower = divide_on(rest, static_cast<std::uint64_t>(low), by);
    rest >>= shift;
    return upper << 64 | lower;
}

inline constexpr std::array<std::uint8_t, powers_of_ten> length_of_power = [] {
    std::array<std::uint8_t, powers_of_ten> table{};
    for (int i = 0; i < powers_of_ten; ++i) table[i] = static_cast<std::uint8_t>(bit_length(power_of_ten[i]));
    return table;
}();

// The reciprocals of 10, 100 ...: 2^(127 + bits of the power) / power.
inline constexpr std::array<u128, powers_of_ten> reciprocals = [] {
    std::array<u128, powers_of_ten> table{};
    u128 rest = 0;
    for (int i = 1; i < powers_of_ten; ++i)
        table[i] = divide({u128(1) << (bit_length(power_of_ten[i]) - 1), 0}, power_of_ten[i], rest);
    return table;
}();

// Returns the first 128 bits, from the highest bit that is set. The value must not be 0.
constexpr u128 first_bits(const u256& value, int length) {
    if (length <= 128) return value.low << (128 - length);
    return value.high << (256 - length) | value.low >> 1 >> (length - 129);
}

// Returns value / 10^digits, rounded half up. `digits` is from 1 to 38, and the result must fit 128 bits.
// `first` are the first_bits of the value, `length` is its bit_length. Inline, since 256 bits passed in
// memory stall the processor.
[[gnu::always_inline]] constexpr u128 drop_digits(const u256& value, u128 first, int length, int digits) {
    // The first bits give the quotient and some bits of its fraction, which settle all but halves.
    constexpr int enough = 4, least = 2;
    const u128 power = power_of_ten[digits];
    const int bits = bit_length(power), further = 127 + bits - length;
    if (further >= enough && further < 64) {
        const u128 half = u128(1) << (further - 1), sum = multiply(first, reciprocals[digits]).high + half;
        if ((sum & (2 * half - 1)) < 2 * half - 1 - least) return sum >> further;
    }
    const u128 upper = value.high << (129 - bits) | value.low >> (bits - 1);
    u128 left = multiply(upper, reciprocals[digits]).high, dropped = value.low - left * power;
    for (; dropped >= power; dropped -= power) ++left;
    return left + (dropped >= power - dropped);
}

}  // namespace shr
