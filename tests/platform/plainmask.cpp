/*
 * Checks that the quick way of writing numbers with simple masks gives the same text as compiling
 * the mask and formatting with it. Random integers, doubles and decimals go through looks_alike,
 * where overloads of take_plain and format choose by type. Its result says whether the quick way
 * was taken, and the test counts these so that it can't pass without comparing.
 */
#include "shr/plainmask.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <random>
#include <string>

#include "shr/mask.h"
#include "shr/number.h"

namespace {

class random_numbers {
  public:
    // The shift by 0 to 63 bits yields large and small numbers alike, and keeps the sign.
    std::int64_t whole() { return static_cast<std::int64_t>(bits_()) >> bits_() % 64; }
    double real() {
        switch (bits_() % 3) {
            case 0: return static_cast<double>(whole() % 1000000) / 100;
            // Gives values such as 0.1235, which lie at or next to a tie when rounded to three
            // decimals.
            case 1: return static_cast<double>(bits_() % 1000) / 1000 + 0.0005;
            default:
                // Shifting by 11 leaves 53 bits with the sign, which a double holds exactly. The
                // exponent runs from -70 to 9.
                return std::ldexp(static_cast<double>(whole() >> 11), static_cast<int>(bits_() % 80) - 70);
        }
    }
    shr_dec decimal() {
        shr_dec made = shr_dec_zero;
        const std::uint64_t low = bits_() >> bits_() % 64, high = bits_() % 4 ? 0 : bits_();
        std::memcpy(&made, &low, sizeof low);
        std::memcpy(made.magnitude + sizeof low, &high, sizeof made.magnitude - sizeof low);
        // The lowest part is 0 to 19. 0x8000 is added to about a third of the values, but not
        // where low is zero.
        made.flags =
            static_cast<std::uint16_t>(0x200 | bits_() % 20 | (low && bits_() % 3 == 0 ? 0x8000 : 0));
        return made;
    }

  private:
    std::mt19937_64 bits_{7};
};

std::uint32_t format(char16_t* text, const char16_t* mask, std::int64_t value) {
    return shr_format_longlong(text, shr_mask_size, mask, value, shr_format_value);
}
std::uint32_t format(char16_t* text, const char16_t* mask, double value) {
    return shr_format_double(text, shr_mask_size, mask, value, shr_format_value);
}
std::uint32_t format(char16_t* text, const char16_t* mask, const shr_dec& value) {
    return shr_format_decimal(text, shr_mask_size, mask, &value, shr_format_value);
}

// Compares the quick way to write a number with the usual one. Returns false if there is no quick way.
template <typename Number>
bool looks_alike(const char16_t* mask, const Number& value) {
    char16_t compiled[shr_mask_size], expected[shr_mask_size], written[shr::plain_text_size];
    shr::plain_number number;
    if (!take_plain(number, value)) return false;
    char16_t* const end = std::end(written);
    // The text is written so that it ends at the end of the buffer, and first points to its
    // beginning. Null means that this mask or number has no quick way.
    char16_t* const first = write_plain(end, shr::find_plain_mask(mask), number, shr::plain_country);
    if (!first) return false;
    shr_format_compile_number(compiled, mask, shr_mask_size, 0, shr::plain_country);
    const std::uint32_t length = format(expected, compiled, value);
    EXPECT_EQ(std::u16string(first, end), std::u16string(expected, length));
    return true;
}

TEST(PlainMask, ShowsNumbersAsTheCompiledOneDoes) {
    random_numbers numbers;
    for (const char16_t* mask : {u"0", u"000000", u"#", u"0.00", u"#.00", u"#,##0.00", u"#,##0", u"#,###",
                                 u"0,000", u"#,###,##0.000", u"0##", u"0.000000000"}) {
        EXPECT_TRUE(shr::find_plain_mask(mask).is_plain);
        int written = 0;
        // Stops at the first difference instead of reporting thousands.
        for (int i = 0; i < 5000 && !testing::Test::HasFailure(); ++i) {
            written += looks_alike(mask, numbers.whole());
            written += looks_alike(mask, numbers.real());
            written += looks_alike(mask, numbers.decimal());
        }
        // Of the 15000 numbers tried, some may have no quick way, but more than 9000 must have
        // been compared.
        EXPECT_GT(written, 9000);
    }
}

// Near misses of the plain masks: six zeros are plain, for example, but ten aren't.
TEST(PlainMask, LeavesOthersAlone) {
    for (const char16_t* mask : {u"", u"0.00 EUR", u"0.#", u"$0.00", u"0%", u",0", u"0,,0", u"0.", u".00",
                                 u"0.0.0", u"0,0.0,", u"0;-0", u"0E+0", u"[GENERAL]", u"0000000000"})
        EXPECT_FALSE(shr::find_plain_mask(mask).is_plain)
            << std::string(mask, mask + std::char_traits<char16_t>::length(mask));
}

}  // namespace
