#include "gui/theme/strokes.h"

namespace gui::theme {

using draw::point;

void stroke(draw::painter& on, const draw::rectangle& area, std::initializer_list<point> tenths,
            draw::colour ink, int width_in_tenths) {
    const auto corner = on.move_origin(area.corner());
    const auto exact = on.turn(0);  // points are no longer put on whole pixels
    const auto fine = on.scale(0.1, 0.1);
    on.lines({tenths.begin(), tenths.size()},
             draw::pen(ink, static_cast<float>(width_in_tenths), draw::line_style::solid, true));
}

void arrow(draw::painter& on, const draw::rectangle& area, towards where, draw::colour ink) {
    const draw::rectangle at = middle_of(area, {10, 10});
    switch (where) {
        case towards::up: return stroke(on, at, {{15, 67}, {50, 32}, {85, 67}}, ink);
        case towards::down: return stroke(on, at, {{15, 33}, {50, 68}, {85, 33}}, ink);
        case towards::left: return stroke(on, at, {{67, 15}, {32, 50}, {67, 85}}, ink);
        case towards::right: return stroke(on, at, {{33, 15}, {68, 50}, {33, 85}}, ink);
    }
}

void cross(draw::painter& on, const draw::rectangle& area, draw::colour ink) {
    const draw::rectangle at = middle_of(area, {10, 10});
    stroke(on, at, {{12, 12}, {88, 88}}, ink, 12);
    stroke(on, at, {{88, 12}, {12, 88}}, ink, 12);
}

void tick(draw::painter& on, const draw::rectangle& area, draw::colour ink) {
    stroke(on, middle_of(area, {14, 14}), {{34, 72}, {59, 97}, {107, 45}}, ink, 17);
}

}  // namespace gui::theme
