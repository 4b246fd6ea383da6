#include "shr/text.h"

#include <gtest/gtest.h>
#include <sys/mman.h>

#include <random>
#include <string>
#include <thread>
#include <vector>

#include "shr/collate.h"
#include "shr/sametext.h"
#include "shr/texthash.h"
#include "shr/textview.h"

using shr::case_rule;

namespace {

std::u16string random_text(std::mt19937& random, std::u16string_view units) {
    std::u16string text(random() % (random() % 4 ? 6 : 12), u' ');
    for (char16_t& unit : text) unit = units[random() % units.size()];
    return text;
}

std::u16string ascii() {
    std::u16string units;
    for (char16_t unit = 1; unit < 0x80; unit++) units += unit;
    return units;
}

std::string printable(const std::u16string& text) {
    std::string result;
    for (const char16_t unit : text) result += std::to_string(static_cast<int>(unit)) + " ";
    return result;
}

void compare_with_icu(const std::u16string& a, const std::u16string& b) {
    ASSERT_EQ(shr_text_compare(a.c_str(), b.c_str()),
              shr::compare_by_icu(a.c_str(), b.c_str(), case_rule::counts))
        << printable(a) << "/ " << printable(b);
    if (int equal = shr::tell_equality(a.c_str(), b.c_str()); equal != shr::undecided) {
        ASSERT_EQ(equal, !shr_text_compare(a.c_str(), b.c_str())) << printable(a) << "/ " << printable(b);
    }
    ASSERT_EQ(shr_text_compare_no_case(a.c_str(), b.c_str()),
              shr::compare_by_icu(a.c_str(), b.c_str(), case_rule::ignored))
        << printable(a) << "/ " << printable(b);
}

}  // namespace

TEST(Text, OrdersAsIcuDoes) {
    std::mt19937 random(20);
    const std::u16string all = ascii();
    for (const char16_t a : all)
        for (const char16_t b : all) compare_with_icu({a}, {b});
    // Few letters make texts that begin alike. The last set has some that change how ASCII is compared.
    const std::u16string_view alphabets[] = {all, u"aAbB", u"aA-' \u0001\t",
                                             u"aAlL.\u00B7\u0301\u00E9\u0001\u4E00"};
    for (const std::u16string_view alphabet : alphabets)
        for (int i = 0; i < 50000; i++)
            compare_with_icu(random_text(random, alphabet), random_text(random, alphabet));
}

TEST(Text, OrdersAsPeopleDo) {
    const char16_t* const ordered[] = {
        u"", u"-", u"1", u"a", u"A", u"B", u"c", u"resume", u"Resume", u"r\u00E9sum\u00E9", u"resumes"};
    for (std::size_t i = 1; i < std::size(ordered); i++) {
        EXPECT_EQ(shr_text_compare(ordered[i - 1], ordered[i]), -1) << i;
        EXPECT_EQ(shr_text_compare(ordered[i], ordered[i - 1]), 1) << i;
    }
    EXPECT_EQ(shr_text_compare_no_case(u"\u00C9A", u"\u00E9a"), 0);
    EXPECT_EQ(shr_text_compare(nullptr, u""), 0);
    EXPECT_EQ(shr_string_compare(u'a', u'B'), -1);
}

TEST(TextThreads, ShareTheOrder) {
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; i++)
        threads.emplace_back([] {
            for (int round = 0; round < 1000; round++)
                EXPECT_EQ(shr_text_compare(u"\u00E9a", u"\u00E9b"), -1);
        });
    for (std::thread& thread : threads) thread.join();
}

TEST(Text, CaseKeepsTheLength) {
    std::u16string text = u"stra\u00DFe \u00E9 \u0149 \U00010428 I";
    const std::u16string upper = u"STRA\u00DFE \u00C9 \u0149 \U00010400 I";
    EXPECT_EQ(shr_text_upper(text.data()), upper);
    EXPECT_EQ(shr_text_lower(text.data()), std::u16string_view(u"stra\u00DFe \u00E9 \u0149 \U00010428 i"));
    EXPECT_TRUE(shr_text_same_name(u"\u03A3\u00C9a", u"\u03C2\u00E9A"));
    EXPECT_FALSE(shr_text_same_name(u"a", u"ab"));
}

// std::_Hash_bytes gives both texts of the first two pairs the same hash, whatever its seed is.
TEST(Text, HashesCannotBeForeseen) {
    const std::u16string a = u"\x7fde\x89c6\x69d8\x5bde", b = u"\x7fde\x7009\x843d\xcd36";
    const shr::text_hash hash;
    EXPECT_NE(hash(a + a), hash(b + b));
    EXPECT_NE(hash(a + b), hash(b + a));
    EXPECT_NE(hash(u"abc"), hash(u"abcd"));
    EXPECT_NE(hash(u""), hash(std::u16string(1, u'\0')));
    EXPECT_EQ(hash(a + b), shr::text_hash()(a + b));
}

TEST(Text, SearchesAndTrims) {
    const char16_t* text = u"one two";
    EXPECT_EQ(shr_find_char(text, u't'), text + 4);
    EXPECT_EQ(shr_find_char(text, u'x'), nullptr);
    struct {
        const char16_t *text, *blanks, *all;
    } const cases[] = {
        {u"  a b ", u"a b", u"a b"}, {u" \t a\n ", u"\t a\n", u"a"}, {u"   ", u"", u""}, {u"", u"", u""}};
    for (const auto& each : cases) {
        EXPECT_EQ(shr::trim_left(shr::trim_right(each.text)), each.blanks);
        EXPECT_EQ(shr::trim_left(shr::trim_right(each.text, true), true), each.all);
    }
}

TEST(Text, ConvertsUtf8) {
    const std::u16string text = u"a\u00E9\u20AC\U0001F600";
    const std::string bytes = "a\xC3\xA9\xE2\x82\xAC\xF0\x9F\x98\x80";
    char encoded[16] = {};
    EXPECT_EQ(shr_wide_to_utf8(nullptr, 0, text.data(), text.size()), bytes.size());
    EXPECT_EQ(shr_wide_to_utf8(encoded, 16, text.data(), text.size()), bytes.size());
    EXPECT_EQ(encoded, bytes);
    char cut[16] = {};
    EXPECT_EQ(shr_wide_to_utf8(cut, 8, text.data(), text.size()), bytes.size());
    EXPECT_EQ(cut, bytes.substr(0, 6));
    struct {
        std::string_view bytes;
        std::u16string text;
    } const cases[] = {{bytes, text},
                       {"", u""},
                       {{"a\0b", 3}, {u'a', 0, u'b'}},
                       {"\xC3", u"\uFFFD"},
                       {"\xE2\x82x", u"\uFFFDx"},
                       {"\xC0\xAF", u"\uFFFD\uFFFD"},
                       {"\xED\xA0\x80", u"\uFFFD\uFFFD\uFFFD"},
                       {"\xF4\x90\x80\x80", u"\uFFFD\uFFFD\uFFFD\uFFFD"}};
    for (const auto& each : cases) {
        char16_t units[16] = {};
        const std::size_t length = shr_utf8_to_wide(units, 16, each.bytes.data(), each.bytes.size());
        EXPECT_EQ(std::u16string(units, length), each.text);
    }
    const char16_t broken[] = {0xD800, u'a'};
    EXPECT_EQ(shr_wide_to_utf8(encoded, 16, broken, 2), 4u);
    EXPECT_EQ(std::string(encoded, 4),
              "\xEF\xBF\xBD"
              "a");
}

TEST(Text, ConvertsCodePages) {
    std::string all;
    for (int byte = 0; byte < 256; byte++) all += static_cast<char>(byte);
    char16_t units[256];
    char back[256];
    std::size_t length = 0;
    ASSERT_TRUE(shr_code_page_to_wide(1252, units, 256, all.data(), 256, &length));
    EXPECT_EQ(length, 256u);
    EXPECT_EQ(units[0x80], 0x20AC);
    ASSERT_TRUE(shr_wide_to_code_page(1252, back, 256, units, 256, &length));
    EXPECT_EQ(std::string(back, length), all);
    ASSERT_TRUE(shr_wide_to_code_page(1252, back, 256, u"\U0001F600\u4E00", 3, &length));
    EXPECT_EQ(std::string(back, length), "??");

    struct {
        std::uint32_t page;
        std::u16string text;
        std::string bytes;
    } const cases[] = {{1251, u"\u0416", "\xC6"},  {932, u"\u3042", "\x82\xA0"},   {437, u"\u00E9", "\x82"},
                       {28592, u"\u0159", "\xF8"}, {65001, u"\u00E9", "\xC3\xA9"}, {1251, u"\u4E00", "?"}};
    for (const auto& each : cases) {
        ASSERT_TRUE(shr_wide_to_code_page(each.page, back, 256, each.text.data(), each.text.size(), &length));
        EXPECT_EQ(std::string(back, length), each.bytes) << each.page;
        ASSERT_TRUE(
            shr_code_page_to_wide(each.page, units, 256, each.bytes.data(), each.bytes.size(), &length));
        EXPECT_EQ(std::u16string(units, length), each.bytes == "?" ? u"?" : each.text) << each.page;
        ASSERT_TRUE(
            shr_code_page_to_wide(each.page, nullptr, 0, each.bytes.data(), each.bytes.size(), &length));
        EXPECT_EQ(length, 1u);
    }
    EXPECT_FALSE(shr_wide_to_code_page(77777, back, 256, u"a", 1, &length));
}

// The text may begin anywhere, and end with the last bytes that can be read.
TEST(Text, LengthReadsNoFurtherThanThePage) {
    constexpr std::size_t page = 4096;
    auto* pages = static_cast<char*>(mmap(nullptr, 2 * page, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0));
    ASSERT_EQ(mprotect(pages, page, PROT_READ | PROT_WRITE), 0);
    auto* end = reinterpret_cast<char16_t*>(pages + page);
    for (std::uint32_t length = 0; length < 40; ++length) {
        for (char16_t* text = end - length - 1; text > end - length - 10; --text) {
            std::fill(reinterpret_cast<char16_t*>(pages), end, u'\0');
            std::fill_n(text, length, char16_t{0x0100});
            EXPECT_EQ(shr_text_length(text), length);
        }
    }
    munmap(pages, 2 * page);
}
