// Where windows lie, and what their frames take.
#include "gui/window/parts.h"

namespace gui {

namespace {

constexpr int sizing_frame = 4, dialog_frame = 3, border = 1, sunken_edge = 2, caption = 18,
              small_caption = 15, menu_bar = 19, bar_width = 16;

bool has_caption(std::uint32_t style) { return (style & WS_CAPTION) == WS_CAPTION; }
bool at_left(const facts& window) {
    return !(window.extended_style & WS_EX_LEFTSCROLLBAR) != !(window.extended_style & WS_EX_LAYOUTRTL);
}

// Returns the corner on the screen from which the children of a window count.
draw::point inner_corner(const win::window& record) {
    const win::desk& desk = win::the_desk();
    draw::point corner;
    for (const win::window* step = &record; step && step != &desk.desktop && step != &desk.message_only;
         step = step->parent) {
        corner = corner + seen_outer(*step).corner();
        if (step->part) corner = corner + static_cast<const part&>(*step->part).inner.corner();
    }
    return corner;
}

template <class Call>
auto with_record(HWND window, Call call) -> decltype(call(std::declval<const win::window&>())) {
    std::scoped_lock guard(win::the_desk().lock);
    const win::window* record = win::the_desk().find(window);
    return record ? call(*record) : decltype(call(*record)){};
}

bool move_points(HWND window, POINT* points, std::uint32_t count, int direction) {
    if (!window) return true;  // null is the screen itself
    if (!IsWindow(window)) return false;
    const draw::point corner = inner_on_screen(window).corner();
    for (std::uint32_t each = 0; each < count; ++each) {
        points[each].x += direction * corner.x;
        points[each].y += direction * corner.y;
    }
    return true;
}

// A place in a mirrored window counts from the right, so two points that make an area change sides.
void mirror(HWND window, POINT* area) {
    const facts found = facts_of(window);
    if (!(found.extended_style & WS_EX_LAYOUTRTL)) return;
    const int left = found.inner.width() - area[1].x;
    area[1].x = found.inner.width() - area[0].x;
    area[0].x = left;
}

}  // namespace

edges frame_of(std::uint32_t style, std::uint32_t extended_style) {
    const int side = style & WS_THICKFRAME                         ? sizing_frame
                     : has_caption(style) || (style & WS_DLGFRAME) ? dialog_frame
                     : style & WS_BORDER                           ? border
                                                                   : 0;
    const int above = !has_caption(style) ? 0 : extended_style & WS_EX_TOOLWINDOW ? small_caption : caption;
    return {side, side + above, side, side};
}

edges display_frame_of(const facts& window) {
    if (window.parent || window.has(WS_CHILD) || !has_caption(window.style)) return {};
    return frame_of(window.style, window.extended_style);
}

draw::rectangle default_inner(const facts& window, draw::size outer) {
    draw::rectangle area =
        frame_of(window.style, window.extended_style).inside({0, 0, outer.width, outer.height});
    area.top += measure_frame_bar(window, outer.width);
    if (window.extended_style & WS_EX_CLIENTEDGE) area = area.shrunk(sunken_edge);
    if (window.has(WS_VSCROLL) && area.width() >= bar_width)
        (at_left(window) ? area.left : area.right) += at_left(window) ? bar_width : -bar_width;
    if (window.has(WS_HSCROLL) && area.height() >= bar_width) area.bottom -= bar_width;
    area.right = std::max(area.left, area.right);
    area.bottom = std::max(area.top, area.bottom);
    return area;
}

draw::rectangle bar_area(const facts& window, int bar) {
    const draw::rectangle& inner = window.inner;
    if (bar == SB_CTL) return inner;
    if (bar == SB_HORZ && window.has(WS_HSCROLL))
        return {inner.left, inner.bottom, inner.right, inner.bottom + bar_width};
    if (bar != SB_VERT || !window.has(WS_VSCROLL)) return {};
    const int left = at_left(window) ? inner.left - bar_width : inner.right;
    return {left, inner.top, left + bar_width, inner.bottom};
}

draw::rectangle seen_outer(const win::window& record) {
    const draw::rectangle outer = as_rectangle(record.rect);
    if (!record.parent->part || !(record.parent->extended_style & WS_EX_LAYOUTRTL)) return outer;
    const int width = static_cast<const part&>(*record.parent->part).inner.width();
    return {width - outer.right, outer.top, width - outer.left, outer.bottom};
}

draw::rectangle inner_on_screen(const win::window& record) {
    const draw::size size = record.part ? static_cast<const part&>(*record.part).inner.area() : draw::size{};
    return draw::rectangle::at(inner_corner(record), size);
}

draw::rectangle outer_on_screen(const win::window& record) {
    const draw::rectangle outer = seen_outer(record);
    return record.parent && record.parent->part ? outer.moved(inner_corner(*record.parent)) : outer;
}

draw::rectangle outer_on_screen(HWND window) {
    return with_record(window, [](const win::window& record) { return outer_on_screen(record); });
}

draw::rectangle inner_on_screen(HWND window) {
    return with_record(window, [](const win::window& record) { return inner_on_screen(record); });
}

draw::rectangle area_of(HWND window, HWND around) {
    const draw::point corner = around ? inner_on_screen(around).corner() : draw::point{};
    return outer_on_screen(window).moved(-corner.x, -corner.y);
}

}  // namespace gui

bool GetWindowRect(HWND window, RECT* area) {
    if (!IsWindow(window)) return false;
    *area = gui::as_rect(gui::outer_on_screen(window));
    return true;
}

bool GetClientRect(HWND window, RECT* area) {
    const gui::facts found = gui::facts_of(window);
    *area = {0, 0, found.inner.width(), found.inner.height()};
    return found || IsWindow(window);
}

bool ClientToScreen(HWND window, POINT* point) { return gui::move_points(window, point, 1, 1); }
bool ScreenToClient(HWND window, POINT* point) { return gui::move_points(window, point, 1, -1); }

int MapWindowPoints(HWND from, HWND to, POINT* points, std::uint32_t count) {
    POINT moved{};
    if (count == 2) gui::mirror(from, points);
    if (!gui::move_points(from, points, count, 1) || !gui::move_points(to, points, count, -1)) return 0;
    if (count == 2) gui::mirror(to, points);
    gui::move_points(from, &moved, 1, 1);
    gui::move_points(to, &moved, 1, -1);
    return static_cast<int>((static_cast<std::uint32_t>(moved.y) & 0xFFFF) << 16 |
                            (static_cast<std::uint32_t>(moved.x) & 0xFFFF));
}

bool AdjustWindowRectEx(RECT* area, std::uint32_t style, bool menu, std::uint32_t extended_style) {
    const gui::edges frame = gui::frame_of(style, extended_style);
    const int edge = extended_style & WS_EX_CLIENTEDGE ? gui::sunken_edge : 0;
    area->left -= frame.left + edge;
    area->top -= frame.top + edge + (menu ? gui::menu_bar : 0);
    area->right += frame.right + edge;
    area->bottom += frame.bottom + edge;
    return true;
}

bool IsWindowVisible(HWND window) {
    return gui::with_record(window, [](const win::window& record) {
        const win::window* step = &record;
        while (step->handle && (step->style & WS_VISIBLE)) step = step->parent;
        return step == &win::the_desk().desktop;
    });
}

bool IsIconic(HWND window) { return gui::facts_of(window).has(WS_MINIMIZE); }
bool IsZoomed(HWND window) { return gui::facts_of(window).has(WS_MAXIMIZE); }

int GetDlgCtrlID(HWND window) { return static_cast<int>(GetWindowLongPtrW(window, GWLP_ID)); }

HWND GetDlgItem(HWND parent, int id) {
    return gui::with_record(parent, [id](const win::window& record) -> HWND {
        for (const win::window* child = record.first_child; child; child = child->next)
            if (child->id == id) return child->handle;
        return nullptr;
    });
}
