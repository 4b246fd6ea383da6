#include "gui/theme/scrollbar.h"

#include <algorithm>

namespace gui::theme {

using draw::rectangle;

namespace {

constexpr int shortest_thumb = 20;

int begin_of(const rectangle& area, bool upright) { return upright ? area.top : area.left; }
int length_of(const rectangle& area, bool upright) { return upright ? area.height() : area.width(); }
rectangle cut(const rectangle& area, bool upright, int from, int to) {
    return upright ? rectangle{area.left, from, area.right, to} : rectangle{from, area.top, to, area.bottom};
}

}  // namespace

int scroll_range::last() const {
    const std::int64_t end = std::int64_t{most} - (page ? std::int64_t{page} - 1 : 0);
    return static_cast<int>(std::max<std::int64_t>(least, end));
}

scroll_layout lay_out_scroll_bar(const rectangle& area, bool upright, const scroll_range& range) {
    const int begin = begin_of(area, upright), length = std::max(0, length_of(area, upright));
    const int arrow = std::min(size_of(part::scroll_up).width, length / 2);
    scroll_layout made{upright, area, {}, {}, {}, {}};
    made.back = cut(area, upright, begin, begin + arrow);
    made.track = cut(area, upright, begin + arrow, begin + length - arrow);
    made.forward = cut(area, upright, begin + length - arrow, begin + length);

    const std::int64_t room = length - 2 * arrow;
    if (!range.scrolls() || room < shortest_thumb) return made;
    const std::int64_t all = std::int64_t{range.most} - range.least + 1;
    const std::int64_t thumb =
        std::clamp<std::int64_t>(range.page ? room * range.page / all : shortest_thumb, shortest_thumb, room);
    const std::int64_t way = std::int64_t{range.last()} - range.least;
    const std::int64_t done = std::clamp<std::int64_t>(std::int64_t{range.position} - range.least, 0, way);
    const int from = begin + arrow + static_cast<int>((room - thumb) * done / way);
    made.thumb = cut(area, upright, from, from + static_cast<int>(thumb));
    return made;
}

scroll_part scroll_layout::at(draw::point place) const {
    if (!whole.contains(place)) return scroll_part::none;
    if (back.contains(place)) return scroll_part::back;
    if (forward.contains(place)) return scroll_part::forward;
    if (thumb.empty()) return scroll_part::none;
    if (thumb.contains(place)) return scroll_part::thumb;
    return (upright ? place.y < thumb.top : place.x < thumb.left) ? scroll_part::page_back
                                                                  : scroll_part::page_forward;
}

rectangle scroll_layout::area(scroll_part wanted) const {
    switch (wanted) {
        case scroll_part::back: return back;
        case scroll_part::forward: return forward;
        case scroll_part::thumb: return thumb;
        case scroll_part::page_back:
            return cut(track, upright, begin_of(track, upright), begin_of(thumb, upright));
        case scroll_part::page_forward:
            return upright ? rectangle{track.left, thumb.bottom, track.right, track.bottom}
                           : rectangle{thumb.right, track.top, track.right, track.bottom};
        default: return {};
    }
}

int scroll_layout::position_at(int edge, const scroll_range& range) const {
    const std::int64_t way = length_of(track, upright) - length_of(thumb, upright);
    if (way <= 0) return range.least;
    const std::int64_t from = std::clamp<std::int64_t>(edge - begin_of(track, upright), 0, way);
    const std::int64_t steps = std::int64_t{range.last()} - range.least;
    return static_cast<int>(range.least + (from * steps + way / 2) / way);
}

void paint_scroll_bar(draw::painter& on, const scroll_layout& bar, const scroll_look& look) {
    const auto of = [&](scroll_part which) {
        if (!look.enabled) return state::disabled;
        return when(look.pressed == which, state::pressed) | when(look.hot == which, state::hot);
    };
    paint(on, part::scroll_track, when(!look.enabled, state::disabled), bar.track);
    paint(on, bar.upright ? part::scroll_up : part::scroll_left, of(scroll_part::back), bar.back);
    paint(on, bar.upright ? part::scroll_down : part::scroll_right, of(scroll_part::forward), bar.forward);
    if (look.enabled)
        paint(on, part::scroll_thumb, of(scroll_part::thumb) | when(look.focused, state::focused), bar.thumb);
}

}  // namespace gui::theme
