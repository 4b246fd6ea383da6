// Where tabs stand, and how they look. They lie in rows along their side; the row of the chosen one is that
// next to the page. Without TCS_MULTILINE there is one row, in which two arrows lead to what has no room.
#include <algorithm>
#include <numeric>
#include <optional>

#include "draw/text.h"
#include "gui/accessible.h"
#include "gui/controls/tabs/tabscontrol.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

using theme::state;

constexpr int margin = 10, gap = 4, arrow = 16, page_border = 4;

constexpr draw::text_options title_options{.down = draw::level::middle,
                                           .single = true,
                                           .marks = draw::ampersands::underlined,
                                           .too_long = draw::shorten::end};

}  // namespace

// The chosen tab stays in sight, unless the user has scrolled it away.
void tabs_control::changed() {
    const auto chosen = static_cast<std::size_t>(chosen_);
    const bool was_in_sight = arranged_ && chosen < places_.size() && !places_[chosen].empty();
    arranged_ = false;
    show(was_in_sight ? chosen_ : none);
}

// Returns the first tab from which on there is room for all.
int tabs_control::last_first(const std::vector<int>& lengths, int room) {
    std::size_t place = lengths.size();
    int length = 0;
    while (place > 0 && (!length || length + lengths[place - 1] <= room)) length += lengths[--place];
    return static_cast<int>(place);
}

int tabs_control::row_height() const {
    return std::max(font().height(), pictures_ ? pictures_->each().height : 0) + 10;
}

int tabs_control::length_of(const tabs::item& what) const {
    const int picture = pictures_ && pictures_->has(what.picture) ? pictures_->each().width + gap : 0;
    return draw::measure(font(), what.title, title_options).width + picture + 2 * margin;
}

draw::rectangle tabs_control::place_in_strip(int along, int length, int row) const {
    const int high = row_height(), from_page = row * high, depth = rows_ * high;
    const draw::rectangle all = area();
    const int near = depth - from_page - high;
    switch (side_) {
        case tabs::side::top: return {along, near, along + length, near + high};
        case tabs::side::bottom: return {along, all.bottom - near - high, along + length, all.bottom - near};
        case tabs::side::left: return {near, along, near + high, along + length};
        default: return {all.right - near - high, along, all.right - near, along + length};
    }
}

void tabs_control::place_rows(const std::vector<int>& lengths, int room, bool several) {
    struct row {
        std::size_t begin, end;
        int length;
    };
    std::vector<row> rows{{0, 0, 0}};
    for (std::size_t place = 0; place < lengths.size(); ++place) {
        if (several && rows.back().length && rows.back().length + lengths[place] > room)
            rows.push_back({place, place, 0});
        rows.back().end = place + 1;
        rows.back().length += lengths[place];
    }
    rows_ = static_cast<int>(rows.size());
    int chosen_row = rows_ - 1;
    for (int row = 0; row < rows_; ++row) {
        const auto& each = rows[static_cast<std::size_t>(row)];
        if (chosen_ >= static_cast<int>(each.begin) && chosen_ < static_cast<int>(each.end)) chosen_row = row;
    }
    const bool stretched = rows_ > 1 && !(style() & (TCS_RAGGEDRIGHT | TCS_FIXEDWIDTH));
    for (int number = 0; number < rows_; ++number) {
        const row& each = rows[static_cast<std::size_t>(number)];
        const int from_page = (chosen_row - number + rows_) % rows_;
        const auto shown = static_cast<int>(
            std::count_if(lengths.begin() + static_cast<std::ptrdiff_t>(each.begin),
                          lengths.begin() + static_cast<std::ptrdiff_t>(each.end), [](int l) { return l; }));
        int along = 0, left = shown, spare = stretched ? std::max(0, room - each.length) : 0;
        for (std::size_t place = each.begin; place < each.end; ++place) {
            if (!lengths[place]) continue;
            const int more = spare / left--;
            spare -= more;
            places_[place] = place_in_strip(along, lengths[place] + more, from_page);
            along += lengths[place] + more;
        }
    }
}

void tabs_control::arrange() {
    if (std::exchange(arranged_, true)) return;
    places_.assign(items_.size(), {});
    back_ = forth_ = {};
    more_before_ = more_behind_ = false;
    std::vector<int> lengths;
    lengths.reserve(items_.size());
    for (const tabs::item& each : items_) lengths.push_back(each.visible ? length_of(each) : 0);
    if (style() & TCS_FIXEDWIDTH && !lengths.empty()) {
        const int widest = *std::ranges::max_element(lengths);
        for (int& each : lengths) each = each ? widest : 0;
    }
    const draw::rectangle all = area();
    const int room = upright() ? all.height() : all.width();
    const bool several = style() & TCS_MULTILINE;
    if (several || std::accumulate(lengths.begin(), lengths.end(), 0) <= room) {
        first_ = 0;
        return place_rows(lengths, room, several);
    }
    rows_ = 1;
    const int end = std::max(0, room - 2 * arrow);
    first_ = std::clamp(first_, 0, last_first(lengths, end));
    int along = 0;
    for (std::size_t place = 0; place < lengths.size(); ++place) {
        if (!lengths[place]) continue;
        if (static_cast<int>(place) < first_) {
            more_before_ = true;
        } else if (along && along + lengths[place] > end) {
            more_behind_ = true;
            break;
        } else {
            const int length = std::min(lengths[place], end);
            places_[place] = place_in_strip(along, length, 0);
            along += length;
        }
    }
    back_ = place_in_strip(end, arrow, 0);
    forth_ = place_in_strip(end + arrow, arrow, 0);
}

void tabs_control::show(int place) {
    arrange();
    if (!has(place) || !at(place).visible) return;
    if (place < first_) {
        first_ = place;
        arranged_ = false;
    }
    arrange();
    while (places_[static_cast<std::size_t>(place)].empty() && first_ < place) {
        ++first_;
        arranged_ = false;
        arrange();
    }
}

draw::rectangle tabs_control::page() const {
    draw::rectangle left = area();
    const int depth = items_.empty() ? 0 : rows_ * row_height() - 1;  // tabs overlap the page's line
    switch (side_) {
        case tabs::side::top: left.top += depth; break;
        case tabs::side::bottom: left.bottom -= depth; break;
        case tabs::side::left: left.left += depth; break;
        default: left.right -= depth; break;
    }
    return left;
}

void tabs_control::adjust(RECT& given, bool outwards) {
    arrange();
    const draw::rectangle all = area(), inner = page().shrunk(page_border);
    const int way = outwards ? -1 : 1;
    given.left += way * (inner.left - all.left);
    given.top += way * (inner.top - all.top);
    given.right += way * (inner.right - all.right);
    given.bottom += way * (inner.bottom - all.bottom);
}

int tabs_control::hit(draw::point place, std::uint32_t* where) {
    arrange();
    const auto found =
        std::ranges::find_if(places_, [&](const draw::rectangle& each) { return each.contains(place); });
    if (where) *where = found == places_.end() ? 1 : 4;
    return found == places_.end() ? none : static_cast<int>(found - places_.begin());
}

bool tabs_control::press_arrow(draw::point place) {
    arrange();
    const bool back = back_.contains(place), forth = forth_.contains(place);
    if (!back && !forth) return false;
    const int last = static_cast<int>(items_.size()) - 1;
    if ((back && more_before_) || (forth && more_behind_)) {
        do first_ += back ? -1 : 1;
        while (first_ > 0 && first_ < last && !at(first_).visible);
        arranged_ = false;
        invalidate();
    }
    return true;
}

// Paints a title along its tab: upwards at the left side, downwards at the right one.
void tabs_control::paint_title(draw::painter& on, int place, state how) {
    const tabs::item& what = at(place);
    const draw::rectangle whole = places_[static_cast<std::size_t>(place)];
    const bool left = side_ == tabs::side::left;
    const auto origin = on.move_origin(!upright() ? whole.corner()
                                       : left     ? draw::point{whole.left, whole.bottom}
                                                  : draw::point{whole.right, whole.top});
    std::optional<draw::painter::scope> turned;  // only set when needed, since turned texts are less sharp
    if (upright()) turned.emplace(on.turn(left ? -90 : 90));
    draw::rectangle room = upright() ? draw::rectangle{0, 0, whole.height(), whole.width()}
                                     : draw::rectangle{0, 0, whole.width(), whole.height()};
    if (how & state::focused) theme::paint(on, theme::part::focus, state::focused, room.shrunk(4));
    const bool pictured = pictures_ && pictures_->has(what.picture);
    const draw::size picture = pictured ? pictures_->each() : draw::size{};
    const int needed = length_of(what) - 2 * margin;
    const int spare = std::max(0, room.width() - needed - 2 * margin);
    room.left += margin + (alignment_ == draw::align::left     ? 0
                           : alignment_ == draw::align::centre ? spare / 2
                                                               : spare);
    room.right -= margin / 2;
    if (pictured) {
        pictures_->put(on, {room.left, (room.height() - picture.height) / 2}, what.picture,
                       {.grey = how & state::disabled});
        room.left += picture.width + gap;
    }
    const draw::colour ink =
        how & state::disabled ? theme::colours().disabled_text : what.text.value_or(theme::colours().text);
    on.write(room, what.title, font(), ink, title_options);
}

void tabs_control::paint_tab(draw::painter& on, int place) {
    const draw::rectangle whole = places_[static_cast<std::size_t>(place)];
    if ((whole & on.clipped()).empty()) return;
    const tabs::item& what = at(place);
    const bool chosen = place == chosen_;
    const state how = theme::when(chosen, state::chosen) | theme::when(place == hot_, state::hot) |
                      theme::when(!enabled() || !what.enabled, state::disabled) |
                      theme::when(chosen && focused(), state::focused);
    constexpr theme::part parts[]{theme::part::tab_top, theme::part::tab_bottom, theme::part::tab_left,
                                  theme::part::tab_right};
    theme::paint(on, parts[static_cast<std::size_t>(side_)], how, whole);
    if (what.background) on.fill(whole.shrunk(3), *what.background);
    paint_title(on, place, how);
}

void tabs_control::paint(draw::painter& on) {
    arrange();
    theme::paint(on, theme::part::tab_page, state::normal, page());
    for (int place = 0; has(place); ++place)
        if (place != chosen_) paint_tab(on, place);
    if (has(chosen_)) paint_tab(on, chosen_);
    if (back_.empty()) return;
    const auto ink = [](bool leads) { return theme::when(!leads, state::disabled); };
    theme::paint(on, upright() ? theme::part::arrow_up : theme::part::arrow_left, ink(more_before_), back_);
    theme::paint(on, upright() ? theme::part::arrow_down : theme::part::arrow_right, ink(more_behind_),
                 forth_);
}

void tabs_control::describe(accessible& what, std::intptr_t number) {
    if (number == OBJID_CLIENT) {
        if (what.role == accessible_role::unknown) what.role = accessible_role::tab_list;
        what.parts = static_cast<int>(items_.size());
        what.current = chosen_ + 1;
    } else if (const int place = static_cast<int>(number - 1); has(place)) {
        arrange();
        what.role = accessible_role::tab;
        what.name = at(place).title;
        what.description = at(place).tip;
        what.place = places_[static_cast<std::size_t>(place)].moved(inner_on_screen(window()).corner());
        what.selectable = can_choose(place);
        what.selected = place == chosen_;
        what.focused = focused() && place == chosen_;
    }
}

}  // namespace gui
