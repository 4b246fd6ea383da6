/*
 * Saves strokes and loads them again in every mix of four formats and three compressions, then
 * gives the loader hand-written InkML and damaged files. Loading tells failure from an empty
 * result: a file without ink gives an empty list, a damaged one gives no list. The last test goes
 * the other way and draws ink over a background into pictures, which are read back and checked at
 * single pixels.
 */
#include "ink/files.h"

#include <gtest/gtest.h>

#include "shr/base64.h"
#include "strokes.h"

namespace {

using namespace ink;
using tests::line;

std::vector<stroke> sample() {
    const pen marker{{255, 200, 0}, 400, 1200, pen_tip::rectangular, 128, false, true};
    std::vector<point> curve;
    // The jagged curve makes the steps between points change sign, while pressure rises evenly.
    // For i = 2 the point is 1040, 1920 with pressure 320; the last pressure is 199 * 160 = 31840.
    for (int i = 0; i < 200; ++i) curve.push_back({1000 + i * 20, 2000 + i * i / 10 - 40 * (i % 3), i * 160});
    return {stroke(curve, {}, 1767225600123, 840), line({{-50, 700}, {3000, 900}}, marker),
            line({{500, 500}}), stroke({{7, 8, 9}}, marker, 1767225600100)};
}

TEST(InkFiles, ComeBackEqual) {
    const std::vector<stroke> ink = sample();
    for (const auto as : {format::xml, format::xml_base64, format::png, format::png_base64})
        for (const auto how : {compression::plain, compression::small, compression::none}) {
            const std::string file = save(ink, as, how);
            EXPECT_EQ(load(file), ink) << int(as) << " " << int(how);
        }
    EXPECT_LT(save(ink, format::xml, compression::small).size(), save(ink).size() * 3 / 4);
    EXPECT_EQ(save({}), "");
    EXPECT_EQ(load(""), std::vector<stroke>());
    // Even a picture without strokes is a real file, and it loads as an empty list.
    EXPECT_EQ(load(save({}, format::png)), std::vector<stroke>());
}

// A failed load and a file without strokes both give no points here, so a case that expects points
// fails its comparison instead of reading a stroke that isn't there.
std::vector<point> first_trace(const std::string& document) {
    const auto read = load(document);
    if (!read || read->empty()) return {};
    const auto points = read->front().points();
    return {points.begin(), points.end()};
}

TEST(InkFiles, TakeWhatOthersWrite) {
    const std::string head = "<ink:ink xmlns:ink='http://www.w3.org/2003/InkML'>", tail = "</ink:ink>";
    // Y comes before X and each has its own unit, so values must be assigned by channel name. The
    // trace "2 1 1023" is 2 mm down and 1 inch across, which gives x 2540 and y 200 in hundredths
    // of a millimetre; the full force of 1023 becomes 32767.
    const std::string millimetres =
        "<ink:traceFormat xml:id='f'><ink:channel name='Y' units='mm'/><ink:channel name='X' units='in'/>"
        "<ink:channel name='F' max='1023'/></ink:traceFormat>";
    // A single quote starts differences, a double quote differences of differences, and each
    // channel keeps its mode until another mark. In the second case x steps by 225 to 4288, then
    // by 225 + 275 = 500 to 4788, then by 500 - 445 = 55 to 4843. In the third, * repeats x, !
    // returns x to plain values and #10 is hexadecimal 16, while y still counts differences: 5 - 5
    // = 0.
    const std::vector<std::pair<std::string, std::vector<point>>> cases{
        {"<ink:trace>10 0, 9 14.4,\n 8 28</ink:trace>", {{10, 0}, {9, 14}, {8, 28}}},
        {"<ink:trace>4063 3582 9,'225'2'0,\"275\"-5\"0,-445 2 0</ink:trace>",
         {{4063, 3582}, {4288, 3584}, {4788, 3581}, {4843, 3580}}},
        {"<ink:trace>1 2,*'3,!#10-5</ink:trace>", {{1, 2}, {1, 5}, {16, 0}}},
        {"<ink:trace type='penUp'>1 2</ink:trace><ink:trace>3 4</ink:trace>", {{3, 4}}},
        {"<ink:context>" + millimetres + "</ink:context><ink:trace>2 1 1023</ink:trace>",
         {{2540, 200, 32767}}},
        {"<ink:definitions><ink:context xml:id='c'>" + millimetres +
             "</ink:context></ink:definitions><ink:traceGroup contextRef='#c'><ink:trace>2 1 0</ink:trace>"
             "</ink:traceGroup>",
         {{2540, 200, 0}}},
    };
    for (const auto& [traces, points] : cases) EXPECT_EQ(first_trace(head + traces + tail), points) << traces;
}

TEST(InkFiles, DamagedOnesAreNone) {
    const std::string picture = save(sample(), format::png), xml = save(sample());
    std::string changed = picture;
    // This needs the trace to stand uncompressed in the PNG. PNG chunks carry a checksum, so one
    // changed bit counts as damage even if the text can still be parsed.
    changed[changed.find("<trace ") + 60] ^= 1;
    for (const std::string& file :
         {changed, picture.substr(0, 200), xml.substr(0, xml.size() / 2), std::string("no ink"),
          std::string("abcd"), std::string("<html/>"), std::string("<ink><trace>1 nan</trace></ink>"),
          std::string("<ink><trace>1 99999999999</trace></ink>"), shr::to_base64(std::string(100, '\0'))})
        EXPECT_FALSE(load(file)) << file.substr(0, 40);
}

TEST(InkFiles, PicturesShowInkWherePeopleSeeIt) {
    draw::picture blue({10, 10}, {0, 0, 255});
    const std::vector<stroke> ink{
        line({{0, 529}, {2646, 529}}, {{255, 0, 0}, 212})};  // 20 pixels below the upper edge
    // An area of 100 by 50 is drawn at 200 by 100, so everything doubles: the line at pixel 20
    // appears at 40, and the blue square of 50 fills the left half.
    view shown{{100, 50}, {200, 100}, draw::white, &blue, {0, 0, 50, 50}, ink};
    for (const auto as :
         {picture_format::bmp, picture_format::png, picture_format::jpeg, picture_format::tiff}) {
        const std::string file = save_picture(shown, as);
        const auto read = draw::read_picture(std::as_bytes(std::span(file)));
        ASSERT_TRUE(read) << int(as);
        EXPECT_EQ(read->area(), (draw::size{200, 100}));
        // The limits leave room for JPEG, which doesn't keep colours exactly. Green is high only
        // on the bare white paper.
        EXPECT_GT(read->at({150, 40}).red, 240);
        EXPECT_LT(read->at({150, 40}).green, 15);
        EXPECT_GT(read->at({50, 80}).blue, 240);
        EXPECT_GT(read->at({150, 80}).green, 240);
    }
    EXPECT_TRUE(save_picture(shown, picture_format::pdf).starts_with("%PDF"));
}

}  // namespace
