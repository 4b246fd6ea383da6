// The small pictures of folders, files and places.
#include <map>

#include "draw/painter.h"
#include "gui/dialogs/folder.h"
#include "gui/theme/theme.h"

namespace gui {

namespace {

using draw::point;

const draw::colour folder_face{0xF0, 0xC0, 0x4C}, folder_back{0xD9, 0xA1, 0x2B};

struct pencil {
    draw::painter& on;
    draw::colour ink = theme::colours().quiet_text, accent = theme::colours().accent,
                 ground = theme::colours().window;
    draw::pen line{ink, 4, draw::line_style::solid, true};

    void box(const draw::rectangle& area, const draw::brush& inside, int corner = 6) const {
        on.shape(draw::shape_kind::rounded, area, line, inside, {corner, corner});
    }
    void arrow_down(int x, int top, int bottom) const {
        const draw::pen strong(accent, 5, draw::line_style::solid, true);
        on.line({x, top}, {x, bottom}, strong);
        const point tip[]{{x - 11, bottom - 11}, {x, bottom}, {x + 11, bottom - 11}};
        on.lines(tip, strong);
    }
};

// Draws on a ground of 64 by 64.
void draw_place(const pencil& with, place_kind kind) {
    draw::painter& on = with.on;
    switch (kind) {
        case place_kind::folder: {
            on.shape(draw::shape_kind::rounded, {4, 9, 34, 40}, {}, folder_back, {6, 6});
            on.shape(draw::shape_kind::rounded, {4, 15, 60, 40}, {}, folder_back, {6, 6});
            on.shape(draw::shape_kind::rounded, {4, 21, 60, 56}, {}, folder_face, {6, 6});
            return;
        }
        case place_kind::documents:
        case place_kind::file: {
            const point sheet[]{{12, 5}, {38, 5}, {52, 19}, {52, 59}, {12, 59}};
            on.area(sheet, with.line, with.ground);
            const point fold[]{{38, 5}, {38, 19}, {52, 19}};
            on.lines(fold, with.line);
            if (kind == place_kind::file) return;
            for (const int y : {30, 39, 48}) on.line({20, y}, {44, y}, {with.accent, 4});
            return;
        }
        case place_kind::home: {
            const point walls[]{{12, 30}, {12, 58}, {52, 58}, {52, 30}};
            on.area(walls, with.line, with.ground);
            const point roof[]{{4, 34}, {32, 7}, {60, 34}};
            on.lines(roof, {with.accent, 6, draw::line_style::solid, true});
            on.fill({26, 40, 38, 58}, with.ink);
            return;
        }
        case place_kind::desktop:
            with.box({4, 8, 60, 46}, with.ground);
            on.fill({10, 14, 54, 40}, mix(with.accent, with.ground, 55));
            on.line({20, 56}, {44, 56}, with.line);
            on.line({32, 46}, {32, 56}, with.line);
            return;
        case place_kind::downloads: {
            const point tray[]{{6, 40}, {6, 57}, {58, 57}, {58, 40}};
            on.lines(tray, with.line);
            return with.arrow_down(32, 6, 44);
        }
        case place_kind::disk:
            with.box({4, 18, 60, 48}, with.ground);
            on.line({14, 33}, {34, 33}, with.line);
            on.shape(draw::shape_kind::oval, {44, 28, 54, 38}, {}, with.accent);
            return;
        case place_kind::above: {
            on.line({32, 10}, {32, 56}, with.line);
            const point tip[]{{14, 28}, {32, 10}, {50, 28}};
            on.lines(tip, with.line);
            return;
        }
    }
}

std::shared_ptr<draw::picture> drawn(place_kind kind, int side) {
    auto made = std::make_shared<draw::picture>(draw::size{side, side});
    draw::painter on(*made);
    const auto smaller = on.scale(side / 64.0, side / 64.0);
    draw_place({on}, kind);
    return made;
}

}  // namespace

std::shared_ptr<const draw::picture> picture_of(place_kind kind) {
    static thread_local std::map<place_kind, std::shared_ptr<draw::picture>> known;
    std::shared_ptr<draw::picture>& found = known[kind];
    if (!found) {
        found = drawn(kind, 16);
        for (const int side : {24, 32, 48}) found->add_size(drawn(kind, side));
    }
    return found;
}

}  // namespace gui
