// The mathematical functions, for calls by name. Most calls never come here: the compiler writes opcodes for
// them (compiler/inlined.def), whose results keep the type of their arguments. These give doubles.
//
// What is no number counts as 0.
#include <numbers>

#include "engine/errornumbers.h"
#include "shr/smalldecimal.h"
#include "sysfunc/arguments.h"
#include "values/any.h"
#include "win/sync.h"

using namespace sysfunc;

namespace {

using outcome = numbers::outcome<double>;

// The function may give an outcome, too: its error is raised, and its value is the result all the same.
template <typename Function>
std::uint32_t give_function(COB_THIS* session, std::uint32_t count, Function function) {
    arguments given(session, count);
    double argument = given.double_number();
    if (given.has_null()) return give_null(session, type_double);
    outcome result{function(argument)};
    if (result.error) rt_error(session, result.error);
    return give_double(session, result.value);
}

// The operation takes both numbers in their common type and gives an outcome of that.
template <typename Operation>
std::uint32_t give_combined(COB_THIS* session, std::uint32_t count, Operation operation) {
    arguments given(session, count);
    const value_record *a = given.value(), *b = given.value();
    if (given.has_null()) return give_null(session, type_double);
    if (!is_number(*a) || !is_number(*b)) return give_double(session, 0);
    outcome result = numbers::visit(ot_math_type_convert(a->type, b->type), [&](auto type) {
        auto exact = operation(numbers::read_as<type>(session, *a), numbers::read_as<type>(session, *b));
        return outcome{numbers::convert<double>(exact.value), exact.error};
    });
    if (!result.error) return give_double(session, result.value);
    std::uint32_t goes_on = rt_error(session, result.error);
    give_null(session, type_double);
    return goes_on;
}

std::uint32_t give_half(COB_THIS* session, std::uint32_t count, unsigned shift) {
    arguments given(session, count);
    std::int32_t whole = given.long_number();
    if (given.has_null()) return give_number<type_int>(session, -1, true);
    return give_int(session, static_cast<std::int16_t>(whole >> shift));
}

std::uint32_t give_shortened(COB_THIS* session, std::uint32_t count,
                             shr_dec* (*shorten)(shr_dec*, const shr_dec*, int)) {
    arguments given(session, count);
    shr_dec number = given.decimal();
    int places = given.int_number();
    if (given.has_null()) return give_null(session, type_decimal);
    if (shorten == shr_dec_round && places >= 0 &&
        shr::small_decimal::round(number, number, static_cast<unsigned>(places)))
        return give_number<type_decimal>(session, number);
    if (!shorten(&number, &number, places)) return give_null(session, type_decimal);
    return give_number<type_decimal>(session, number);
}

}  // namespace

OV_SYSTEM_FUNCTION(fnAbs, give_function, [](double x) { return std::fabs(x); })
OV_SYSTEM_FUNCTION(fnCeiling, give_function, [](double x) { return std::ceil(x); })
OV_SYSTEM_FUNCTION(fnSin, give_function, [](double x) { return std::sin(x); })
OV_SYSTEM_FUNCTION(fnCos, give_function, [](double x) { return std::cos(x); })
OV_SYSTEM_FUNCTION(fnTan, give_function, [](double x) { return std::tan(x); })
OV_SYSTEM_FUNCTION(fnArcTan, give_function, [](double x) { return std::atan(x); })
OV_SYSTEM_FUNCTION(fnExp, give_function, [](double x) { return std::exp(x); })
OV_SYSTEM_FUNCTION(fnPi, give_function, [](double x) { return x * std::numbers::pi; })
OV_EXPORT std::uint32_t fnArcSin(COB_THIS* session, std::uint32_t count) {
    return give_function(session, count, [](double x) {
        return std::fabs(x) <= 1 ? outcome{std::asin(x)} : outcome{0, error::out_of_range};
    });
}
OV_EXPORT std::uint32_t fnArcCos(COB_THIS* session, std::uint32_t count) {
    return give_function(session, count, [](double x) {
        return std::fabs(x) <= 1 ? outcome{std::acos(x)} : outcome{0, error::out_of_range};
    });
}
OV_EXPORT std::uint32_t fnSqrt(COB_THIS* session, std::uint32_t count) {
    return give_function(session, count, [](double x) {
        return x >= 0 ? outcome{std::sqrt(x)} : outcome{x, error::negative_value};
    });
}
OV_EXPORT std::uint32_t fnLog(COB_THIS* session, std::uint32_t count) {
    return give_function(session, count, [](double x) {
        return x > 0 ? outcome{std::log(x)} : outcome{x, error::negative_value};
    });
}
OV_EXPORT std::uint32_t fnLogTen(COB_THIS* session, std::uint32_t count) {
    return give_function(session, count, [](double x) {
        return x > 0 ? outcome{std::log10(x)} : outcome{x, x == 0 ? 0 : error::negative_value};
    });
}

OV_SYSTEM_FUNCTION(fnMod, give_combined, [](auto a, auto b) { return numbers::remainder(a, b); })
OV_SYSTEM_FUNCTION(fnMax, give_combined,
                   [](auto a, auto b) { return numbers::outcome<decltype(a)>{numbers::larger(a, b)}; })
OV_SYSTEM_FUNCTION(fnMin, give_combined,
                   [](auto a, auto b) { return numbers::outcome<decltype(a)>{numbers::smaller(a, b)}; })

// Gives null when no double can hold the result.
OV_EXPORT std::uint32_t fnFact(COB_THIS* session, std::uint32_t count) {
    constexpr int largest = 170;
    arguments given(session, count);
    int factor = given.int_number();
    if (given.has_null() || factor > largest) return give_null(session, type_double);
    double product = 1;
    while (factor > 1) product *= factor--;
    return give_double(session, product);
}

// Gives the low 16 bits of the largest whole number that is not above the argument.
OV_EXPORT std::uint32_t fnInt(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const value_record* value = given.value();
    if (given.has_null()) return give_null(session, type_int);
    if (!is_number(*value)) return give_int(session, 0);
    bool is_whole = value->type != type_real && value->type != type_double && value->type != type_decimal;
    if (is_whole) return give_int(session, ot_get_int_value(session, value));
    return give_int(session, numbers::convert<std::int16_t>(std::floor(ot_get_double_value(session, value))));
}

OV_SYSTEM_FUNCTION(fnIntHigh, give_half, 16)
OV_SYSTEM_FUNCTION(fnIntLow, give_half, 0)

OV_EXPORT std::uint32_t fnSign(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    double number = given.double_number();
    if (given.has_null()) return give_null(session, type_int);
    return give_int(session, static_cast<std::int16_t>((number > 0) - (number < 0)));
}

OV_SYSTEM_FUNCTION(fnRound, give_shortened, shr_dec_round)
OV_SYSTEM_FUNCTION(fnTruncate, give_shortened, shr_dec_truncate)

OV_EXPORT std::uint32_t fnRand(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    double limit = given.double_number();
    if (given.has_null()) return give_null(session, type_long);
    return give_long(
        session, ot_rand(session, numbers::convert<std::int32_t>(std::clamp<double>(limit, 0, INT32_MAX))));
}

// The seed 0 stands for the clock.
OV_EXPORT std::uint32_t fnRandomize(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::uint32_t seed = given.uint_number();
    if (!given.has_null()) ot_randomize(session, seed ? seed : GetTickCount());
    return give_number<type_int>(session, 1, given.has_null());
}
