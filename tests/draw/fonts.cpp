#include "fonts.h"

#include <gtest/gtest.h>

#include <thread>

#include "draw/draw.h"
#include "draw/shaping.h"

namespace {

using namespace draw;

// Lines keep the height of the missing typeface; widths are those of the font that replaces it.
TEST(Fonts, KeepTheMeasuresOfMissingFaces) {
    const struct {
        const char16_t* face;
        int pixels, height, average, width;
    } cases[] = {
        {u"Tahoma", 11, 13, 5, 88},       {u"tahoma", 13, 16, 6, 103},  {u"Segoe UI", 12, 16, 5, 98},
        {u"Arial", 12, 14, 5, 98},        {u"Verdana", 11, 13, 6, 102}, {u"Times New Roman", 16, 17, 7, 113},
        {u"Courier New", 13, 15, 8, 120}, {u"", 11, 13, 5, 88},         {u"Arial", -16, 16, 6, 115},
    };
    for (const auto& [face, pixels, height, average, width] : cases) {
        const auto font = find_font({.face = face, .pixels = pixels});
        SCOPED_TRACE(testing::Message() << pixels << " of " << testing::PrintToString(std::u16string(face)));
        EXPECT_EQ(font->height(), height);
        EXPECT_EQ(font->average_width(), average);
        EXPECT_EQ(font->width(u"Customer number"), width);
    }
}

// With the gap between its lines, a page holds as many lines as in office programs.
TEST(Fonts, DocumentsGetTheLinesOfOfficePrograms) {
    const auto font = find_font({.face = u"Liberation Serif", .pixels = 1100});
    EXPECT_EQ(font->height() + font->gap(), 1265);
    EXPECT_EQ(find_font({.face = u"Times New Roman", .pixels = 1100})->gap(), font->gap());
}

TEST(Fonts, EqualRequestsShareOne) {
    const font_request request{.face = u"Arial", .pixels = 12, .weight = 700};
    EXPECT_EQ(find_font(request), find_font(request));
    EXPECT_NE(find_font(request), find_font({.face = u"Arial", .pixels = 12}));
    EXPECT_GT(find_font(request)->width(u"Save"),
              find_font({.face = u"Arial", .pixels = 12})->width(u"Save"));
}

TEST(Fonts, BothWaysToSetTextAgree) {
    const std::u16string_view words[] = {u"Customer", u"Äpfel & Öl",   u"AVATAR To. fi fl ffi",
                                         u"Ελληνικά", u"Привет",       u"1,234.50 €",
                                         u"(a+b)/c",  u"„Zitat“ – so", u""};
    for (const char16_t* face : {u"Tahoma", u"Verdana", u"Georgia", u"Courier New"})
        for (const int pixels : {11, 12, 13, 16, 24}) {
            const auto font = find_font({.face = face, .pixels = pixels});
            for (const std::u16string_view word : words)
                EXPECT_EQ(font->width(word), shape(scaled_font::of(*font), word, false)->width)
                    << pixels << " " << testing::PrintToString(std::u16string(word));
        }
}

// All threads see the same fonts and glyphs, whichever thread loads them first.
TEST(FontThreads, Share) {
    std::vector<std::vector<std::uint32_t>> drawn(6);
    std::vector<std::thread> threads;
    for (auto& pixels : drawn)
        threads.emplace_back([&pixels] {
            picture sheet({300, 400}, white);
            painter on(sheet);
            int y = 0;
            for (int pixels_of_font = 9; pixels_of_font < 24; ++pixels_of_font) {
                const auto font = find_font({.face = u"Segoe UI", .pixels = pixels_of_font});
                on.write({0, y, 300, y + 30}, u"Größe, Привет, שלום", *font, black);
                y += font->height();
            }
            pixels.assign(sheet.pixels().begin(), sheet.pixels().end());
        });
    for (std::thread& thread : threads) thread.join();
    for (const auto& pixels : drawn) EXPECT_TRUE(pixels == drawn[0]);
}

}  // namespace
