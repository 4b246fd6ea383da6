// Paints an ink board. From back to front: the picture, the ink, and the frame of the selection.
#include "draw/painter.h"
#include "gui/controls/ink/inkboard.h"
#include "gui/theme/theme.h"
#include "ink/paint.h"

namespace gui {

namespace {

constexpr int around_selection = 4;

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

draw::rectangle ink_board::room_for_ink(draw::size room) const {
    return draw::rectangle::at({}, room).shrunk(settings_.margin.width, settings_.margin.height);
}

draw::rectangle ink_board::picture_place(draw::size room) const {
    if (!picture_) return {};
    const draw::size own = picture_->area();
    switch (settings_.fit) {
        case ink_picture::fit::stretched: return draw::rectangle::at({}, room);
        case ink_picture::fit::centred:
            return draw::rectangle::at({(room.width - own.width) / 2, (room.height - own.height) / 2}, own);
        default: return draw::rectangle::at({}, own);
    }
}

draw::rectangle ink_board::selection_frame() const {
    if (sheet_.selected().empty()) return {};
    return ink::to_units(sheet_.selected_bounds()).shrunk(-around_selection);
}

void ink_board::redraw(const draw::rectangle& of_sheet) {
    if (!its_.gone() && !of_sheet.empty()) its_.redraw(ink::to_units(of_sheet));
}

void ink_board::redraw_selection() {
    if (const draw::rectangle frame = selection_frame(); !its_.gone() && !frame.empty()) its_.redraw(frame);
}

void ink_board::show_picture(std::shared_ptr<const draw::picture> picture) {
    picture_ = std::move(picture);
    if (its_.gone()) return;
    its_.redraw(draw::rectangle::at({}, its_.room()));
    take_size_of_picture();
}

void ink_board::take_size_of_picture() {
    if (!picture_ || settings_.fit != ink_picture::fit::control) return;
    const HWND window = its_.window();
    if (!window) return;
    const draw::size own = picture_->area();
    RECT outer{0, 0, own.width, own.height};
    const styles its = style_of(window);
    AdjustWindowRectEx(&outer, its.style, false, its.extended_style);
    SetWindowPos(window, nullptr, 0, 0, outer.right - outer.left, outer.bottom - outer.top,
                 SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void ink_board::show_tool(std::optional<draw::point> pointer) {
    if (!settings_.shows_tool) return;
    const doing next = does_ == doing::nothing ? wanted(latest_pen_moves().device) : does_;
    const int ring = next == doing::erasing ? ring_width(settings_.eraser_width) : 0;
    if (const int before = std::exchange(ring_, ring); ring) {
        if (ring != before) set_pointer(its_.window(), eraser_ring(ring), {ring / 2, ring / 2});
        return;
    }
    const bool moves = does_ == doing::moving ||
                       (next == doing::looping && !pen_ && pointer && selection_frame().contains(*pointer));
    set_pointer(its_.window(), moves ? IDC_SIZEALL : next == doing::nothing ? IDC_ARROW : IDC_CROSS);
}

ink::view ink_board::view(draw::size room, draw::colour ground) const {
    ink::view seen;
    seen.area = room;
    seen.ground = ground;
    seen.picture = picture_.get();
    seen.place = picture_place(room);
    if (picture_ && settings_.fit == ink_picture::fit::stretched) seen.pixels = picture_->area();
    seen.strokes = sheet_.strokes();
    return seen;
}

void ink_board::paint(draw::painter& on, draw::size room, draw::colour ground) const {
    const draw::rectangle place = picture_place(room);
    if (picture_) on.put(place.corner(), *picture_, {.area = place.area()});
    std::span<const ink::stroke> drawn;
    if (is_drawing() && settings_.shows_while_drawn) drawn = {&*pen_.stroke(), 1};
    {
        draw::region beside(room_for_ink(room));
        beside.subtract(place);
        const auto inside = on.clip(beside);
        for (const auto& strokes : {sheet_.strokes(), drawn})
            paint_ink(on, strokes, ground, settings_.always_readable);
    }
    if (picture_) {  // the ink was chosen for the colours of the picture
        const auto inside = on.clip(place & room_for_ink(room));
        for (const auto& strokes : {sheet_.strokes(), drawn}) ink::paint(on, strokes);
    }
    if (pen_ && does_ == doing::looping) {
        std::vector<draw::fine_point> loop;
        for (const ink::point& each : pen_.stroke()->points())
            loop.push_back({each.x / ink::per_pixel, each.y / ink::per_pixel});
        on.path(loop, {theme::colours().accent, 1, draw::line_style::dash});
    }
    if (const draw::rectangle frame = selection_frame(); !frame.empty())
        theme::paint(on, theme::part::rubber_band, theme::state::normal, frame);
}

}  // namespace gui
