/*
 * Checks how text becomes numbers and numbers become text, mostly through tables of inputs and
 * exact results. The reading table gives each text to three functions, while written() turns a
 * double into a plain string for the writing table.
 */
#include "shr/number.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <string>

namespace {

// A size below that of the real buffer tests cutting. The returned length must be that of the cut
// text, with the null right behind it.
std::string written(double value, std::uint32_t size = shr_number_text_size) {
    char16_t text[shr_number_text_size];
    const std::uint32_t length = shr_format_double(text, size, nullptr, value, shr_format_value);
    EXPECT_EQ(text[length], 0);
    return {text, text + length};
}

}  // namespace

// A text that isn't a number still yields the value of its beginning: 12abc gives 12, and 1,23
// gives 1 because a comma needs three digits after it.
TEST(Numbers, ReadsOneGrammar) {
    struct {
        const char16_t* text;
        bool is_number;
        double value;
        // Read without a detour through double, so 9007199254740993 keeps its last digit. Values
        // out of range end at the nearest limit.
        std::int64_t whole;
    } const cases[] = {
        {u"12.9", true, 12.9, 12},
        {u" -12.9\t", true, -12.9, -12},
        {u"+1,234,567.50", true, 1234567.5, 1234567},
        {u".5", true, 0.5, 0},
        {u"5.", true, 5, 5},
        {u"1e3", true, 1000, 1000},
        {u"1.5E-7", true, 1.5e-7, 0},
        {u"9007199254740993", true, 9007199254740992, 9007199254740993},
        {u"9223372036854775808", true, 9223372036854775808.0, INT64_MAX},
        {u"-1e300", true, -1e300, INT64_MIN},
        {u"1e-400", true, 0, 0},
        {u"1e999999999999", true, HUGE_VAL, INT64_MAX},
        {u"0.1000000000000000055511151231257827021181583404541015625000000001", true, 0.1, 0},
        // These aren't numbers, though some begin with one.
        {u"", false, 0, 0},
        {u"abc", false, 0, 0},
        {u"-", false, 0, 0},
        {u".", false, 0, 0},
        {u"12abc", false, 12, 12},
        {u"1,23", false, 1, 1},
        {u"0,005", false, 0, 0},
        {u"1,2345", false, 1, 1},
        {u"1234,567", false, 1234, 1234},
        {u"1 2", false, 1, 1},
        {u"2e", false, 2, 2},
        {u"--1", false, 0, 0},
        {nullptr, false, 0, 0},
    };
    for (const auto& each : cases) {
        // Only the failure message needs a text here; the functions get the null pointer itself.
        const std::u16string text = each.text ? each.text : u"";
        const std::string shown(text.begin(), text.end());
        EXPECT_EQ(shr_is_number(each.text), each.is_number) << shown;
        EXPECT_EQ(shr_text_to_double(each.text), each.value) << shown;
        EXPECT_EQ(shr_text_to_longlong(each.text), each.whole) << shown;
    }
    EXPECT_EQ(shr_text_to_long(u"3000000000"), INT32_MAX);
}

// The digits are the fewest that read back as the same double. Exponents begin at 1e21 and below
// 0.000001, and negative zero loses its sign.
TEST(Numbers, WritesShortestDigits) {
    const std::pair<double, const char*> cases[] = {
        {0.1, "0.1"},
        {-0.0, "0"},
        {1234.5, "1234.5"},
        {-1e20, "-100000000000000000000"},
        {1e21, "1e+21"},
        {1.5e-7, "1.5e-7"},
        {0.000001, "0.000001"},
        {0.1 + 0.2, "0.30000000000000004"},
        {-std::numeric_limits<double>::max(), "-1.7976931348623157e+308"},
        {-std::numeric_limits<double>::infinity(), "-Infinity"},
        {std::nan(""), "NaN"}};
    for (const auto& [value, text] : cases) EXPECT_EQ(written(value), text);
    // The size counts the closing null, so 4 leaves room for three characters.
    EXPECT_EQ(written(1234.5, 4), "123");
    EXPECT_EQ(written(1234.5, 1), "");
    char16_t text[shr_number_text_size];
    EXPECT_EQ(shr_format_longlong(text, 40, nullptr, INT64_MIN, shr_format_value), 20u);
    EXPECT_EQ(shr_format_longlong(text, 40, nullptr, 5, shr_format_null), 0u);
    shr_dec value;
    ASSERT_TRUE(shr_dec_from_string(&value, u" -1,234.50 "));
    // The decimal keeps its last zero, which makes eight characters.
    EXPECT_EQ(shr_format_decimal(text, 40, nullptr, &value, shr_format_value), 8u);
    EXPECT_EQ(std::u16string(text), u"-1234.50");
}
