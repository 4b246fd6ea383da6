// One page with every part of the theme in every state, as it is kept in tests/data/pictures. After a wanted
// change, run this with OV_PICTURES=write and look at the new picture.
#include <gtest/gtest.h>

#include "draw/draw.h"
#include "gui/theme/theme.h"
#include "user.h"

namespace {

using namespace gui::theme;

struct column {
    const char16_t* name;
    state how;
};
constexpr column columns[]{
    {u"normal", state::normal},
    {u"hot", state::hot},
    {u"pressed", state::pressed},
    {u"focused", state::focused},
    {u"disabled", state::disabled},
    {u"checked", state::checked},
    {u"  hot", state::checked | state::hot},
    {u"  disabled", state::checked | state::disabled},
    {u"mixed", state::mixed},
    {u"chosen", state::chosen},
    {u"  inactive", state::chosen | state::inactive},
    {u"standard", state::standard},
};
struct row {
    const char* name;
    part what;
};
constexpr row rows[]{
#define OV_PART(name) {#name, part::name},
#include "gui/theme/parts.def"
#undef OV_PART
};

// Whether a part is drawn with a text on it. Marks and thin lines are not.
bool holds_text(part what) {
    using enum part;
    for (const part without :
         {check_mark,  radio_mark,    drop_button,      spin_up,          spin_down,       scroll_thumb,
          scroll_up,   scroll_down,   scroll_left,      scroll_right,     sorted_up,       sorted_down,
          tree_closed, tree_open,     tree_line,        slider_groove,    slider_range,    slider_thumb,
          slider_tick, menu_check,    menu_arrow,       menu_separator,   tool_separator,  tool_grip,
          size_grip,   caption_close, caption_minimise, caption_maximise, caption_restore, arrow_up,
          arrow_down,  arrow_left,    arrow_right})
        if (what == without) return false;
    return true;
}

TEST(ThemePage, All) {
    constexpr int names = 110, width = 74, height = 30, top = 22;
    constexpr int half = (std::size(rows) + 1) / 2;
    const int block = names + width * static_cast<int>(std::size(columns)) + 10;
    for (const double scale : {1.0, 1.5}) {
        const draw::size area{static_cast<int>(2 * block * scale),
                              static_cast<int>((top + half * height) * scale)};
        draw::picture page(area);
        draw::painter on(draw::canvas{page.pixels().data(), area.width, area.height, area.width, scale, {}});
        paint(on, part::face, state::normal, {0, 0, 2 * block, top + half * height});
        for (int i = 0; i < static_cast<int>(std::size(rows)); ++i) {
            const int left = i / half * block, y = top + i % half * height;
            const std::string_view name = rows[i].name;
            on.write({left + 6, y, left + names, y + height}, std::u16string(name.begin(), name.end()),
                     *usual_font(), colours().quiet_text, {.down = draw::level::middle});
            for (int c = 0; c < static_cast<int>(std::size(columns)); ++c) {
                const int x = left + names + c * width;
                if (i % half == 0)
                    on.write({x, 4, x + width, top}, columns[c].name, *usual_font(), colours().quiet_text);
                const draw::rectangle cell{x + 3, y + 3, x + width - 5, y + height - 3};
                paint(on, rows[i].what, columns[c].how, cell);
                if (holds_text(rows[i].what))
                    on.write(cell, u"Text", *usual_font(), text_colour(rows[i].what, columns[c].how),
                             {.across = draw::align::centre, .down = draw::level::middle});
            }
        }
        tests::expect_picture(page, scale == 1 ? "theme" : "theme-fine");
    }
}

}  // namespace
