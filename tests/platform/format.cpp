#include "shr/format.h"

#include <gtest/gtest.h>

#include <clocale>
#include <cmath>

#include "shr/text.h"

using shr::format;

static std::string plain(const std::u16string& text) { return {text.begin(), text.end()}; }

// Formats that C has, too, must give the same text.
TEST(Format, NumbersLookAsInC) {
    for (const char* flags : {"", "0", "-", "+", " ", "#", "#0", "-0", "+0"}) {
        for (const char* size : {"", "1", "8", "20", ".0", ".4", "8.8", "4.12", "12.4"}) {
            for (char type : std::string("diuxXo")) {
                std::string form = std::string("%") + flags + size + type;
                for (int value : {0, 1, -1, 255, INT_MIN, INT_MAX}) {
                    char expected[64];
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wformat-nonliteral"
                    snprintf(expected, sizeof expected, form.c_str(), value);
                    EXPECT_EQ(plain(format(form.c_str(), value)), expected) << form;
                }
            }
            for (char type : std::string("feEgG")) {
                if (*flags == '#') continue;
                std::string form = std::string("%") + flags + size + type;
                for (double value : {0.0, -0.0, 1.5, -1e300, 1e-9, 123456789.125, HUGE_VAL, -HUGE_VAL}) {
                    char expected[400];
                    snprintf(expected, sizeof expected, form.c_str(), value);
#pragma GCC diagnostic pop
                    EXPECT_EQ(plain(format(form.c_str(), value)), expected) << form;
                }
            }
        }
    }
}

TEST(Format, ArgumentsHaveTheSizesOfTheLanguage) {
    EXPECT_EQ(format("%ld|%lu|%lX", -1L, 0xF00000001L, 0xF0000000AL), u"-1|1|A");
    EXPECT_EQ(format("%lld %I64d %Ld %016LX", -1LL, 1LL << 40, 5LL, 0xABCDLL),
              u"-1 1099511627776 5 000000000000ABCD");
    EXPECT_EQ(format("%08.8lX-%04.4hX-%02.2hX", 0xABC, 0x1FFFF, 7), u"00000ABC-FFFF-07");
    EXPECT_EQ(format("%hd %hhu %I32u", 65535, 257, 7), u"-1 1 7");
    EXPECT_EQ(format("%p", reinterpret_cast<void*>(0xBEEF)), u"000000000000BEEF");
    EXPECT_EQ(format("%s|%S|%hs|%ls|%c", u"é€", "é€", "b", u"c", u'ü'), u"é€|é€|b|c|ü");
    EXPECT_EQ(format(u"ü%5s|%-5s|%.2s|%*d|%-*d|", u"ab", u"ab", u"abc", 4, 7, 4, 7),
              u"ü   ab|ab   |ab|   7|7   |");
    EXPECT_EQ(format("%s %S", nullptr, nullptr), u"(null) (null)");
    EXPECT_EQ(format("100%% %y %IA %", 1), u"100% %y A %");
}

TEST(Format, NeverOverrunsAndEndsWithZero) {
    char16_t buffer[8];
    for (std::size_t size = 0; size < 8; ++size) {
        std::fill_n(buffer, 8, u'~');
        std::size_t length = shr_format_args(buffer, size, "%3d%s%2000000000d", 5, u"ab", 1);
        EXPECT_EQ(length, size ? size - 1 : 0);
        if (size) {
            EXPECT_EQ(std::u16string(buffer), std::u16string(u"  5ab    ").substr(0, size - 1));
        }
        for (std::size_t i = size; i < 8; ++i) EXPECT_EQ(buffer[i], u'~');
    }
}
