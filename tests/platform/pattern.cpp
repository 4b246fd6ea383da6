/*
 * Compares the pattern matcher with POSIX extended regular expressions on random patterns and
 * short texts. The fixed seed makes a failure repeatable.
 */
#include "shr/pattern.h"

#include <gtest/gtest.h>
#include <regex.h>

#include <random>
#include <string>
#include <vector>

namespace {

TEST(Pattern, MatchesAsRegularExpressionsDo) {
    const char* items[] = {"a", "b", "c", ".", "[ab]", "[^a]", "[b-c]", "\\."};
    // The empty entry stands twice, so two of five items on average aren't repeated.
    const char* repetitions[] = {"", "", "*", "+", "?"};
    std::mt19937 random(1);
    for (int round = 0; round < 2000; ++round) {
        std::string pattern = random() % 2 ? "^" : "";
        for (auto left = random() % 6; left; --left)
            (pattern += items[random() % std::size(items)]) += repetitions[random() % std::size(repetitions)];
        if (random() % 2) pattern += '$';
        const std::u16string wide(pattern.begin(), pattern.end());
        std::vector<char16_t> compiled;
        // The buffer starts empty and grows by one element, so each size that is too small must be
        // refused. The size that finally fits is the exact need, which shr_pattern_size has to
        // cover.
        while (shr_pattern_compile(compiled.data(), wide.c_str(), compiled.size()) == shr_pattern_no_room)
            compiled = std::vector<char16_t>(compiled.size() + 1);
        ASSERT_LE(compiled.size(), shr_pattern_size(wide.size())) << pattern;
        regex_t expression;
        ASSERT_EQ(regcomp(&expression, pattern.c_str(), REG_EXTENDED | REG_NOSUB), 0) << pattern;
        for (int each = 0; each < 10; ++each) {
            std::string text(random() % 7, ' ');
            for (char& letter : text) letter = "abc."[random() % 4];
            ASSERT_EQ(shr_pattern_match(std::u16string(text.begin(), text.end()).c_str(), compiled.data()),
                      regexec(&expression, text.c_str(), 0, nullptr, 0) == 0)
                << text << " " << pattern;
        }
        regfree(&expression);
    }
}

}  // namespace
