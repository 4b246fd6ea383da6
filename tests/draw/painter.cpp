#include "draw/painter.h"

#include <gtest/gtest.h>

#include <thread>

#include "pictures.h"

namespace {

using namespace draw;

constexpr colour red{255, 0, 0}, blue{0, 0, 255};

// One letter for each pixel, row by row: w white, r red, b blue, . anything else.
std::string letters_of(const picture& from) {
    std::string all;
    for (int y = 0; y < from.area().height; ++y) {
        for (int x = 0; x < from.area().width; ++x) {
            const colour at = from.at({x, y});
            all += at == white ? 'w' : at == red ? 'r' : at == blue ? 'b' : '.';
        }
        all += '/';
    }
    return all;
}

TEST(Painter, ScopesEndInReverseOrder) {
    picture sheet({6, 3}, white);
    painter on(sheet);
    {
        const auto inside = on.clip({1, 0, 5, 2});
        const auto moved = on.move_origin({2, 1});
        EXPECT_EQ(on.clipped(), (rectangle{-1, -1, 3, 1}));
        on.fill({0, 0, 10, 10}, red);
        {
            region two({-1, -1, 0, 0});
            two.add({1, -1, 2, 0});
            const auto parts = on.clip(two);
            on.fill({-10, -10, 10, 10}, blue);
        }
    }
    on.fill({0, 2, 1, 3}, blue);
    EXPECT_EQ(letters_of(sheet), "wbwbww/wwrrrw/bwwwww/");
}

// At any scale an upright line has full colour and one thickness, and areas that touch leave no gap.
TEST(Painter, IsSharpAtAnyScale) {
    for (const double scale : {1.0, 1.25, 1.5, 1.75, 2.0, 3.0}) {
        const int side = static_cast<int>(std::ceil(40 * scale));
        picture sheet({side, side}, white);
        painter on(canvas{sheet.pixels().data(), side, side, side, scale});
        for (int i = 0; i < 40; i += 4) on.fill({i, 0, i + 4, 20}, i % 8 ? red : blue);
        on.shape(shape_kind::rectangle, {3, 23, 20, 37}, pen(red), white);
        on.lines(std::vector<point>{{25, 23}, {25, 37}, {36, 37}}, pen(blue));
        const std::string letters = letters_of(sheet);
        EXPECT_EQ(letters.find('.'), std::string::npos) << scale;
        EXPECT_EQ(letters.substr(0, letters.find('/')).find('w'), std::string::npos) << scale;
        const std::size_t row = static_cast<std::size_t>(30 * scale) * (side + 1);
        const std::string middle = letters.substr(row, side);
        const auto thick = static_cast<std::ptrdiff_t>(scale);
        EXPECT_EQ(std::count(middle.begin(), middle.end(), 'r'), 2 * thick) << scale;
        EXPECT_EQ(std::count(middle.begin(), middle.end(), 'b'), thick) << scale;
    }
}

TEST(Painter, FadesWhatIsDrawnAsAWhole) {
    picture sheet({4, 1}, white);
    painter on(sheet);
    {
        const auto faded = on.fade(50);
        // The blue hides the red below it completely.
        for (const auto& [area, ink] : {std::pair(rectangle{0, 0, 3, 1}, red), {{1, 0, 2, 1}, blue}}) {
            const auto turned = on.turn(0);
            on.fill(area, ink);
        }
    }
    const colour pink = sheet.at({0, 0}), pale = sheet.at({1, 0});
    EXPECT_NEAR(pink.green, 128, 1);
    EXPECT_EQ(pink.red, 255);
    EXPECT_NEAR(pale.red, 128, 1);
    EXPECT_EQ(pale.blue, 255);
    EXPECT_EQ(sheet.at({3, 0}), white);
}

TEST(Painter, InvertsTwiceToTheSame) {
    picture sheet({5, 5}, colour{10, 20, 30, 100});
    const std::vector<std::uint32_t> before(sheet.pixels().begin(), sheet.pixels().end());
    painter on(sheet);
    on.invert({1, 1, 4, 4});
    EXPECT_NE(sheet.at({2, 2}), sheet.at({0, 0}));
    on.invert({1, 1, 4, 4});
    EXPECT_TRUE(std::equal(before.begin(), before.end(), sheet.pixels().begin()));
}

TEST(Painter, FillsWhereAMaskSays) {
    picture mask({3, 1}, white), sheet({4, 1}, white);
    painter(mask).fill({1, 0, 2, 1}, black);
    painter on(sheet);
    on.fill_where(mask, true, {1, 0}, red);
    EXPECT_EQ(letters_of(sheet), "wwrw/");
    on.fill_where(mask, false, {1, 0}, blue);
    EXPECT_EQ(letters_of(sheet), "wbrb/");
}

TEST(Painter, PutsPictures) {
    picture four({2, 2}, red);
    painter(four).fill({1, 0, 2, 2}, blue);
    const struct {
        picture_options options;
        const char* drawn;
    } cases[] = {
        {{}, "wwww/wrbw/wrbw/wwww/"},
        {{.mirrored = true}, "wwww/wbrw/wbrw/wwww/"},
        {{.key = red}, "wwww/wwbw/wwbw/wwww/"},
        {{.part = {1, 0, 2, 1}}, "wwww/wbww/wwww/wwww/"},
        {{.area = {3, 3}, .part = {1, 0, 2, 1}}, "wwww/wbbb/wbbb/wbbb/"},
        {{.transparency = 100}, "wwww/wwww/wwww/wwww/"},
    };
    for (const auto& [options, drawn] : cases) {
        picture sheet({4, 4}, white);
        painter(sheet).put({1, 1}, four, options);
        EXPECT_EQ(letters_of(sheet), drawn);
    }
}

TEST(Painter, IsFoundByNumberOnItsThreadOnly) {
    picture sheet({1, 1});
    std::uint32_t number;
    {
        const painter on(sheet);
        number = on.number();
        EXPECT_EQ(painter::of_number(number), &on);
        std::thread([&] { EXPECT_EQ(painter::of_number(number), nullptr); }).join();
    }
    EXPECT_EQ(painter::of_number(number), nullptr);
    EXPECT_EQ(painter::of_number(0), nullptr);
}

// Whatever a program passes, nothing outside of the pixels is written.
TEST(Painter, StaysInsideWithAnyNumbers) {
    std::vector<std::uint32_t> pixels(30 * 10, 0x12345678);
    painter on(canvas{&pixels[10], 10, 10, 10, 1.5, {-3, 2}});
    const auto font = find_font({.face = u"Arial", .pixels = 200});
    const picture small({3, 3}, red);
    for (const int far : {0, 5, 1000, 1'000'000'000}) {
        const rectangle area{-far, -far, far + 1, far + 1};
        on.fill(area, brush(hatch::cross, red, blue));
        for (const shape_kind kind : {shape_kind::rectangle, shape_kind::rounded, shape_kind::oval})
            on.shape(kind, area, pen(red, 3, line_style::dot), blue, {far, 2});
        on.lines(std::vector<point>{{-far, 0}, {far, 0}, {far, far}, {-far, 3}},
                 pen(red, 1, line_style::dash));
        on.write(area, u"Text", *font, red, {.across = align::right, .wrap = true, .beyond = true});
        on.put({-far, -far}, small, {.area = {far + 5, far + 5}});
        on.edge(area, edge_kind::raised);
        on.invert(area);
    }
    EXPECT_EQ(std::count(pixels.begin(), pixels.begin() + 10, 0x12345678U), 10);
    EXPECT_EQ(std::count(pixels.begin() + 110, pixels.end(), 0x12345678U), 190);
}

// Draws a page with everything that the painter can do. Look at the picture after a change.
void draw_page(painter& on) {
    on.fill({0, 0, 420, 300}, colour{250, 250, 250});
    int y = 6;
    for (const char16_t* face : {u"Tahoma", u"Segoe UI", u"Times New Roman", u"Courier New"})
        for (const int pixels : {11, 16}) {
            const auto font = find_font({.face = face, .pixels = pixels});
            on.write({8, y, 216, y + font->height()}, u"Quick Äpfel & 0123", *font, black);
            y += font->height() + 2;
        }
    const auto font = find_font({.face = u"Tahoma", .pixels = 11});
    const auto title =
        find_font({.face = u"Tahoma", .pixels = 11, .weight = 700, .italic = true, .underlined = true});
    const colour accent{0, 90, 160};
    on.fill({220, 6, 412, 46}, accent);
    on.write({226, 10, 412, 26}, u"Light on dark", *font, white);
    on.write({226, 26, 412, 42}, u"Bold, leaning, underlined", *title, colour{255, 220, 200});
    on.shape(shape_kind::rounded, {220, 54, 290, 77}, pen(colour{160, 160, 160}), white, {4, 4});
    on.write({220, 54, 290, 77}, u"&Save", *font, black,
             {.across = align::centre, .down = level::middle, .marks = ampersands::underlined});
    on.shape(shape_kind::oval, {300, 54, 323, 77}, pen(accent, 2), white);
    on.lines(std::vector<point>{{306, 65}, {310, 69}, {317, 60}}, pen(accent, 2));
    on.shape(shape_kind::rectangle, {332, 54, 372, 77}, pen(red, 1, line_style::dot),
             brush(hatch::falling, blue));
    on.area(std::vector<point>{{395, 52}, {410, 66}, {395, 80}, {380, 66}}, pen(black),
            brush(hatch::diagonal_cross, accent, colour{255, 255, 200}));
    int x = 220;
    for (const edge_kind kind : {edge_kind::raised, edge_kind::sunken, edge_kind::raised_thin,
                                 edge_kind::sunken_thin, edge_kind::etched, edge_kind::bump}) {
        on.edge({x, 86, x + 26, 106}, kind);
        x += 32;
    }
    on.write({220, 112, 412, 160},
             u"A longer text that is wrapped, with שלום in the middle of its second line", *font, black,
             {.wrap = true});
    on.write({220, 160, 330, 174}, u"Shortened because it is long", *font, black, {.too_long = shorten::end});
    on.write({220, 176, 330, 190}, u"/home/user/projects/orders.sru", *font, black,
             {.too_long = shorten::path});
    {
        const auto turned_at = on.move_origin({350, 190});
        const auto turned = on.turn(-20);
        on.fill({0, 0, 50, 18}, colour{255, 230, 160});
        on.write({4, 2, 50, 18}, u"Turned", *font, black);
    }
    picture icon({16, 16});
    painter(icon).shape(shape_kind::oval, {0, 0, 16, 16}, pen(accent, 2), colour{255, 200, 0});
    on.put({220, 200}, icon);
    on.put({240, 200}, icon, {.grey = true});
    on.put({260, 200}, icon, {.area = {32, 32}, .transparency = 30});
    on.invert({300, 200, 330, 220});
}

TEST(Painter, DrawsThePage) {
    for (const double scale : {1.0, 1.5}) {
        const int width = static_cast<int>(420 * scale), height = static_cast<int>(300 * scale);
        picture sheet({width, height});
        painter on(canvas{sheet.pixels().data(), width, height, width, scale});
        draw_page(on);
        tests::expect_picture(sheet, scale == 1.0 ? "page" : "finepage");
    }
}

}  // namespace
