#include "shr/smalldecimal.h"

#include <gtest/gtest.h>

#include <cmath>
#include <random>
#include <string>
#include <vector>

namespace {

namespace small = shr::small_decimal;
using enum small::rounding;

// Returns numbers near the borders: halves that are rounded, the most digits, the largest scale.
std::vector<std::string> edges() {
    std::vector<std::string> all;
    for (const char* each :
         {"0", "0.00", "1", "0.004", "0.005", "2.5", "19.99", "3037000499", "3037000500.0", "4294967296",
          "2147483648", "0.000000000000005", "0.0000000000000005", "922337203685477580.7",
          "9223372036854775807", "9223372036854775808", "4611686018427387904", "18446744073709551617"})
        all.insert(all.end(), {each, std::string("-") + each});
    return all;
}

shr_dec decimal(const std::string& text) {
    shr_dec value;
    EXPECT_TRUE(shr_dec_from_ansi(&value, text.c_str())) << text;
    return value;
}

// Gives the divisor so many decimal places that long division is used.
shr_dec* divide_at_length(shr_dec* result, const shr_dec* a, const shr_dec* b) {
    shr_dec divisor;
    shr_dec_round(&divisor, b, 18);
    return shr_dec_div(result, a, &divisor);
}

TEST(SmallDecimal, GivesTheBytesOfTheFullArithmeticOrNothing) {
    int answered = 0;
    auto check = [&](const std::string& what, const shr_dec& operand, auto quick, auto full) {
        shr_dec result = operand, expected = operand;
        if (quick(result)) full(&expected), ++answered;
        EXPECT_EQ(std::memcmp(&result, &expected, sizeof result), 0) << what;
    };
    for (const std::string& left : edges()) {
        const shr_dec a = decimal(left);
        for (unsigned places : {0, 2, 14, 15, 16, 30})
            check(
                left + " to " + std::to_string(places), a,
                [&](shr_dec& r) { return small::round(r, r, places); },
                [&](shr_dec* r) { shr_dec_round(r, r, static_cast<int>(places)); });
        for (const std::string& right : edges()) {
            const shr_dec b = decimal(right);
            for (auto [quick, full] : {std::pair{&small::compute<small::add>, &shr_dec_add},
                                       {&small::compute<small::subtract>, &shr_dec_sub},
                                       {&small::compute<small::multiply>, &shr_dec_mul},
                                       {&small::compute<small::find_remainder>, &shr_dec_mod},
                                       {&small::compute<small::raise_to>, &shr_dec_power},
                                       {&small::compute<small::divide>, &divide_at_length}})
                check(
                    left + " and " + right, a, [&, quick = quick](shr_dec& r) { return quick(r, r, b); },
                    [&, full = full](shr_dec* r) { full(r, r, &b); });
        }
    }
    EXPECT_GT(answered, 1500);
}

TEST(SmallDecimal, DividesAndEndsAsOneAfterTheOther) {
    int answered = 0;
    auto check = [&](const shr_dec& a, const shr_dec& b, unsigned places) {
        shr_dec result, expected;
        for (auto [quick, full] : {std::pair{&small::divide<rounded>, &shr_dec_round},
                                   {&small::divide<truncated>, &shr_dec_truncate}}) {
            small::parts left, right;
            if (!small::take_apart(a, left) || !small::take_apart(b, right) || !quick(left, right, places))
                return;
            small::put_together(result, left);
            ++answered;
            EXPECT_TRUE(shr_dec_div(&expected, &a, &b));
            full(&expected, &expected, static_cast<int>(places));
            EXPECT_EQ(std::memcmp(&result, &expected, sizeof result), 0);
        }
    };
    for (const std::string& left : edges())
        for (const std::string& right : edges())
            for (unsigned places : {0, 2, 7, 15}) check(decimal(left), decimal(right), places);
    std::mt19937_64 random(1);
    for (int i = 0; i < 100000; ++i) {
        shr_dec a, b;
        auto digits = [&] { return static_cast<std::int64_t>(random() >> random() % 64 >> 1); };
        small::put_together(a, digits(), random() % 10);
        small::put_together(b, i % 3 ? digits() : 1 << i % 8, random() % 10);
        check(a, b, random() % 6);
    }
    EXPECT_GT(answered, 50000);
}

TEST(SmallDecimal, GivesTheDoubleOfTheFullQuotient) {
    int answered = 0;
    std::mt19937_64 random(2);
    for (int i = 0; i < 200000; ++i) {
        const auto digits = [&](int bits) {
            return static_cast<std::int64_t>(random() >> random() % bits >> 1);
        };
        const small::parts a{i % 2 ? digits(63) : -digits(40), static_cast<unsigned>(random() % 6)},
            b{digits(63) >> 30, static_cast<unsigned>(random() % 6)};
        double quotient, product;
        shr_dec left, right, full;
        small::put_together(left, a);
        small::put_together(right, b);
        if (small::divide_to_double(quotient, a, b)) {
            ++answered;
            EXPECT_TRUE(shr_dec_div(&full, &left, &right));
            EXPECT_EQ(quotient, shr_dec_to_double(&full)) << a.digits << " " << b.digits;
        }
        if (small::to_double(product, a)) {
            EXPECT_EQ(product, shr_dec_to_double(&left));
        }
    }
    EXPECT_GT(answered, 50000);
}

// Tests the borders between two rounded results, and the doubles next to them.
TEST(SmallDecimal, EndsDoublesByTheirShortestDigits) {
    int answered = 0;
    auto check = [&](double value, unsigned places) {
        for (auto [how, full] : {std::pair{rounded, &shr_dec_round}, {truncated, &shr_dec_truncate}}) {
            small::parts ended;
            if (!(how == rounded ? small::set_places<rounded>(ended, value, places)
                                 : small::set_places<truncated>(ended, value, places)))
                return;
            ++answered;
            shr_dec result, expected;
            small::put_together(result, ended);
            shr_dec_from_double(&expected, value);
            full(&expected, &expected, static_cast<int>(places));
            EXPECT_EQ(std::memcmp(&result, &expected, sizeof result), 0) << value << " to " << places;
        }
    };
    std::mt19937_64 random(1);
    for (int i = 0; i < 200000; ++i) {
        const auto places = static_cast<unsigned>(random() % 7);
        const auto digits = static_cast<double>(random() >> random() % 60 >> 4);
        const double border = (digits + i % 2 * 0.5) / small::real_power_of_ten[places];
        for (double value : {border, std::nextafter(border, 0), std::nextafter(border, 1e300), digits / 7})
            for (double sign : {1.0, -1.0}) check(value * sign, places);
    }
    for (double value : {0.0, -0.0, 0.004, -0.004, 1e13, 1e300, 5e-324, HUGE_VAL, std::nan("")})
        for (unsigned places : {0, 2, 15, 16}) check(value, places);
    EXPECT_GT(answered, 1000000);
}

}  // namespace
