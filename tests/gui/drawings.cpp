// One page with all of our own pictures in the sizes that programs show, as it is kept in
// tests/data/pictures. After a wanted change, run this with OV_PICTURES=write and look at the new page:
// people must know what a picture means without seeing its name.
#include "gui/drawings.h"

#include "draw/draw.h"
#include "gui/theme/theme.h"
#include "pictures.h"

namespace {

constexpr std::string_view words[] = {
#define OV_DRAWING(words, drawing) words,
#include "../../resources/drawings.def"
#undef OV_DRAWING
};

TEST(Drawings, All) {
    using namespace gui::theme;
    constexpr int columns = 8, width = 150, height = 38, sizes[] = {16, 24, 32};
    constexpr int lines = (std::size(words) + columns) / columns;
    for (const double scale : {1.0, 1.5}) {
        const draw::size area{static_cast<int>(columns * width * scale),
                              static_cast<int>(lines * height * scale)};
        draw::picture page(area, colours().face);
        draw::painter on(draw::canvas{page.pixels().data(), area.width, area.height, area.width, scale, {}});
        for (std::size_t i = 0; i <= std::size(words); ++i) {
            const auto picture = i == std::size(words)
                                     ? gui::drawing_of(108)
                                     : gui::drawing_of(words[i].substr(0, words[i].find(' ')));
            ASSERT_TRUE(picture) << words[i];
            const int top = static_cast<int>(i) / columns * height;
            int left = static_cast<int>(i) % columns * width + 4;
            for (const int size : sizes) {
                on.put({left, top + (height - size) / 2}, *picture, {.area = {size, size}});
                left += size + 6;
            }
            if (i == std::size(words)) break;
            const std::string_view name = words[i].substr(0, words[i].find(' '));
            on.write({left, top, left + 54, top + height}, std::u16string(name.begin(), name.end()),
                     *usual_font(), colours().quiet_text,
                     {.down = draw::level::middle, .too_long = draw::shorten::end});
        }
        tests::expect_picture(page, scale == 1 ? "drawings" : "drawings-fine");
    }
}

}  // namespace
