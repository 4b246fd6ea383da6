// Lines, ovals, rectangles and round rectangles. They have no windows: their holder paints them above its
// background and below its controls.
#include "controls/controls.h"
#include "controls/drawobjects.h"
#include "draw/painter.h"
#include "gui/window.h"
#include "sysfunc/units.h"
#include "systemtypes/drawing.h"
#include "windows/resources/resources.h"
#include "windows/windows.h"

namespace {

using namespace system_type;

// The area that a shape was last painted in. The destructor lets the holder repaint it.
struct covered_area {
    HWND holder = nullptr;
    draw::rectangle area;

    covered_area() = default;
    covered_area(const covered_area&) = delete;
    covered_area& operator=(const covered_area&) = delete;
    ~covered_area() { move({}); }

    void move(const draw::rectangle& to) {
        const draw::rectangle from = std::exchange(area, to);
        invalidate(from);
        if (to != from) invalidate(to);
    }

  private:
    void invalidate(const draw::rectangle& which) const {
        const RECT place{which.left, which.top, which.right, which.bottom};
        if (!which.empty()) InvalidateRect(holder, &place, true);
    }
};

bool is_line(const FN_CTLDATA& shape) { return shape.class_id() == line::id; }

bool is_shape(const FN_CTLDATA& part) {
    return is_line(part) || part.class_id() == oval::id || part.class_id() == rectangle::id ||
           part.class_id() == roundrectangle::id;
}

std::int32_t across(const visible_fields& fields, attribute name) {
    return FN_ConvertUnits(fields.number(name), x_units_to_pixels);
}
std::int32_t down(const visible_fields& fields, attribute name) {
    return FN_ConvertUnits(fields.number(name), y_units_to_pixels);
}

std::int32_t thickness(const visible_fields& fields) {
    return std::max(1, down(fields, attribute::linethickness));
}

std::pair<draw::point, draw::point> ends_of(const visible_fields& fields, draw::point origin) {
    return {origin + draw::point{across(fields, attribute::beginx), down(fields, attribute::beginy)},
            origin + draw::point{across(fields, attribute::endx), down(fields, attribute::endy)}};
}

draw::rectangle place_of(const visible_fields& fields, draw::point origin) {
    return draw::rectangle::at(origin + draw::point{across(fields, attribute::x), down(fields, attribute::y)},
                               {across(fields, attribute::width), down(fields, attribute::height)});
}

// Empty for a hidden shape.
draw::rectangle area_of(const FN_CTLDATA& shape) {
    const visible_fields fields(shape);
    if (!fields.is_true(attribute::visible)) return {};
    const draw::point origin = controls::origin_of(shape.holder);
    if (!is_line(shape)) return place_of(fields, origin);
    const auto [begin, end] = ends_of(fields, origin);
    const int around = thickness(fields) / 2 + 1;
    return {std::min(begin.x, end.x) - around, std::min(begin.y, end.y) - around,
            std::max(begin.x, end.x) + around + 1, std::max(begin.y, end.y) + around + 1};
}

bool is_transparent(std::int32_t colour) {
    return (static_cast<std::uint32_t>(colour) & transparent_colour) != 0;
}

draw::pen pen_of(const visible_fields& fields) {
    const std::int32_t colour = fields.number(attribute::linecolor),
                       style = fields.number(attribute::linestyle), width = thickness(fields);
    if (is_transparent(colour)) return {};
    const bool is_known = style >= 0 && style <= static_cast<int>(draw::line_style::inside);
    return {colour_of_script(colour), static_cast<float>(width),
            width > 1  ? draw::line_style::inside
            : is_known ? static_cast<draw::line_style>(style)
                       : draw::line_style::solid};
}

// The lines of a pattern have the colour of the shape's line. If that is transparent, nothing is filled.
draw::brush brush_of(const visible_fields& fields) {
    const std::int32_t fill = fields.number(attribute::fillcolor), ink = fields.number(attribute::linecolor),
                       pattern = fields.number(attribute::fillpattern);
    const draw::colour ground = is_transparent(fill) ? draw::transparent : colour_of_script(fill);
    constexpr std::int32_t last_pattern = 6;
    if (pattern < 1 || pattern > last_pattern) return ground;
    if (is_transparent(ink)) return {};
    return {static_cast<draw::hatch>(pattern - 1), colour_of_script(ink), ground};
}

void paint_shape(const FN_CTLDATA& shape, draw::painter& on) {
    const visible_fields fields(shape);
    const draw::point origin = controls::origin_of(shape.holder);
    if (is_line(shape)) {
        const auto [begin, end] = ends_of(fields, origin);
        return on.line(begin, end, pen_of(fields));
    }
    const draw::shape_kind kind = shape.class_id() == oval::id        ? draw::shape_kind::oval
                                  : shape.class_id() == rectangle::id ? draw::shape_kind::rectangle
                                                                      : draw::shape_kind::rounded;
    on.shape(kind, place_of(fields, origin), pen_of(fields), brush_of(fields),
             {across(fields, attribute::cornerwidth), down(fields, attribute::cornerheight)});
}

const struct : control_family {
    void made(FN_CTLDATA& shape) const override { controls::invalidate_shape(shape); }
    void assigned(FN_CTLDATA& shape, attribute) const override { controls::invalidate_shape(shape); }
} family;

}  // namespace

const control_family& shapes() { return family; }

void controls::paint_shapes(FN_CTLDATA& holder, draw::painter& on) {
    for (FN_CTLDATA* each : holder.parts) {
        if (!is_shape(*each) || !each->object) continue;
        const draw::rectangle area = area_of(*each);
        each->attached.get<covered_area>().area = area;
        if (!(area & on.clipped()).empty()) paint_shape(*each, on);
    }
}

void controls::invalidate_shape(FN_CTLDATA& shape) {
    if (!shape.holder || !shape.object) return;
    auto& covered = shape.attached.get<covered_area>();
    covered.holder = shape.holder->window;
    covered.move(area_of(shape));
}
