/*
 * Checks the decimal arithmetic, conversions and texts of the library. A table of calculations
 * drives most operations by name: run() picks the call, and outcome() turns its result, or its
 * failure, into a string to compare. Further tests cover what a table shows badly: the exact bytes
 * of zero, bits cut off by narrow integers, and records of arbitrary bytes. Two tests with random
 * numbers compare two ways to the same result, with fixed seeds so that a failure comes back on
 * the next run.
 */
#include "../folders.h"
#include "shr/decimalparts.h"

#include <gtest/gtest.h>

#include <charconv>
#include <cmath>
#include <cstring>
#include <fstream>
#include <limits>
#include <random>
#include <sstream>
#include <string>

namespace {

shr_dec decimal(const std::string& text) {
    shr_dec value;
    EXPECT_TRUE(shr_dec_from_ansi(&value, text.c_str())) << text;
    return value;
}

std::string text_of(const shr_dec& value) {
    char16_t text[shr_dec_text_size];
    const std::uint32_t length = shr_dec_to_string(text, &value);
    // The returned length doesn't count the closing zero, which must stand right behind the text.
    EXPECT_EQ(text[length], 0);
    return {text, text + length};
}

using binary = shr_dec* (*)(shr_dec*, const shr_dec*, const shr_dec*);

binary binary_of(const std::string& name) {
    if (name == "add") return shr_dec_add;
    if (name == "sub") return shr_dec_sub;
    if (name == "mul") return shr_dec_mul;
    if (name == "div") return shr_dec_div;
    if (name == "mod") return shr_dec_mod;
    // "power" and "power_about" use the same call and differ only in how the test compares. A null
    // answer tells run() that the name is not an operation on two decimals.
    return name.starts_with("power") ? shr_dec_power : nullptr;
}

std::string outcome(const shr_dec* returned, const shr_dec& result) {
    if (returned) return text_of(result);
    // A failed call must also leave zero in the result. If it leaves another value, the text names
    // it, so it can't match an expected "fail".
    return text_of(result) == "0" ? "fail" : "a failure leaves " + text_of(result);
}

std::string run(const std::string& name, const std::string& a, const std::string& b) {
    shr_dec result = shr_dec_zero;
    if (const binary call = binary_of(name)) {
        const shr_dec left = decimal(a), right = decimal(b);
        // The result is passed by reference and read inside outcome(), after the call has filled
        // it, so the order in which the arguments are evaluated doesn't matter.
        return outcome(call(&result, &left, &right), result);
    }
    if (name == "from_double") {
        const bool made = shr_dec_from_double(&result, std::strtod(a.c_str(), nullptr));
        return outcome(made ? &result : nullptr, result);
    }
    const shr_dec value = decimal(a);
    if (name == "round") return outcome(shr_dec_round(&result, &value, std::stoi(b)), result);
    if (name == "truncate") return outcome(shr_dec_truncate(&result, &value, std::stoi(b)), result);
    // From here on the answer is a plain number; b is not even parsed for this name.
    if (name == "to_longlong") return std::to_string(shr_dec_to_longlong(&value));
    // Any name not handled above ends up here as a comparison.
    const shr_dec other = decimal(b);
    return std::to_string(shr_dec_compare(&value, &other));
}

// Whether the numbers are nearly equal: whole powers get a rounding error with each multiplication.
bool about(const std::string& a, const std::string& b) {
    const shr_dec left = decimal(a), right = decimal(b);
    shr_dec difference, part;
    // The difference may be at most a tiny share of b plus a tiny fixed amount. The fixed part is
    // needed near zero, where the share itself rounds to nothing.
    shr_dec_sub(&difference, &left, &right);
    shr_dec_abs(&difference, &difference);
    shr_dec_abs(&part, &right);
    const shr_dec share = decimal("0.000000000000000000000000000001"),
                  least = decimal("0.00000000000000000000000000000001");
    shr_dec_mul(&part, &part, &share);
    shr_dec_add(&part, &part, &least);
    return shr_dec_compare(&difference, &part) <= 0;
}

}  // namespace

TEST(Decimal, AgreesWithPython) {
    std::ifstream table(test_data("/decimals.txt"));
    std::string line, name, a, b, expected;
    int lines = 0;
    for (; std::getline(table, line); lines++) {
        // A row is the name, two operands and the expected text, parted by blanks, so operations
        // with one operand need a filler for b.
        std::istringstream(line) >> name >> a >> b >> expected;
        if (name == "to_double") {
            const shr_dec value = decimal(a);
            // Compared exactly: the nearest double is wanted, not just a close one.
            EXPECT_EQ(shr_dec_to_double(&value), std::strtod(expected.c_str(), nullptr)) << line;
        } else if (name == "power_about") {
            EXPECT_TRUE(about(run(name, a, b), expected)) << line << " not " << run(name, a, b);
        } else {
            EXPECT_EQ(run(name, a, b), expected) << line;
        }
    }
    EXPECT_GT(lines, 2000);
}

TEST(Decimal, TextsOfTooManyDigitsAreRefused) {
    shr_dec value;
    // The largest number has 34 digits, so 35 are too many already, and zeros behind them must not
    // make the text acceptable again, up to 77 digits in all.
    for (const int digits : {35, 36, 38})
        for (int zeros = 0; zeros < 40; ++zeros)
            EXPECT_FALSE(
                shr_dec_from_ansi(&value, (std::string(digits, '3') + std::string(zeros, '0')).c_str()));
}

TEST(Decimal, ZeroIsOneRecord) {
    std::uint8_t bytes[16] = {};
    // Zero is all zero bytes except the last, which is 2.
    bytes[15] = 2;
    EXPECT_EQ(std::memcmp(&shr_dec_zero, bytes, 16), 0);
    const shr_dec one = decimal("1"), minus = decimal("-1");
    shr_dec sum;
    shr_dec_add(&sum, &one, &minus);
    EXPECT_EQ(std::memcmp(&sum, bytes, 16), 0);
    // There is no minus zero: negating must give the same bytes, so that equal zeros stay equal
    // under memcmp.
    shr_dec_negate(&sum, &sum);
    EXPECT_EQ(std::memcmp(&sum, bytes, 16), 0);
}

TEST(Decimal, PowersBeyondWholeExponents) {
    // Results too small become 0 (10^-40), results too large fail (0.1^-40 is 10^40). 10^33.9 is
    // about 7.9e33, just above the largest number, about 5.19e33. The exponent of -1 doesn't fit
    // in 64 bits, yet it is odd and must keep the sign.
    const char* const cases[][3] = {{"2", "0.5", "1.41421356237309505"},
                                    {"4", "0.5", "2"},
                                    {"4", "-0.5", "0.5"},
                                    {"8", "-2", "0.015625"},
                                    {"0.5", "-3", "8"},
                                    {"10", "-40", "0"},
                                    {"0.1", "-40", "fail"},
                                    {"0", "-1", "fail"},
                                    {"0", "0", "1"},
                                    {"0", "0.5", "0"},
                                    {"-4", "0.5", "fail"},
                                    {"-1", "4999999999999999999999", "-1"},
                                    {"10", "33.9", "fail"},
                                    {"1.1", "900000000000", "fail"}};
    for (const auto& [base, exponent, expected] : cases)
        EXPECT_EQ(run("power", base, exponent), expected) << base << "^" << exponent;
}

TEST(Decimal, WholeNumbersKeepTheBitsThatFit) {
    // The fraction is dropped first, then the low bits are kept. 70000 - 65536 = 4464 in 16 bits,
    // 70000 - 273 * 256 = 112 in a byte, and 1e10 - 2 * 2^32 = 1410065408 in 32 bits.
    const shr_dec big = decimal("70000.9"), huge = decimal("1e10"), minus = decimal("-1.9");
    EXPECT_EQ(shr_dec_to_int(&big), 4464);
    EXPECT_EQ(shr_dec_to_uint(&big), 4464);
    EXPECT_EQ(shr_dec_to_byte(&big), 112);
    EXPECT_EQ(shr_dec_to_long(&huge), 1410065408);
    EXPECT_EQ(shr_dec_to_ulong(&huge), 1410065408u);
    EXPECT_EQ(shr_dec_to_ulong(&minus), 0xFFFFFFFFu);
    EXPECT_EQ(shr_dec_to_int(&minus), -1);
}

TEST(Decimal, FloatingPointNumbers) {
    shr_dec value;
    EXPECT_TRUE(shr_dec_from_real(&value, 0.1f));
    // The shortest text that reads back as the same float is wanted, not its exact value, which is
    // slightly above 0.1.
    EXPECT_EQ(text_of(value), "0.1");
    EXPECT_EQ(shr_dec_to_real(&value), 0.1f);
    EXPECT_FALSE(shr_dec_from_double(&value, std::nan("")));
    EXPECT_FALSE(shr_dec_from_double(&value, -std::numeric_limits<double>::infinity()));
    // Refused numbers leave zero, not the 0.1 from before.
    EXPECT_EQ(text_of(value), "0");
}

template <typename Float>
void expect_shortest(Float number) {
    char text[64] = {};
    // Without a precision, to_chars writes the fewest digits that read back as the same number. It
    // adds no closing zero; the zeroed array and the spared last char provide it.
    std::to_chars(text, std::end(text) - 1, number, std::chars_format::scientific);
    shr_dec value, expected;
    const bool is_there = sizeof(Float) == 8 ? shr_dec_from_double(&value, number)
                                             : shr_dec_from_real(&value, static_cast<float>(number));
    // Numbers out of range must be refused both ways or neither.
    EXPECT_EQ(is_there, shr_dec_from_ansi(&expected, text));
    // Both ways give the same decimal places, also for a text such as 1.2e+5.
    EXPECT_EQ(text_of(value), text_of(expected)) << text;
}
TEST(Decimal, FloatingPointNumbersGiveTheirShortestDigits) {
    std::mt19937_64 bits(3);
    for (int i = 0; i < 100000 && !testing::Test::HasFailure(); ++i) {
        // Gives -170 to 69, so some numbers are too small or too large for a decimal.
        const int exponent = static_cast<int>(bits() % 240) - 170;
        // The first shift leaves 53 bits, as many as a double holds exactly; the second varies the
        // length down to a single bit.
        const std::uint64_t digits = bits() >> 11 >> bits() % 53;
        expect_shortest(std::ldexp(static_cast<double>(digits), exponent));
        // 53 - 29 leaves the 24 bits that a float holds exactly.
        expect_shortest(std::ldexp(static_cast<float>(digits >> 29), exponent / 2));
        expect_shortest(static_cast<double>(bits() % 100000) / static_cast<double>(1 + bits() % 1000));
    }
}

// Numbers with few digits are divided by a faster way, those with more places by long division.
TEST(Decimal, ShortNumbersAreDividedAsLongOnes) {
    std::mt19937_64 bits(5);
    const auto number = [&] {
        shr_dec made;
        // The shift keeps the sign and spreads the sizes from 64 bits down to 0 or -1, so b can be
        // zero as well.
        shr_dec_from_longlong(&made, static_cast<std::int64_t>(bits()) >> bits() % 64);
        // The low byte of the flags is the number of decimal places, here 0 to 11.
        made.flags |= bits() % 12;
        return made;
    };
    for (int i = 0; i < 100000 && !testing::Test::HasFailure(); ++i) {
        const shr_dec a = number(), b = number();
        shr_dec longer_a, longer_b, quotient, expected;
        // Thirteen more places don't change the value but make it long. The 19 digits of a 64-bit
        // number grow to 32, which still fit.
        const int more = 13;
        shr_dec_round(&longer_a, &a, (a.flags & 0xFF) + more);
        shr_dec_round(&longer_b, &b, (b.flags & 0xFF) + more);
        shr_dec_div(&quotient, &a, &b);
        shr_dec_div(&expected, &longer_a, &longer_b);
        EXPECT_EQ(text_of(quotient), text_of(expected)) << text_of(a) << " / " << text_of(b);
    }
}

// Records from files and messages may hold any bytes.
TEST(Decimal, AnyBytesCanBeRead) {
    shr_dec wild, result;
    std::memset(&wild, 0xFF, sizeof wild);
    // The digits are 2^112 - 1, all 112 bits set, and the 255 in the byte for the places is read
    // as 33.
    EXPECT_EQ(text_of(wild), "-5.192296858534827628530496329220095");
    // The results are not compared; the calls only have to return.
    for (const binary call : {shr_dec_add, shr_dec_sub, shr_dec_mul, shr_dec_div, shr_dec_mod, shr_dec_power})
        call(&result, &wild, &wild);
    shr_dec_round(&result, &wild, 4);
    EXPECT_EQ(text_of(result), "-5.1923");
    // A record can be readable without being well formed; rounding turns it into a proper one.
    EXPECT_FALSE(shr::is_decimal(wild));
    EXPECT_TRUE(shr::is_decimal(result));
}
