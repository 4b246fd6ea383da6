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

constexpr u256 divide(const u256& value, std::uint64_t by) {
    const std::uint64_t parts[4] = {
        static_cast<std::uint64_t>(value.high >> 64), static_cast<std::uint64_t>(value.high),
        static_cast<std::uint64_t>(value.low >> 64), static_cast<std::uint64_t>(value.low)};
    std::uint64_t quotient[4] = {};
    std::uint64_t rest = 0;
    for (int i = 0; i < 4; i++) {
        if (rest || parts[i]) quotient[i] = divide(u128(rest) << 64 | parts[i], by, rest);
    }
    return {u128(quotient[0]) << 64 | quotient[1], u128(quotient[2]) << 64 | quotient[3]};
}

// value / 10^digits, for up to 76 digits, rounded half away from zero.
constexpr u256 drop_digits(u256 value, int digits) {
    if (digits <= 0) return value;
    const int low = digits - 1 < 38 ? digits - 1 : 38;
    value = add(value, multiply(power_of_ten[low], power_of_ten[digits - 1 - low] * 5));
    for (; digits > 0; digits -= 19)
        value = divide(value, static_cast<std::uint64_t>(power_of_ten[digits < 19 ? digits : 19]));
    return value;
}

}  // namespace shr
