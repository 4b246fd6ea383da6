// Where the items of a tree stand, and how they look. From the left: an indent for each level, the last of
// them with the button, then mark, picture and label.
#include <algorithm>

#include "draw/text.h"
#include "gui/accessible.h"
#include "gui/controls/scrolling.h"
#include "gui/controls/treeview/treeviewcontrol.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

using theme::state;

constexpr int gap = 3, mark_width = 18, button_half = 6;

}  // namespace

void tree_view_control::changed() {
    const bool had_boxes = is(TVS_CHECKBOXES);
    style_ = style();
    for (tree_items::node& each : items_.all()) {
        each.width = -1;
        if (is(TVS_CHECKBOXES) != had_boxes) each.state = with_box(each.state, !had_boxes);
    }
    items_changed();
}

std::shared_ptr<const draw::font> tree_view_control::font_of(const tree_items::node& of) const {
    const std::shared_ptr<const draw::font>& usual = its_look().font ? its_look().font : theme::usual_font();
    if (!(of.state & TVIS_BOLD)) return usual;
    draw::font_request bold = usual->request();
    bold.weight = 700;
    return draw::find_font(bold);
}

int tree_view_control::row_height() const {
    const int pictures = std::max(pictures_ ? pictures_->each().height : 0,
                                  state_pictures_ ? state_pictures_->each().height : 0);
    return std::max({font().height() + 4, pictures + 2, 16});
}

int tree_view_control::label_width(const tree_items::node& of) const {
    if (of.width < 0) of.width = font_of(of)->width(of.label) + 2 * gap;
    return of.width;
}

void tree_view_control::list_shown() {
    if (std::exchange(listed_, true)) return;
    for (tree_items::node& each : items_.all()) each.row = -1;
    shown_.clear();
    widest_ = 0;
    int level = 0;
    for (int item = 0;;) {
        const tree_items::node& own = items_[item];
        int next = 0;
        if (own.state & TVIS_EXPANDED && !own.children.empty()) {
            next = own.children.front();
            ++level;
        }
        for (; !next && item; item = items_[item].parent, --level) {
            next = items_.neighbour(item, 1);
            if (next) break;
        }
        if (!next) break;
        item = next;
        items_[item].row = static_cast<int>(shown_.size());
        shown_.push_back(item);
        widest_ = std::max(widest_, level * indent_ + label_width(items_[item]));
    }
    widest_ += (has_marks() ? mark_width : 0) + (pictures_ ? pictures_->each().width + gap : 0);
}

tree_view_control::parts tree_view_control::parts_of(int item) {
    list_shown();
    const tree_items::node& own = items_[item];
    const int high = row_height(), top = (own.row - first_row_) * high;
    parts found;
    found.whole = {0, top, area().right, top + high};
    const int level = items_.level(item);
    int x = (level - !is(TVS_LINESATROOT)) * indent_ - across_;
    if (has_buttons_at(level)) found.button = {x - indent_, top, x, top + high};
    if (has_marks()) found.mark = {x, top, x + mark_width, top + high}, x += mark_width;
    if (pictures_) {
        const draw::size picture = pictures_->each();
        found.picture = draw::rectangle::at({x, top + (high - picture.height) / 2}, picture);
        x += picture.width + gap;
    }
    found.label = {x, top, x + label_width(own), top + high};
    return found;
}

int tree_view_control::hit(draw::point place, std::uint32_t* where) {
    list_shown();
    const int row = place.y < 0 ? -1 : first_row_ + place.y / row_height();
    const bool inside = row >= 0 && row < count_shown() && area().contains(place);
    const int item = inside ? shown_[static_cast<std::size_t>(row)] : 0;
    if (!where) return item;
    *where = 1;
    if (!item) return 0;
    const parts found = parts_of(item);
    *where = has_button(item) && found.button.contains(place) ? 0x10
             : found.mark.contains(place)                     ? 0x40
             : found.picture.contains(place)                  ? 2
             : found.label.contains(place)                    ? 4
             : place.x < found.label.left                     ? 8
                                                              : 0x20;
    return item;
}

void tree_view_control::update_bars() {
    gui::part* const own = part_of(window());
    if (!own) return;
    own->wanted_bars = WS_HSCROLL | WS_VSCROLL;
    tell_bar(window(), SB_VERT, count_shown(), rows_in_view(), first_row_);
    if (!gone()) tell_bar(window(), SB_HORZ, widest_, area().width(), across_);
    if (!gone()) scroll_to(across_, first_row_);
    place_edit();
}

void tree_view_control::scroll_to(std::int64_t across, std::int64_t row) {
    const int rows = count_shown();
    across = std::clamp<std::int64_t>(across, 0, std::max(0, widest_ - area().width()));
    row = std::clamp<std::int64_t>(row, 0, std::max(0, rows - rows_in_view()));
    if (across == across_ && row == first_row_) return;
    across_ = static_cast<int>(across);
    first_row_ = static_cast<int>(row);
    tell_bar(window(), SB_VERT, rows, rows_in_view(), first_row_);
    if (!gone()) tell_bar(window(), SB_HORZ, widest_, area().width(), across_);
    place_edit();
    if (!gone()) invalidate();
}

bool tree_view_control::show_item(int item) {
    if (!items_.has(item) || !open_around(item)) return false;
    if (updates_) update_bars();  // new scroll bars may take some of the room
    if (gone() || !items_.has(item)) return false;
    list_shown();
    const int row = items_[item].row;
    std::int64_t first = first_row_, across = across_;
    if (row >= first_row_ + rows_in_view()) first = row - rows_in_view() + 1;
    if (row < first_row_) first = row;
    const parts found = parts_of(item);
    if (found.label.right > area().right) across += found.label.right - area().right;
    const int left = found.button.empty() ? found.label.left : found.button.left;
    if (left + across_ < across) across = left + across_;
    scroll_to(across, first);
    return !gone();
}

void tree_view_control::invalidate_item(int item) {
    if (!item || !listed_ || items_[item].row < 0) return;
    const int high = row_height(), top = (items_[item].row - first_row_) * high;
    const draw::rectangle place = area() & draw::rectangle{0, top, area().right, top + high};
    if (!place.empty()) invalidate(place);
}

// Paints the lines in the row of an item: its own branch, and for each level the line to the next neighbour.
void tree_view_control::paint_lines(draw::painter& on, int item, const parts& where) {
    const draw::rectangle& whole = where.whole;
    const int middle = (whole.top + whole.bottom) / 2;
    int x = where.button.left + indent_ / 2;
    int level = items_.level(item);
    const reading seen = this->seen();
    const auto stroke = [&](const draw::rectangle& place) {
        theme::paint(on, theme::part::tree_line, state::normal, seen(place));
    };
    for (int outer = item; outer && has_buttons_at(level);
         outer = items_[outer].parent, --level, x -= indent_) {
        const bool last = items_.is_last(outer);
        if (outer == item) {
            const int room = has_button(item) ? button_half + 1 : 0;
            if (level > 1 || items_[0].children.front() != item)
                stroke({x, whole.top, x + 1, middle + 1 - room});
            if (!last) stroke({x, middle + room, x + 1, whole.bottom});
            stroke({x + room, middle, where.button.right, middle + 1});
        } else if (!last) {
            stroke({x, whole.top, x + 1, whole.bottom});
        }
    }
}

void tree_view_control::paint_mark(draw::painter& on, const tree_items::node& of,
                                   const draw::rectangle& place) {
    const int picture = static_cast<int>((of.state & TVIS_STATEIMAGEMASK) >> 12);
    if (place.empty() || !picture) return;
    if (state_pictures_) {
        const draw::size each = state_pictures_->each();
        state_pictures_->put(on, {place.left, place.top + (place.height() - each.height) / 2}, picture - 1);
    } else {
        theme::paint(on, theme::part::check_mark,
                     theme::when(picture == 2, state::checked) | theme::when(!enabled(), state::disabled),
                     place);
    }
}

void tree_view_control::paint_item(draw::painter& on, int item) {
    const tree_items::node& own = items_[item];
    const parts where = parts_of(item);
    const reading seen = this->seen();
    if (is(TVS_HASLINES)) paint_lines(on, item, where);
    if (has_button(item) && !where.button.empty()) {
        const draw::rectangle& all = where.button;
        const int x = all.left + indent_ / 2, y = (all.top + all.bottom) / 2;
        const draw::rectangle button{x - button_half, y - button_half, x + button_half + 1,
                                     y + button_half + 1};
        theme::paint(
            on, own.state & TVIS_EXPANDED ? theme::part::tree_open : theme::part::tree_closed,
            theme::when(!enabled(), state::disabled) | theme::when(seen.from_right(), state::mirrored),
            seen(button));
    }
    const bool shows_choice = focused() || is(TVS_SHOWSELALWAYS) || open_edit();
    const bool chosen = (item == chosen_ && shows_choice) || item == drop_;
    const state how = theme::when(!enabled(), state::disabled) | theme::when(chosen, state::chosen) |
                      theme::when(!focused() && item != drop_, state::inactive) |
                      theme::when(item == hot_ && is(TVS_TRACKSELECT), state::hot);
    theme::paint(on, theme::part::row, how, seen(is(TVS_FULLROWSELECT) ? where.whole : where.label));
    paint_mark(on, own, seen(where.mark));
    const int picture = item == chosen_ && own.selected_picture >= 0 ? own.selected_picture : own.picture;
    if (pictures_ && picture >= 0)
        pictures_->put(on, seen(where.picture).corner(), picture,
                       {.overlay = overlay_of(own.state),
                        .grey = how & state::disabled,
                        .transparency = own.state & TVIS_CUT ? 50 : 0});
    const draw::colour ink = how & state::chosen     ? theme::text_colour(theme::part::row, how)
                             : how & state::disabled ? theme::colours().disabled_text
                                                     : its_look().text;
    on.write(seen(where.label.shrunk(gap, 0)), own.label, *font_of(own), ink,
             seen({.down = draw::level::middle,
                   .single = true,
                   .right_to_left = (style_of(window()).extended_style & WS_EX_RTLREADING) != 0}));
}

void tree_view_control::paint(draw::painter& on) {
    list_shown();
    const auto faded = on.fade(its_look().text_transparency);
    const draw::rectangle seen = on.clipped();
    const int high = row_height(), from = first_row_ + std::max(0, seen.top) / high,
              to = std::min(count_shown(), first_row_ + (std::max(0, seen.bottom) + high - 1) / high);
    for (int row = from; row < to; ++row) paint_item(on, shown_[static_cast<std::size_t>(row)]);
}

// Describes the tree to screen readers. Its parts are the rows that show.
void tree_view_control::describe(accessible& what, std::intptr_t number) {
    if (number == OBJID_CLIENT) {
        if (what.role == accessible_role::unknown) what.role = accessible_role::tree;
        what.parts = count_shown();
        what.current = chosen_ ? items_[chosen_].row + 1 : 0;
    } else if (number > 0 && number <= count_shown()) {
        const int item = shown_[static_cast<std::size_t>(number - 1)];
        const tree_items::node& own = items_[item];
        what.role = accessible_role::tree_item;
        what.name = own.label;
        what.level = items_.level(item);
        what.place = seen()(parts_of(item).label).moved(inner_on_screen(window()).corner());
        what.selectable = true;
        what.selected = item == chosen_;
        what.focused = focused() && item == chosen_;
        what.expandable = !own.children.empty() || own.tree_view::item::children;
        what.expanded = what.expandable && own.state & TVIS_EXPANDED;
        what.checkable = is(TVS_CHECKBOXES);
        what.checked = what.checkable && own.state >> 12 == 2;
    }
}

}  // namespace gui
