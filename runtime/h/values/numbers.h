// The numbers of Quillon: where records hold them, how they are converted, and their arithmetic.
//
// The interpreter's loops and values of type any share these operations. Each takes two numbers of one type
// and knows nothing of null. Integers wrap. An operation that fails returns the error beside its value: the
// caller raises the error, and the value counts only if the run goes on.
#pragma once

#include <emmintrin.h>

#include <cmath>
#include <concepts>
#include <cstring>
#include <limits>
#include <type_traits>

#include "engine/errornumbers.h"
#include "shr/decimal.h"
#include "values/value.h"

namespace numbers {

template <typename T>
struct outcome {
    T value;
    std::uint32_t error = 0;
};

// Where a type's numbers lie: as this C++ type, in a record with these flags.
template <typename Number, std::uint16_t word>
struct storage {
    using type = Number;
    static constexpr std::uint16_t flags = word;
    static constexpr bool in_cell = word == value_word::heap;
};
template <std::uint16_t type>
struct storage_of;
template <>
struct storage_of<type_int> : storage<std::int16_t, value_word::inline16> {};
template <>
struct storage_of<type_uint> : storage<std::uint16_t, value_word::inline16> {};
template <>
struct storage_of<type_byte> : storage<std::uint8_t, value_word::inline16> {};
template <>
struct storage_of<type_long> : storage<std::int32_t, value_word::inline32> {};
template <>
struct storage_of<type_ulong> : storage<std::uint32_t, value_word::inline32> {};
template <>
struct storage_of<type_longptr> : storage<std::int64_t, value_word::inline64> {};
template <>
struct storage_of<type_longlong> : storage<std::int64_t, value_word::heap> {};
template <>
struct storage_of<type_real> : storage<float, value_word::real> {};
template <>
struct storage_of<type_double> : storage<double, value_word::heap> {};
template <>
struct storage_of<type_decimal> : storage<shr_dec, value_word::heap> {};

template <std::uint16_t type>
using number = typename storage_of<type>::type;

template <typename T>
inline constexpr T zero{};
template <>
inline constexpr shr_dec zero<shr_dec> = shr_dec_zero;

// Calls the function with the type as a compile-time constant. Returns zero if the type is no number.
template <typename Function>
inline auto visit(std::uint16_t type, Function function) {
    switch (type) {
        case type_int: return function(std::integral_constant<std::uint16_t, type_int>());
        case type_uint: return function(std::integral_constant<std::uint16_t, type_uint>());
        case type_byte: return function(std::integral_constant<std::uint16_t, type_byte>());
        case type_long: return function(std::integral_constant<std::uint16_t, type_long>());
        case type_ulong: return function(std::integral_constant<std::uint16_t, type_ulong>());
        case type_longptr: return function(std::integral_constant<std::uint16_t, type_longptr>());
        case type_longlong: return function(std::integral_constant<std::uint16_t, type_longlong>());
        case type_real: return function(std::integral_constant<std::uint16_t, type_real>());
        case type_double: return function(std::integral_constant<std::uint16_t, type_double>());
        case type_decimal: return function(std::integral_constant<std::uint16_t, type_decimal>());
        default: return decltype(function(std::integral_constant<std::uint16_t, type_int>()))();
    }
}

// Copies in halves, as decimals are written: the processor would delay a read of both halves at once.
inline void copy_decimal(void* to, const void* from) {
    std::uint64_t low, high;
    std::memcpy(&low, from, sizeof low);
    std::memcpy(&high, static_cast<const std::byte*>(from) + sizeof low, sizeof high);
    asm("" : "+r"(low), "+r"(high));
    std::memcpy(to, &low, sizeof low);
    std::memcpy(static_cast<std::byte*>(to) + sizeof low, &high, sizeof high);
}
template <typename T>
inline void copy_number(void* to, const void* from) {
    if constexpr (std::is_same_v<T, shr_dec>)
        copy_decimal(to, from);
    else
        std::memcpy(to, from, sizeof(T));
}

// The number that a record of the type holds. A null one without a cell is 0.
template <std::uint16_t type>
inline number<type> get(COB_THIS* session, const value_record& record) {
    number<type> value = zero<number<type>>;
    const void* data = &record.bits;
    if constexpr (storage_of<type>::in_cell) {
        if (record.is_null()) return value;
        bool constant = record.kind() == storage_kind::constant;
        data = constant ? ot_get_valptr(session, &record) : record.pointer<void>();
        if (!data) return value;
    }
    copy_number<number<type>>(&value, data);
    return value;
}

// Stores a number of a type without a cell. Writes the whole field, since it is soon read as a whole.
template <std::uint16_t type>
inline void put_inline(value_record& record, number<type> value) {
    if constexpr (std::is_floating_point_v<number<type>>)
        record.bits = std::bit_cast<std::uint32_t>(value);
    else
        record.bits = static_cast<std::make_unsigned_t<number<type>>>(value);
}

// Makes a stack slot hold the number, in the slot's own cell where the type needs one.
template <std::uint16_t type>
inline void put(expr_stack_slot& slot, const number<type>& value, bool null = false) {
    if constexpr (storage_of<type>::in_cell) {
        copy_number<number<type>>(slot.cell, &value);
        slot.value.set_pointer(slot.cell);
    } else {
        put_inline<type>(slot.value, value);
    }
    slot.value.flags = storage_of<type>::flags | (null ? value_flag::null : 0);
    slot.value.type = type;
    slot.flags &= ~expr_stack_slot::holds_address;
}

// Returns the low 64 bits of a number that needs more; 0 for infinity and NaN.
std::int64_t low_bits(double value);
// Rounds toward zero.
inline std::int64_t truncate(double value) {
    const std::int64_t whole = _mm_cvttsd_si64(_mm_set_sd(value));
    return whole == std::numeric_limits<std::int64_t>::min() ? low_bits(value) : whole;
}

// An integer gets the low bits that fit. A double that no decimal can hold becomes 0.
template <typename To, typename From>
inline To convert(const From& value) {
    if constexpr (std::is_same_v<To, From>) {
        return value;
    } else if constexpr (std::is_same_v<To, shr_dec>) {
        shr_dec result;
        if constexpr (std::is_same_v<From, double>)
            shr_dec_from_double(&result, value);
        else if constexpr (std::is_same_v<From, float>)
            shr_dec_from_real(&result, value);
        else
            shr_dec_from_longlong(&result, value);
        return result;
    } else if constexpr (std::is_same_v<To, double> && std::is_same_v<From, shr_dec>) {
        return shr_dec_to_double(&value);
    } else if constexpr (std::is_same_v<To, float> && std::is_same_v<From, shr_dec>) {
        return shr_dec_to_real(&value);
    } else if constexpr (std::is_same_v<From, shr_dec>) {
        return static_cast<To>(shr_dec_to_longlong(&value));
    } else if constexpr (std::floating_point<From> && std::integral<To>) {
        return static_cast<To>(truncate(value));
    } else {
        return static_cast<To>(value);
    }
}

// The number that a record of any type holds, converted. What is no number reads as 0.
template <typename To>
To read(COB_THIS* session, const value_record& record);
template <std::uint16_t type>
inline number<type> read_as(COB_THIS* session, const value_record& record) {
    return record.type == type ? get<type>(session, record) : read<number<type>>(session, record);
}

// A result that is the largest finite number counts as overflow; an infinite one does not.
template <std::floating_point T>
inline outcome<T> checked(T value) {
    return {value, value == std::numeric_limits<T>::max() ? error::overflow : 0};
}

inline outcome<shr_dec> compute(shr_dec* (*operation)(shr_dec*, const shr_dec*, const shr_dec*),
                                const shr_dec& a, const shr_dec& b) {
    outcome<shr_dec> result;
    result.error = operation(&result.value, &a, &b) ? 0 : error::overflow;
    return result;
}

template <std::integral T>
inline outcome<T> add(T a, T b) {
    return {static_cast<T>(static_cast<std::uint64_t>(a) + static_cast<std::uint64_t>(b))};
}
inline outcome<float> add(float a, float b) { return {a + b}; }
inline outcome<double> add(double a, double b) { return checked(a + b); }
inline outcome<shr_dec> add(const shr_dec& a, const shr_dec& b) { return compute(shr_dec_add, a, b); }

template <std::integral T>
inline outcome<T> subtract(T a, T b) {
    return {static_cast<T>(static_cast<std::uint64_t>(a) - static_cast<std::uint64_t>(b))};
}
inline outcome<float> subtract(float a, float b) { return {a - b}; }
inline outcome<double> subtract(double a, double b) { return checked(a - b); }
inline outcome<shr_dec> subtract(const shr_dec& a, const shr_dec& b) { return compute(shr_dec_sub, a, b); }

template <std::integral T>
inline outcome<T> multiply(T a, T b) {
    return {static_cast<T>(static_cast<std::uint64_t>(a) * static_cast<std::uint64_t>(b))};
}
inline outcome<float> multiply(float a, float b) {
    double product = double{a} * b;
    return {static_cast<float>(product), product >= std::numeric_limits<float>::max() ? error::overflow : 0};
}
inline outcome<double> multiply(double a, double b) { return checked(a * b); }
inline outcome<shr_dec> multiply(const shr_dec& a, const shr_dec& b) { return compute(shr_dec_mul, a, b); }

template <std::floating_point T>
inline outcome<T> divide(T a, T b) {
    if (b == 0) return {0, error::divide_by_zero};
    return checked(a / b);
}
// Integers are divided as doubles.
template <std::integral T>
inline outcome<double> divide(T a, T b) {
    return divide(static_cast<double>(a), static_cast<double>(b));
}
inline outcome<shr_dec> divide(const shr_dec& a, const shr_dec& b) {
    outcome<shr_dec> result = compute(shr_dec_div, a, b);
    if (result.error && shr_dec_compare(&b, &shr_dec_zero) == 0) result.error = error::divide_by_zero;
    return result;
}

// The remainder has the sign of the dividend.
template <std::integral T>
inline outcome<T> remainder(T a, T b) {
    if (b == 0) return {0, error::divide_by_zero};
    // The processor faults when the smallest integer is divided by -1.
    if (std::is_signed_v<T> && b == static_cast<T>(-1)) return {0};
    return {static_cast<T>(a % b)};
}
// Most divisors are whole numbers, for which integers are quicker than fmod, above all with large quotients.
template <std::floating_point T>
inline outcome<T> remainder(T a, T b) {
    if (b == 0) return {0, error::divide_by_zero};
    constexpr T most = std::numeric_limits<std::int32_t>::max() - 127;  // exact as a float, too
    if (a > -1 && a <= most && b > 0 && b <= most) {
        const auto dividend = static_cast<std::int32_t>(a), divisor = static_cast<std::int32_t>(b);
        if (static_cast<T>(divisor) == b)
            return {static_cast<T>(dividend % divisor) + (a - static_cast<T>(dividend))};
    }
    return {std::fmod(a, b)};
}
inline outcome<shr_dec> remainder(const shr_dec& a, const shr_dec& b) {
    if (shr_dec_compare(&b, &shr_dec_zero) == 0) return {shr_dec_zero, error::divide_by_zero};
    return compute(shr_dec_mod, a, b);
}

// Whether the base is negative and the exponent is not a whole number of 32 bits.
inline bool has_no_power(double base, double exponent) {
    return base < 0 && exponent != convert<std::int32_t>(exponent);
}

inline outcome<float> power(float base, float exponent) {
    if (has_no_power(base, exponent)) return {0, error::broken_power_of_negative};
    double result = std::pow(double{base}, double{exponent});
    if (result >= std::numeric_limits<float>::max()) return {0, error::overflow};
    return {static_cast<float>(result)};
}
inline outcome<double> power(double base, double exponent) {
    if (exponent == 2) return checked(base * base);
    if (has_no_power(base, exponent)) return {0, error::broken_power_of_negative};
    return checked(std::pow(base, exponent));
}
// Powers of whole numbers are doubles, since the exponent may be negative.
template <std::integral T>
inline outcome<double> power(T base, T exponent) {
    return power(static_cast<double>(base), static_cast<double>(exponent));
}
inline outcome<shr_dec> power(const shr_dec& base, const shr_dec& exponent) {
    if (has_no_power(shr_dec_to_double(&base), shr_dec_to_double(&exponent)))
        return {shr_dec_zero, error::broken_power_of_negative};
    return compute(shr_dec_power, base, exponent);
}

template <typename T>
inline T smaller(const T& a, const T& b) {
    return a < b ? a : b;
}
template <typename T>
inline T larger(const T& a, const T& b) {
    return a > b ? a : b;
}
inline shr_dec smaller(const shr_dec& a, const shr_dec& b) { return compute(shr_dec_min, a, b).value; }
inline shr_dec larger(const shr_dec& a, const shr_dec& b) { return compute(shr_dec_max, a, b).value; }

template <std::integral T>
inline T negate(T value) {
    return subtract(T{0}, value).value;
}
template <std::floating_point T>
inline T negate(T value) {
    return -value;
}
inline shr_dec negate(const shr_dec& value) {
    shr_dec result;
    return *shr_dec_negate(&result, &value);
}

// The smallest integer has no positive counterpart and stays as it is.
template <std::integral T>
inline T absolute(T value) {
    return std::is_signed_v<T> && value < 0 ? negate(value) : value;
}
template <std::floating_point T>
inline T absolute(T value) {
    return std::fabs(value);
}
inline shr_dec absolute(const shr_dec& value) {
    shr_dec result;
    return *shr_dec_abs(&result, &value);
}

template <std::integral T>
inline T ceiling(T value) {
    return value;
}
template <std::floating_point T>
inline T ceiling(T value) {
    return std::ceil(value);
}
inline shr_dec ceiling(const shr_dec& value) {
    shr_dec whole;
    shr_dec_truncate(&whole, &value, 0);
    return shr_dec_compare(&whole, &value) < 0 ? add(whole, convert<shr_dec>(1)).value : whole;
}

// The operations on two numbers, for templates.
struct addition {
    auto operator()(const auto& a, const auto& b) const { return add(a, b); }
};
struct subtraction {
    auto operator()(const auto& a, const auto& b) const { return subtract(a, b); }
};
struct multiplication {
    auto operator()(const auto& a, const auto& b) const { return multiply(a, b); }
};
struct division {
    auto operator()(const auto& a, const auto& b) const { return divide(a, b); }
};
struct modulus {
    auto operator()(const auto& a, const auto& b) const { return remainder(a, b); }
};
struct minimum {
    template <typename T>
    outcome<T> operator()(const T& a, const T& b) const {
        return {smaller(a, b)};
    }
};
struct maximum {
    template <typename T>
    outcome<T> operator()(const T& a, const T& b) const {
        return {larger(a, b)};
    }
};

}  // namespace numbers
