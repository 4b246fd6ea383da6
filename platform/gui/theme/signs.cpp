#include "gui/theme/signs.h"

#include "gui/theme/strokes.h"
#include "gui/theme/theme.h"

namespace gui::theme {

void paint(draw::painter& on, sign what, draw::point corner) {
    const draw::rectangle area = draw::rectangle::at(corner, sign_size);
    const draw::colour ground = what == sign::error     ? colours().close
                                : what == sign::warning ? colours().warning
                                                        : colours().accent;
    const draw::colour ink = colours().on_accent;
    if (what == sign::warning) {
        const draw::point corners[]{
            {area.left + 16, area.top + 3}, {area.left + 30, area.top + 28}, {area.left + 2, area.top + 28}};
        on.area(corners, draw::pen(ground, 3, draw::line_style::solid, true), ground);
    } else {
        on.shape(draw::shape_kind::oval, area.shrunk(1), {}, ground);
    }
    constexpr int thick = 30;
    constexpr draw::rectangle dot{-2, -2, 2, 2};
    const auto put_dot = [&](int y) {
        on.shape(draw::shape_kind::oval, dot.moved(area.left + 16, area.top + y), {}, ink);
    };
    switch (what) {
        case sign::error:
            stroke(on, area, {{110, 110}, {210, 210}}, ink, thick);
            stroke(on, area, {{210, 110}, {110, 210}}, ink, thick);
            break;
        case sign::question:
            stroke(
                on, area,
                {{115, 120}, {125, 95}, {160, 80}, {195, 95}, {205, 120}, {190, 145}, {160, 165}, {160, 185}},
                ink, thick);
            put_dot(24);
            break;
        case sign::warning:
            stroke(on, area, {{160, 115}, {160, 190}}, ink, thick);
            put_dot(25);
            break;
        case sign::information:
            put_dot(9);
            stroke(on, area, {{160, 150}, {160, 235}}, ink, thick);
            break;
    }
}

}  // namespace gui::theme
