// Arithmetic of Quillon's typed numbers, for the opcodes and translated code.
//
// Each operation is a type: its function `of` takes two numbers and returns the outcome (numbers.h). A result
// is null when an operand is.
#pragma once

#include "engine/errornumbers.h"
#include "operands.h"

namespace engine {

using numbers::addition, numbers::subtraction, numbers::multiplication, numbers::division;

// Computes a power by multiplication. Returns 0 if a product is not exact, or if the power is 0.
inline double exact_power(double base, double exponent) {
    constexpr unsigned digits = std::numeric_limits<double>::digits;
    constexpr double last_exact = std::uint64_t{1} << digits;
    if (!(exponent >= 0 && exponent <= digits && std::abs(base) <= last_exact)) return 0;
    auto left = static_cast<unsigned>(exponent);
    if (left != exponent || static_cast<double>(static_cast<std::int64_t>(base)) != base) return 0;
    double result = 1;
    for (; left; left >>= 1, base *= base)
        if (left & 1) result *= base;
    return std::abs(result) <= last_exact ? result : 0;
}
inline numbers::outcome<double> power_of_doubles(double base, double exponent) {
    const double exact = exact_power(base, exponent);
    return exact == 0 ? numbers::power(base, exponent) : numbers::outcome<double>{exact};
}
struct exponentiation {
    template <typename T>
    auto operator()(const T& a, const T& b) const {
        if constexpr (std::is_integral_v<T>)  // rounded, half away from zero
            return numbers::outcome<T>{
                numbers::convert<T>(std::round(std::pow(static_cast<double>(a), static_cast<double>(b))))};
        else if constexpr (std::is_same_v<T, double>)
            return power_of_doubles(a, b);
        else
            return numbers::power(a, b);
    }
};

template <std::uint16_t type, typename Operation>
inline std::int32_t calculate(COB_THIS* session) {
    expr_stack_slot& left = operand(session, 2);
    const expr_stack_slot& right = operand(session, 1);
    using number = numbers::number<type>;
    bool null = (left.value.flags | right.value.flags) & value_flag::null;
    numbers::outcome<number> outcome{numbers::zero<number>, 0};
    if (!null || std::is_integral_v<number>)
        outcome = Operation()(number_in<type>(left), number_in<type>(right));
    std::int32_t status = outcome.error ? fail(session, outcome.error) : go_on;
    drop_numbers(session);
    numbers::put<type>(left, outcome.value, null);
    return status;
}

}  // namespace engine
