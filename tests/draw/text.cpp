/*
 * Checks how text is measured, broken into lines, shortened, and mapped between positions and
 * pixels. The tables of sizes and line breaks use a font with letters of one width, so their
 * numbers can be worked out by counting letters. Carets, clicks and selections use a proportional
 * font and texts that mix directions of reading, where the order on the screen differs from the
 * order in memory. Positions are counts of UTF-16 units and should fall between whole letters.
 */
#include "draw/text.h"

#include <gtest/gtest.h>

#include <string>

#include "draw/textpieces.h"

namespace {

using namespace draw;

const font& mono() {
    static const auto made =
        find_font({.face = u"Courier New", .pixels = 10});  // each letter is 6 wide, a line 11 high
    return *made;
}
// Letters of differing widths, for the tests in which a position can't be had by multiplying.
const font& sans() {
    static const auto made = find_font({.face = u"Arial", .pixels = 12});
    return *made;
}

TEST(Text, Measures) {
    // Width 0 sets no limit. A break in a `single` line takes one letter's room: 7 * 6 = 42.
    // Hidden marks turn "&Save && go" into the 9 letters of "Save & go", 54 wide. With tabs of 40,
    // "b" starts at 40 and ends at 46. Spaces at the end of a wrapped line don't count, so "one
    // two " is 42 wide. A word of 12 letters in a width of 30 breaks into 5, 5 and 2, and even a
    // width of 1 gets one letter per line.
    const struct {
        const char16_t* text;
        text_options options;
        int width;
        size room;
    } cases[] = {
        {u"", {}, 0, {0, 11}},
        {u"four", {}, 0, {24, 11}},
        {u"one\r\ntwo2\nx", {}, 0, {24, 33}},
        {u"one\r\ntwo", {.single = true}, 0, {42, 11}},
        {u"&Save && go", {}, 0, {66, 11}},
        {u"&Save && go", {.marks = ampersands::hidden}, 0, {54, 11}},
        {u"end&", {.marks = ampersands::underlined}, 0, {18, 11}},
        {u"a\tb", {.tab = 40}, 0, {46, 11}},
        {u"one two three", {.wrap = true}, 45, {42, 22}},
        {u"one two three", {.wrap = true}, 0, {78, 11}},
        {u"one two   ", {.wrap = true}, 42, {42, 11}},
        {u"overlongword", {.wrap = true}, 30, {30, 33}},
        {u"a", {.wrap = true}, 1, {6, 11}},
    };
    for (const auto& [text, options, width, room] : cases) {
        const size found = measure(mono(), text, options, width);
        EXPECT_EQ(found.width, room.width) << testing::PrintToString(std::u16string(text));
        EXPECT_EQ(found.height, room.height) << testing::PrintToString(std::u16string(text));
    }
}

TEST(Text, TellsThatItIsCut) {
    // The area is 60 wide, which is 10 letters, the "…" included. A cut number must show the mark,
    // or "1.234,56" could be read as 1.23. Lines that don't fit the height are left out, and the
    // last one shown takes the mark, even if it's short itself.
    const struct {
        const char16_t* text;
        int height;
        std::u16string shown;
    } cases[] = {
        {u"Sum: 1.234,56 EUR", 11, u"Sum: 1.23…|"},
        {u"1234567890123456", 11, u"123456789…|"},
        {u"one two three four", 22, u"one two |three four|"},
        {u"one two three four five", 22, u"one two |three fou…|"},
        {u"one\ntwo", 12, u"one…|"},
        {u"one\ntwo", 21, u"one|two|"},  // the second line lacks only one of its 11 pixels
    };
    for (const auto& [text, height, shown] : cases) {
        std::u16string found;
        // The "|" after each piece makes the ends of the lines visible in the text that is
        // compared.
        lay_out({0, 0, 60, height}, text, mono(), {.wrap = true, .too_long = shorten::end},
                [&](const text_piece& piece) { found.append(piece.text).append(u"|"); });
        EXPECT_EQ(found, shown);
    }
}

TEST(Text, BreaksLines) {
    // Spaces stay with the line they end, though they may stick out: "well-known" needs 60 of the
    // 62 pixels and its space goes beyond. Leading spaces form a line of their own when the word
    // doesn't fit behind them: 8 * 6 = 48 is more than 45. "\r" alone breaks a line too, and a
    // break at the very end leaves an empty last line.
    const struct {
        const char16_t* text;
        int width;
        std::vector<std::u16string> lines;
    } cases[] = {
        {u"one two three", 45, {u"one two ", u"three"}},
        {u"one\n\ntwo\r", 45, {u"one", u"", u"two", u""}},
        {u"  spaces first", 45, {u"  ", u"spaces ", u"first"}},
        {u"well-known words", 62, {u"well-known ", u"words"}},
        {u"漢字漢字漢字", 15, {u"漢字", u"漢字", u"漢字"}},
    };
    for (const auto& [text, width, expected] : cases) {
        std::vector<std::u16string> lines;
        const std::u16string_view whole(text);
        // A line is given as a place in the whole text, without the characters that break it.
        for (const text_line& line : break_lines(mono(), whole, {.wrap = true}, width))
            lines.emplace_back(whole.substr(line.begin, line.length));
        EXPECT_EQ(lines, expected) << testing::PrintToString(std::u16string(text));
    }
}

// A click where a caret is drawn finds its position again, in both directions of reading.
TEST(Text, CaretAndClickAgree) {
    for (const char16_t* text : {u"Customer", u"a\tb\tc", u"שלום", u"abc שלום def", u"Ä\u0308x", u"x😀y", u""})
        for (const bool right_to_left : {false, true}) {
            const std::u16string_view line(text);
            const text_options options{.right_to_left = right_to_left};
            // The loop has no condition, because the position behind the last letter must be
            // checked too, and for an empty text it is the only one.
            for (std::size_t at = 0;; at = next_letter(line, at)) {
                const int x = caret_at(sans(), line, at, options);
                // Places on the screen are compared and not positions: where the direction
                // changes, two positions can share one x.
                EXPECT_EQ(caret_at(sans(), line, position_at(sans(), line, x, options), options), x)
                    << testing::PrintToString(std::u16string(line)) << " at " << at;
                if (at == line.size()) break;
            }
        }
    EXPECT_EQ(position_at(sans(), u"Customer", 1000), 8U);
    // This text is too long for the cache of shaped texts.
    const std::u16string page(2000, u'ש');
    // The text reads from right to left, so a click left of it finds its end. For "Customer"
    // below, the same side is the start.
    EXPECT_EQ(position_at(sans(), page, -1), page.size());
    EXPECT_EQ(spans_of(sans(), page, 0, page.size()).size(), 1U);
    EXPECT_EQ(position_at(sans(), u"Customer", -5), 0U);
}

TEST(Text, SelectionFollowsTheLetters) {
    // In memory the Hebrew letters follow the space as 3 to 6; on the screen letter 3 stands at
    // the far right.
    const std::u16string_view line = u"ab שלום";
    const int start = sans().width(u"ab "), end = sans().width(line);
    const auto spans = spans_of(sans(), line, 1, 5);  // b, the space, and the two letters at the right
    ASSERT_EQ(spans.size(), 2U);
    EXPECT_EQ(spans[0].left, sans().width(u"a"));
    EXPECT_EQ(spans[0].right, start);
    // The two letters not selected lie between the spans, so the second one can't begin where the
    // first one ends.
    EXPECT_GT(spans[1].left, start);
    EXPECT_EQ(spans[1].right, end);
}

TEST(Text, StepsOverWholeLetters) {
    // The emoji takes 2 units, "e" and its accent 2, the line break 2, and the family 8: three
    // emojis of 2 and two joiners. None of these may be split.
    const std::u16string_view text = u"a😀e\u0301\r\n👨‍👩‍👧.";
    std::vector<std::size_t> forward, backward;
    // Both loops collect the ends of letters, without 0. The one going back notes a position
    // before it steps and puts it in front, so both lists rise.
    for (std::size_t at = 0; at < text.size();) forward.push_back(at = next_letter(text, at));
    for (std::size_t at = text.size(); at > 0; at = previous_letter(text, at))
        backward.insert(backward.begin(), at);
    EXPECT_EQ(forward, (std::vector<std::size_t>{1, 3, 5, 7, 15, 16}));
    EXPECT_EQ(backward, forward);
}

}  // namespace
