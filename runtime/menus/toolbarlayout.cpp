// Computes the places of toolbars at a side of a window, and of buttons in a toolbar.
#include <algorithm>
#include <tuple>

#include "draw/text.h"
#include "gui/theme/theme.h"
#include "toolbarset.h"

namespace toolbars {

namespace {

draw::size size_of(const fn_toolitem& item, const tool_metrics& metrics, bool upright) {
    if (item.control && !upright) return {item.control_size.width + 2 * around_control, metrics.face.height};
    return {metrics.face.width + (item.drops && !upright ? tool_metrics::arrow : 0), metrics.face.height};
}

// Returns how much wider a button must be to show its whole label.
int wider_by(ToolBarGroup& group, const fn_toolitem& item, const tool_metrics& metrics) {
    constexpr int around = 8;
    return std::max(0, metrics.labels->width(group.shown_by(item).label) + around - metrics.face.width);
}

bool shows_nothing(const ToolBarGroup& group) {
    return std::ranges::none_of(group.items, &fn_toolitem::stands_in_bar);
}

// Places the buttons of one toolbar, and returns where it ends. Without buttons it takes no room.
int lay_out_group(ToolBarGroup& group, const tool_metrics& metrics, bool upright, draw::point corner,
                  bool has_whole_labels) {
    const int inset = metrics.margin + tool_metrics::border;
    draw::point at = corner + (upright ? draw::point{inset, tool_metrics::grip + 2}
                                       : draw::point{tool_metrics::grip + 1, inset});
    bool is_empty = true;
    group.more = {};
    for (fn_toolitem& item : group.items) {
        item.place = {};
        if (!item.stands_in_bar()) continue;
        const int before = item.space * metrics.separator;
        (upright ? at.y : at.x) += before;
        item.place = draw::rectangle::at(at, size_of(item, metrics, upright));
        if (has_whole_labels && !item.control) item.place.right += wider_by(group, item, metrics);
        (upright ? at.y : at.x) = upright ? item.place.bottom : item.place.right;
        is_empty = false;
    }
    const int begin = upright ? corner.y : corner.x;
    const int end = is_empty ? begin : (upright ? at.y : at.x) + tool_metrics::end;
    group.place = upright ? draw::rectangle{corner.x, begin, corner.x + metrics.cell.width, end}
                          : draw::rectangle{begin, corner.y, end, corner.y + metrics.cell.height};
    return end;
}

// Whether all rows are long enough for toolbars with whole labels.
bool have_room_for_labels(const std::vector<ToolBarGroup*>& groups, const tool_metrics& metrics, int length) {
    int row = -1, end = 0;
    for (ToolBarGroup* each : groups) {
        if (shows_nothing(*each)) continue;
        if (std::exchange(row, each->bar->row) != each->bar->row) end = 0;
        end = lay_out_group(*each, metrics, false, {std::max(end, each->bar->offset), 0}, true);
        if (end > length) return false;
    }
    return true;
}

void hide_beyond(ToolBarGroup& group, int length) {
    const int end = length - tool_metrics::more;
    if (group.end - tool_metrics::end <= length || group.place.left + tool_metrics::grip > end) return;
    bool hides = false;
    for (fn_toolitem& item : group.items) {
        hides = hides || item.place.right > end;
        if (hides) item.place = {};
    }
    group.place.right = length;
    group.more = group.place;
    group.more.left = end;
}

void mirror(ToolBarGroup& group, int width) {
    const auto turn = [width](draw::rectangle& area) {
        if (!area.empty()) area = {width - area.right, area.top, width - area.left, area.bottom};
    };
    turn(group.place);
    turn(group.more);
    for (fn_toolitem& item : group.items) turn(item.place);
}

}  // namespace

int lay_out_side(std::vector<ToolBarGroup*>& groups, tool_side side, const tool_metrics& metrics, int length,
                 bool mirrored, std::vector<std::uint16_t>& moved) {
    const bool upright = is_upright(side);
    std::ranges::sort(groups, {}, [](const ToolBarGroup* each) {
        return std::tuple(each->bar->row, each->bar->offset, !each->of_frame, each->index);
    });
    const bool has_whole_labels = !upright && metrics.widens && have_room_for_labels(groups, metrics, length);
    // A toolbar that stands directly behind another one stays there when the other one's length changes.
    std::vector<bool> follows;
    int row = -1, end = -1;
    for (const ToolBarGroup* each : groups) {
        follows.push_back(each->bar->row == row && each->bar->offset == end);
        if (shows_nothing(*each)) continue;
        row = each->bar->row;
        end = each->end;
    }
    int line = -1;
    row = -1;
    for (std::size_t i = 0; i < groups.size(); ++i) {
        ToolBarGroup& group = *groups[i];
        if (line < 0 || group.bar->row > row) ++line, row = group.bar->row, end = 0;
        const bool is_empty = shows_nothing(group);  // an empty toolbar takes no room
        if (!is_empty && (group.bar->offset < end || (follows[i] && group.bar->offset != end))) {
            group.bar->offset = end;
            moved.push_back(group.id);
        }
        const int across = line * metrics.thickness(side), along = group.bar->offset;
        group.end = lay_out_group(group, metrics, upright,
                                  upright ? draw::point{across, along} : draw::point{along, across},
                                  has_whole_labels);
        if (!is_empty) end = std::max(end, group.end);
        if (metrics.hides && !upright) hide_beyond(group, length);
        if (mirrored && !upright) mirror(group, length);
    }
    return line + 1;
}

draw::size lay_out_floating(ToolBarGroup& group, const tool_metrics& metrics, int width, bool mirrored) {
    constexpr int buttons_in_a_line = 6, around = 3, between = 4, beside_title = 28;
    const int left = metrics.margin + around;
    if (width <= 0) width = 2 * left + buttons_in_a_line * metrics.face.width;
    draw::point at{left, around};
    int widest = left + metrics.face.width;
    group.more = {};
    for (fn_toolitem& item : group.items) {
        item.place = {};
        if (!item.stands_in_bar()) continue;
        const draw::size size = size_of(item, metrics, false);
        if (at.x > left) at.x += item.space * metrics.separator;
        if (at.x > left && at.x + size.width + left > width)
            at = {left, at.y + metrics.face.height + between};
        item.place = draw::rectangle::at(at, size);
        at.x = item.place.right;
        widest = std::max(widest, at.x);
    }
    // The title must fit beside the close button.
    const int title = gui::theme::caption_font()->width(group.bar->title) + beside_title;
    const draw::size whole{std::max(widest + left, title), at.y + metrics.face.height + around};
    group.place = draw::rectangle::at({}, whole);
    if (mirrored) mirror(group, whole.width);
    return whole;
}

}  // namespace toolbars

// Returns the measures of buttons that have a label below their picture.
tool_metrics tool_metrics::with_labels(const tool_labels& labels) {
    constexpr int around = 5;
    tool_metrics made;
    const int width = labels.font->width(u' ' + labels.text + u' '), height = labels.font->height();
    made.picture_size = labels.picture;
    made.face = {std::max(labels.picture.width, width) + around,
                 around + labels.picture.height + height + 2 * (height / 3)};
    made.cell = {made.face.width + 1, made.face.height + 2};
    made.margin = made.separator = 0;
    made.picture = {(made.face.width - labels.picture.width) / 2, 2 + height / 3};
    made.labels = labels.font;
    return made;
}
