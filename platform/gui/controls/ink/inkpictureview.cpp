// How an ink picture looks: from back to front the picture, the ink, and what is selected.
#include "draw/painter.h"
#include "gui/controls/ink/inkpicturecontrol.h"
#include "gui/theme/theme.h"
#include "ink/paint.h"

namespace gui {

namespace {

constexpr int around_selection = 4;
constexpr int faded = 50;  // percent, while it is disabled

int ring_width(int eraser) {
    constexpr int smallest = 5, largest = 128;
    return std::clamp(static_cast<int>(eraser / ink::per_pixel), smallest, largest);
}

// A ring of the eraser's width, which can be seen on any ground.
std::shared_ptr<const draw::picture> eraser_ring(int width) {
    const auto ring = std::make_shared<draw::picture>(draw::size{width, width});
    draw::painter on(*ring);
    const draw::rectangle whole{0, 0, width, width};
    on.shape(draw::shape_kind::oval, whole, draw::pen(draw::black), draw::white.with_alpha(128));
    on.shape(draw::shape_kind::oval, whole.shrunk(1), draw::pen(draw::white), {});
    return ring;
}

}  // namespace

draw::rectangle ink_picture_control::room() const {
    return area().shrunk(settings_.margin.width, settings_.margin.height);
}

draw::rectangle ink_picture_control::picture_place() const {
    if (!picture_) return {};
    const draw::size room = area().area(), own = picture_->area();
    switch (settings_.fit) {
        case ink_picture::fit::stretched: return area();
        case ink_picture::fit::centred:
            return draw::rectangle::at({(room.width - own.width) / 2, (room.height - own.height) / 2}, own);
        default: return draw::rectangle::at({}, own);
    }
}

draw::rectangle ink_picture_control::selection_frame() const {
    if (sheet_.selected().empty()) return {};
    return ink::to_units(sheet_.selected_bounds()).shrunk(-around_selection);
}

void ink_picture_control::redraw(const draw::rectangle& of_sheet) {
    if (!gone() && !of_sheet.empty()) invalidate(ink::to_units(of_sheet));
}

void ink_picture_control::redraw_selection() {
    if (const draw::rectangle frame = selection_frame(); !gone() && !frame.empty()) invalidate(frame);
}

void ink_picture_control::show_picture(std::shared_ptr<const draw::picture> picture) {
    picture_ = std::move(picture);
    invalidate();
    take_size_of_picture();
}

void ink_picture_control::take_size_of_picture() {
    if (!picture_ || settings_.fit != ink_picture::fit::control) return;
    const draw::size own = picture_->area();
    RECT outer{0, 0, own.width, own.height};
    const styles its = style_of(window());
    AdjustWindowRectEx(&outer, its.style, false, its.extended_style);
    SetWindowPos(window(), nullptr, 0, 0, outer.right - outer.left, outer.bottom - outer.top,
                 SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void ink_picture_control::show_tool(std::optional<draw::point> pointer) {
    if (!settings_.shows_tool) return;
    const doing next = does_ == doing::nothing ? wanted() : does_;
    const int ring = next == doing::erasing ? ring_width(settings_.eraser_width) : 0;
    if (const int before = std::exchange(ring_, ring); ring) {
        if (ring != before) set_pointer(window(), eraser_ring(ring), {ring / 2, ring / 2});
        return;
    }
    const bool moves = does_ == doing::moving ||
                       (next == doing::looping && !hand_ && pointer && selection_frame().contains(*pointer));
    set_pointer(window(), moves ? IDC_SIZEALL : next == doing::nothing ? IDC_ARROW : IDC_CROSS);
}

ink::view ink_picture_control::view() const {
    ink::view seen;
    seen.area = area().area();
    seen.ground = its_look().see_through ? draw::transparent : its_look().background;
    seen.picture = picture_.get();
    seen.place = picture_place();
    if (picture_ && settings_.fit == ink_picture::fit::stretched) seen.pixels = picture_->area();
    seen.strokes = sheet_.strokes();
    return seen;
}

void ink_picture_control::paint(draw::painter& on) {
    const auto paler = on.fade(enabled() ? 0 : faded);
    if (picture_) {
        const draw::rectangle place = picture_place();
        on.put(place.corner(), *picture_, {.area = place.area()});
    }
    {
        const auto inside = on.clip(room());
        paint_ink(on, sheet_.strokes(), its_look().background, settings_.always_readable);
        if (is_drawing() && settings_.shows_while_drawn)
            paint_ink(on, {&*hand_.stroke(), 1}, its_look().background, settings_.always_readable);
    }
    if (hand_ && does_ == doing::looping) {
        std::vector<draw::fine_point> loop;
        for (const ink::point& each : hand_.stroke()->points())
            loop.push_back({each.x / ink::per_pixel, each.y / ink::per_pixel});
        on.path(loop, {theme::colours().accent, 1, draw::line_style::dash});
    }
    if (const draw::rectangle frame = selection_frame(); !frame.empty())
        theme::paint(on, theme::part::rubber_band, theme::state::normal, frame);
}

}  // namespace gui
