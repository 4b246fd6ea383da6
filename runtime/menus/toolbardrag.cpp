// Dragging a toolbar by its grip or its caption. An outline shows where the toolbar would go: to a side if
// the pointer is near it, otherwise it would float.
#include "gui/controls/common.h"
#include "gui/gui.h"
#include "toolbarset.h"

struct toolbar_drag {
    toolbar_drag(std::uint16_t its_id, HWND its_bar, draw::point at)
        : id(its_id), bar(its_bar), begin(at), outline(its_bar) {}

    std::uint16_t id;
    HWND bar;
    draw::point begin;  // on the screen; so is `shape`
    draw::rectangle shape;
    draw::point held;  // the pointer's distance from the corner of `shape`
    tool_side side = tool_side::floating;
    bool is_moved = false;
    gui::overlay outline;
};

ToolBarSet::ToolBarSet() = default;
ToolBarSet::~ToolBarSet() = default;

namespace toolbars {

namespace {

constexpr int moves_from = 4;

draw::rectangle inside_on_screen(const ToolBarSet& set) {
    RECT inside{};
    GetClientRect(set.frame, &inside);
    return draw::rectangle::at(gui::to_screen(set.frame, {}), {inside.right, inside.bottom});
}

// Returns the side that the pointer is near: over its toolbars, or where the next line of them would be.
std::optional<tool_side> side_at(const ToolBarSet& set, draw::point pointer) {
    const draw::rectangle all = inside_on_screen(set);
    if (!all.contains(pointer)) return {};
    const draw::size cell = set.metrics.cell;
    if (pointer.y < all.top + set.room.top + cell.height) return tool_side::top;
    if (pointer.y >= all.bottom - set.room.bottom - cell.height) return tool_side::bottom;
    if (pointer.x < all.left + set.room.left + cell.width) return tool_side::left;
    if (pointer.x >= all.right - set.room.right - cell.width) return tool_side::right;
    return tool_side::floating;
}

// Returns the size that the toolbar would have at this side.
draw::size size_at(const ToolBarSet& set, const ToolBarGroup& group, tool_side side) {
    ToolBarGroup copy = group;
    if (side == tool_side::floating)
        return lay_out_floating(copy, set.metrics, copy.bar->floating.width(), false);
    ToolBarBar alone;
    copy.bar = &alone;
    std::vector<ToolBarGroup*> only{&copy};
    std::vector<std::uint16_t> moved;
    lay_out_side(only, side, set.metrics, 0, false, moved);
    return copy.place.area();
}

void follow(ToolBarSet& set, draw::point pointer) {
    toolbar_drag& drag = *set.drag;
    const ToolBarGroup* const group = set.find(drag.id);
    drag.is_moved |=
        std::abs(pointer.x - drag.begin.x) >= moves_from || std::abs(pointer.y - drag.begin.y) >= moves_from;
    if (!group || !drag.is_moved) return;
    const tool_side side = side_at(set, pointer).value_or(drag.side);
    if (drag.shape.empty() || side != drag.side) {
        const draw::size size = size_at(set, *group, side);
        const bool stays = drag.shape.empty() && side == group->bar->side;
        drag.held = stays ? draw::point{tool_metrics::border, size.height / 2}
                          : draw::point{size.width / 2, size.height / 2};
        drag.shape = draw::rectangle::at({}, size);
        drag.side = side;
    }
    drag.shape = draw::rectangle::at(pointer - drag.held, drag.shape.area());
    drag.outline.outline(drag.shape);
}

struct drop_place {
    int row = 0, offset = 0;
    bool begins_row = false;  // lines from `row` on must move
};

// Finds the line for a dropped toolbar: the line whose middle half it is dropped on, if there is room, and
// behind a toolbar that already lies there; otherwise a new line. `across` is the toolbar's middle and
// `along` its beginning, both from the corner of this side's toolbars.
drop_place find_place(const std::vector<ToolBarGroup*>& groups, const ToolBarGroup& dropped, bool upright,
                      int across, int along, int length) {
    constexpr int none = 1000;
    int before = -1, next = groups.empty() ? 0 : none, offset = along;
    for (const ToolBarGroup* each : groups) {
        const draw::rectangle& at = each->place;
        const int begin = upright ? at.left : at.top, size = upright ? at.width() : at.height();
        const int row = each->bar->row;
        if (across < begin + size / 4) {
            next = std::min(next, row);
        } else if (across < begin + 3 * size / 4) {
            before = next = row;
            const int from = each->bar->offset;
            if (each != &dropped && along >= from && along < each->end) offset = each->end;
            if (offset < length) return {row, std::max(0, offset), false};
            offset = along;
            next = none;
            break;
        } else {
            before = std::max(before, row);
        }
    }
    return {before + 1, std::max(0, offset), next - before <= 1 || !next};
}

void drop(ToolBarSet& set, const toolbar_drag& drag, draw::point pointer) {
    ToolBarGroup* const group = set.find(drag.id);
    const std::optional<tool_side> side = side_at(set, pointer);
    if (!group || !drag.is_moved) return;
    if (!side) {
        MessageBeep(0);
        return;
    }
    const draw::rectangle inside = inside_on_screen(set);
    const draw::rectangle shape = drag.shape.moved(-inside.left, -inside.top);
    if (*side == tool_side::floating) return float_bar(set, drag.id, shape);
    std::vector<ToolBarGroup*> groups = set.shown_on(*side);
    const bool upright = is_upright(*side);
    // The corner of this side's toolbars.
    const draw::point corner{*side == tool_side::right ? inside.width() - set.room.right : 0,
                             *side == tool_side::bottom ? inside.height() - set.room.bottom
                             : upright                  ? set.room.top
                                                        : 0};
    const draw::rectangle place = shape.moved(-corner.x, -corner.y);
    const int along = upright ? place.top : is_mirrored(set) ? inside.width() - place.right : place.left;
    const drop_place found = find_place(
        groups, *group, upright, upright ? (place.left + place.right) / 2 : (place.top + place.bottom) / 2,
        along, upright ? inside.height() - set.room.top - set.room.bottom : inside.width());
    std::vector<std::uint16_t> pushed;
    if (found.begins_row)
        for (ToolBarGroup* each : groups)
            if (each != group && each->bar->row >= found.row) ++each->bar->row, pushed.push_back(each->id);
    const kept_set window(set);
    dock_bar(set, drag.id, *side, found.row, found.offset);
    for (const std::uint16_t id : pushed)
        if (window) tell_moved(set, id);
}

}  // namespace

bool drags(const ToolBarSet& set, HWND bar) { return set.drag && set.drag->bar == bar; }

void begin_drag(ToolBarSet& set, std::uint16_t id, HWND bar, draw::point place) {
    if (!user_may_arrange(set.session)) return;
    const draw::point pointer = gui::to_screen(bar, place);
    const kept_set window(set);
    tell_window(set, bar_code::drag_begins, id, bar);
    if (!window || !set.find(id) || !IsWindow(bar)) return;
    set.drag = std::make_unique<toolbar_drag>(id, bar, pointer);
    SetCapture(bar);
}

bool take_drag(ToolBarSet& set, HWND bar, std::uint32_t message, draw::point place) {
    const draw::point pointer = gui::to_screen(bar, place);
    switch (message) {
        case WM_MOUSEMOVE: follow(set, pointer); return true;
        case WM_CANCELMODE:
        case WM_DESTROY: set.drag.reset(); return false;
        case WM_LBUTTONUP: {
            const kept_set window(set);
            const std::unique_ptr<toolbar_drag> drag = std::move(set.drag);
            ReleaseCapture();
            if (window) drop(set, *drag, pointer);
            if (window) tell_window(set, bar_code::drag_ends, drag->id, nullptr);
            return true;
        }
        default: return false;
    }
}

}  // namespace toolbars
