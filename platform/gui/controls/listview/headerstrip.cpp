#include "gui/controls/listview/headerstrip.h"

#include <algorithm>

#include "gui/theme/theme.h"

namespace gui {

namespace {

constexpr int grip = 4, margin = 6, arrow = 14;  // grip: on both sides of an edge

}  // namespace

void header_strip::insert(int place, list_view::column added) {
    if (place < static_cast<int>(count())) sorted = none;
    columns_.insert(columns_.begin() + place, std::move(added));
    const auto before = std::ranges::find(order_, place);
    const auto at = before - order_.begin();
    for (int& each : order_)
        if (each >= place) ++each;
    order_.insert(order_.begin() + at, place);
}

void header_strip::remove(int column) {
    columns_.erase(columns_.begin() + column);
    std::erase(order_, column);
    for (int& each : order_)
        if (each > column) --each;
    sorted = none;
    hot = held = {};
}

void header_strip::move(int column, int x) {
    const hit to = at(x);
    const int target = to.column == none ? order_.back() : to.column;
    if (target == column) return;
    const auto from = std::ranges::find(order_, column), place = std::ranges::find(order_, target);
    if (from < place)
        std::rotate(from, from + 1, place + 1);
    else
        std::rotate(place, from, from + 1);
}

int header_strip::width() const {
    int all = 0;
    for (const list_view::column& each : columns_) all += each.width;
    return all;
}

header_strip::span header_strip::place_of(int column) const {
    int left = 0;
    for (const int each : order_) {
        if (each == column) return {left, left + (*this)[each].width};
        left += (*this)[each].width;
    }
    return {left, left};
}

header_strip::hit header_strip::at(int x) const {
    int left = 0;
    hit found;
    for (const int each : order_) {
        const int right = left + (*this)[each].width;
        // A column without width can still be widened by its edge.
        if (x >= right - grip && x < right + grip) found = {each, true};
        if (x >= left && x < right && !(found.edge && x >= right - grip) && !(found.edge && x < left + grip))
            found = {each, false};
        left = right;
    }
    return found;
}

void header_strip::paint(draw::painter& on, const draw::rectangle& place, int across, const draw::font& font,
                         bool enabled, const reading& seen) const {
    using theme::state;
    theme::paint(on, theme::part::header, state::normal,
                 {place.left - 2, place.top, place.right + 2, place.bottom});
    for (const int column : order_) {
        const span along = place_of(column);
        const draw::rectangle cell{place.left + along.left - across, place.top,
                                   place.left + along.right - across, place.bottom};
        if ((seen(cell) & on.clipped()).empty()) continue;
        const state how = theme::when(!enabled, state::disabled) |
                          theme::when(hot == hit{column, false}, state::hot) |
                          theme::when(held == hit{column, false}, state::pressed);
        theme::paint(on, theme::part::header, how, seen(cell));
        draw::rectangle text = cell.shrunk(margin, 0);
        if (sorted == column && text.width() > 2 * arrow) {
            text.right -= arrow;
            theme::paint(on, sorted_down ? theme::part::sorted_down : theme::part::sorted_up, how,
                         seen({text.right, cell.top, text.right + arrow, cell.bottom}));
        }
        on.write(seen(text), (*this)[column].title, font, theme::text_colour(theme::part::header, how),
                 seen({.across = (*this)[column].across,
                       .down = draw::level::middle,
                       .single = true,
                       .too_long = draw::shorten::end}));
    }
}

}  // namespace gui
