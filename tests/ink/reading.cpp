/*
 * Writes known text as strokes, has it read, and compares the result. The first test reads a page
 * through the callback of read_later, the others call read_text directly. The set of allowed
 * characters decides what a shape may become, and strokes that fit none of them are handed back as
 * unread.
 */
#include "ink/reading.h"

#include <gtest/gtest.h>

#include <cmath>
#include <future>
#include <sstream>

#include "strokefont.h"

namespace {

using namespace ink;

TEST(InkReading, PrintedLettersBecomeText) {
    const tests::stroke_font font;
    ASSERT_FALSE(font.empty()) << "install hershey-fonts-data";
    ASSERT_TRUE(can_read()) << "install tesseract-ocr-eng";
    const std::vector<std::string> lines{"Please send the boxes", "to the north gate, not",
                                         "before Monday morning", "The driver has a key",
                                         "Thanks for your help",  "Delivered"};
    std::vector<stroke> page;
    std::string all;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        font.write(page, lines[i], 1000, 1000 + static_cast<int>(i) * 1300, 0.02);
        all += (i ? "\n" : "") + lines[i];
    }
    std::promise<std::u16string> promise;
    // The callback fills the promise by reference, so the promise must outlive it; get() below
    // waits for the result.
    read_later(page, {}, [&promise](reading found) { promise.set_value(std::move(found.text)); });
    const std::u16string read = promise.get_future().get();
    const std::string text(read.begin(), read.end());
    EXPECT_EQ(std::count(text.begin(), text.end(), '\n'), 5);
    std::istringstream wanted(all), found(text);
    int words = 0, right = 0;
    // Words are compared by position, so one that is lost or split also spoils those after it. The
    // page has 22 words and the limit is nine tenths of them: 20 must be right, since 19 * 10 is
    // less than 198.
    for (std::string a, b; wanted >> a && found >> b; ++words) right += a == b;
    EXPECT_GE(right * 10, 22 * 9) << text;
    EXPECT_EQ(read_text({}).text, u"");

    // Where only digits are allowed, letters that look like digits are read as digits.
    std::vector<stroke> number;
    font.write(number, "1O5l", 1000, 1000);
    EXPECT_EQ(read_text(number, "0123456789").text, u"1051");
}

// Handwritten digits of a single stroke: a bar is 1, a ring is 0.
TEST(InkReading, BarsAndRingsAreDigits) {
    const auto bar = [](int x) {
        return stroke(std::vector<point>{{x + 40, 1000}, {x + 10, 1300}, {x, 1650}}, pen());
    };
    // The ring starts at its top and takes 20 steps of 0.32, together 6.4, a little more than a
    // full turn of 6.28, so its ends overlap.
    std::vector<point> round;
    for (int i = 0; i <= 20; ++i)
        round.push_back({static_cast<int>(1800 + 220 * std::sin(i * 0.32)),
                         static_cast<int>(1320 - 320 * std::cos(i * 0.32))});
    const stroke ring(round, pen());
    const std::pair<std::vector<stroke>, std::u16string_view> cases[]{
        {{bar(1000)}, u"1"}, {{bar(1000), bar(1300)}, u"11"}, {{ring}, u"0"}, {{bar(1300), ring}, u"10"}};
    for (const auto& [strokes, text] : cases) EXPECT_EQ(read_text(strokes, "0123456789").text, text);
    // The same bar is a letter when only letters are allowed.
    EXPECT_EQ(read_text(cases[0].first, "ABCDEFGHIJ").text, u"I");
    // Where 1 is not allowed, the bar stays unread, and the line below it is read alone.
    std::vector<stroke> two = cases[0].first;
    tests::stroke_font().write(two, "423", 1000, 3500);
    const reading found = read_text(two, "23456789");
    EXPECT_EQ(found.text, u"423");
    EXPECT_EQ(found.unread, cases[0].first);
}

}  // namespace
