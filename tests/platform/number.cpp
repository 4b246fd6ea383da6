#include "shr/number.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <string>

namespace {

std::string written(double value, std::uint32_t size = shr_number_text_size) {
    char16_t text[shr_number_text_size];
    const std::uint32_t length = shr_format_double(text, size, nullptr, value, shr_format_value);
    EXPECT_EQ(text[length], 0);
    return {text, text + length};
}

}  // namespace

TEST(Numbers, ReadsOneGrammar) {
    struct {
        const char16_t *text, *plain;
        double value;
        std::int64_t whole;
    } const cases[] = {
        {u"12.9", u"12.9", 12.9, 12},
        {u" -12.9\t", u"-12.9", -12.9, -12},
        {u"+1,234,567.50", u"1234567.50", 1234567.5, 1234567},
        {u".5", u".5", 0.5, 0},
        {u"5.", u"5.", 5, 5},
        {u"1e3", u"1e3", 1000, 1000},
        {u"1.5E-7", u"1.5E-7", 1.5e-7, 0},
        {u"9007199254740993", u"9007199254740993", 9007199254740992, 9007199254740993},
        {u"9223372036854775808", u"9223372036854775808", 9223372036854775808.0, INT64_MAX},
        {u"-1e300", u"-1e300", -1e300, INT64_MIN},
        {u"1e-400", u"1e-400", 0, 0},
        {u"1e999999999999", u"1e999999999999", HUGE_VAL, INT64_MAX},
        {u"0.1000000000000000055511151231257827021181583404541015625000000001",
         u"0.1000000000000000055511151231257827021181583404541015625000000001", 0.1, 0},
        // No numbers, but some begin with one.
        {u"", nullptr, 0, 0},
        {u"abc", nullptr, 0, 0},
        {u"-", nullptr, 0, 0},
        {u".", nullptr, 0, 0},
        {u"12abc", nullptr, 12, 12},
        {u"1,23", nullptr, 1, 1},
        {u"1,2345", nullptr, 1, 1},
        {u"1234,567", nullptr, 1234, 1234},
        {u"1 2", nullptr, 1, 1},
        {u"2e", nullptr, 2, 2},
        {u"--1", nullptr, 0, 0},
        {nullptr, nullptr, 0, 0},
    };
    for (const auto& each : cases) {
        const std::u16string text = each.text ? each.text : u"";
        const std::string shown(text.begin(), text.end());
        EXPECT_EQ(shr_is_number(each.text), each.plain != nullptr) << shown;
        EXPECT_EQ(shr_text_to_double(each.text), each.value) << shown;
        EXPECT_EQ(shr_text_to_longlong(each.text), each.whole) << shown;
        std::u16string plain = text;
        EXPECT_EQ(shr_number_text_normalize(plain.data(), plain.c_str()), each.plain != nullptr);
        EXPECT_EQ(std::u16string(plain.c_str()), each.plain ? each.plain : u"") << shown;
    }
    EXPECT_EQ(shr_text_to_long(u"3000000000"), INT32_MAX);
    EXPECT_EQ(shr_text_to_ulong(u"3000000000"), 3000000000u);
    EXPECT_EQ(shr_text_to_ulong(u"-1"), 0u);
    EXPECT_EQ(shr_text_to_uint(u"70000"), 65535);
}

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
    EXPECT_EQ(written(1234.5, 4), "123");
    EXPECT_EQ(written(1234.5, 1), "");
    char16_t text[shr_number_text_size];
    EXPECT_EQ(shr_format_longlong(text, 40, nullptr, INT64_MIN, shr_format_value), 20u);
    EXPECT_EQ(shr_format_longlong(text, 40, nullptr, 5, shr_format_null), 0u);
    shr_dec value;
    ASSERT_TRUE(shr_dec_from_string(&value, u" -1,234.50 "));
    EXPECT_EQ(shr_format_decimal(text, 40, nullptr, &value, shr_format_value), 8u);
    EXPECT_EQ(std::u16string(text), u"-1234.50");
}
