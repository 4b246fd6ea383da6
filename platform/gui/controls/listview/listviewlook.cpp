// Where the rows of a list view stand, and how they look.
//
// Rows fill lines: in a report one stands in each, icons go from left to right, a list fills one column after
// the other. All places follow from that, so only what shows is looked at.
#include "draw/painter.h"
#include "gui/accessible.h"
#include "gui/controls/listview/listviewcontrol.h"
#include "gui/controls/scrolling.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

constexpr int margin = 6, gap = 4, mark_width = 18;
constexpr int icon_width = 90, icon_gap = 12, widest_label = 400;

draw::size size_of(const std::shared_ptr<draw::picture_list>& pictures) {
    return pictures ? pictures->each() : draw::size{};
}

}  // namespace

draw::rectangle list_view_control::body() const {
    draw::rectangle room = area();
    room.top = std::min(room.bottom, header_height());
    return room;
}

draw::size list_view_control::icon() const {
    const draw::size picture = size_of(pictures_[LVSIL_NORMAL]);
    return {picture.width, std::max(picture.height, has_marks() ? mark_width : 0)};
}

draw::size list_view_control::cell() const {
    const int line = font().height();
    const draw::size small = size_of(pictures_[LVSIL_SMALL]), large = icon();
    if (view() == icons)
        return {std::max(icon_width, large.width + 2 * icon_gap),
                large.height + (is(LVS_NOLABELWRAP) ? 1 : 2) * line + icon_gap};
    const int height = std::max(line + 4, small.height + 1);
    if (view() == report) return {std::max(header_.width(), 1), height};
    if (widest_ == none) {
        widest_ = 0;
        const draw::font& with = font();
        for (std::size_t each = 0; each < rows_.size() && widest_ < widest_label; ++each)
            widest_ = std::max(widest_, with.width(column_text(rows_[each].texts, 0)));
    }
    return {
        std::min(widest_, widest_label) + small.width + 2 * margin + gap + (has_marks() ? mark_width : 0) + 8,
        height};
}

int list_view_control::cells_in_line() const {
    const draw::rectangle room = body();
    const draw::size each = cell();
    if (view() == report) return 1;
    return std::max(1, view() == list ? room.height() / each.height : room.width() / each.width);
}

draw::size list_view_control::extent() const {
    const draw::size each = cell();
    const auto count = static_cast<std::int64_t>(rows_.size());
    const std::int64_t line = cells_in_line(), lines = (count + line - 1) / line;
    const auto pixels = [](std::int64_t length) {
        return static_cast<int>(std::min<std::int64_t>(length, INT32_MAX / 2));
    };
    if (view() == report) return {header_.width(), pixels(lines * each.height)};
    if (view() == list) return {pixels(lines * each.width), each.height};
    draw::size all{each.width * static_cast<int>(std::min(line, count)), pixels(lines * each.height)};
    for (std::size_t row = 0; moved_rows_ && row < rows_.size(); ++row)
        if (rows_[row].moved) {
            all.width = std::max(all.width, rows_[row].place.x + each.width);
            all.height = std::max(all.height, rows_[row].place.y + each.height);
        }
    return all;
}

draw::rectangle list_view_control::place_of(std::int64_t at) const {
    const draw::size each = cell();
    const draw::point corner = origin();
    if (moved_rows_ && view() != report && view() != list && has_row(at) && this->at(at).moved)
        return draw::rectangle::at(corner + this->at(at).place, each);
    const std::int64_t line = cells_in_line();
    const std::int64_t x = view() == list ? at / line : at % line, y = view() == list ? at % line : at / line;
    const auto pixels = [](std::int64_t length) {
        return static_cast<int>(std::clamp<std::int64_t>(length, -INT32_MAX / 2, INT32_MAX / 2));
    };
    return draw::rectangle::at({pixels(corner.x + x * each.width), pixels(corner.y + y * each.height)}, each);
}

list_view_control::span list_view_control::rows_in(const draw::rectangle& area) const {
    const auto count = static_cast<std::int64_t>(rows_.size());
    // Icons that were moved may stand anywhere.
    if (moved_rows_ && view() != report && view() != list) return {0, count};
    const draw::size each = cell();
    const std::int64_t line = cells_in_line();
    const bool across = view() == list;
    const int from = across ? area.left + across_ : area.top - body().top + down_,
              to = across ? area.right + across_ : area.bottom - body().top + down_;
    const int length = across ? each.width : each.height;
    return {std::clamp<std::int64_t>(std::max(from, 0) / length * line, 0, count),
            std::clamp<std::int64_t>((std::max(to, 0) / length + 1) * line, 0, count)};
}

list_view_control::parts list_view_control::parts_of(std::int64_t at) const {
    parts found;
    found.whole = place_of(at);
    const draw::rectangle& all = found.whole;
    if (view() == icons) {
        const draw::size picture = icon();
        const int x = all.left + (all.width() - picture.width) / 2, y = all.top + 2;
        found.picture = draw::rectangle::at({x, y}, picture);
        if (has_marks()) found.mark = {std::max(all.left, x - mark_width), y, x, y + picture.height};
        const std::u16string shown = has_row(at) ? text(static_cast<int>(at), 0) : std::u16string();
        const draw::size wanted =
            draw::measure(font(), shown, {.wrap = !is(LVS_NOLABELWRAP)}, all.width() - 2 * gap);
        const int width = std::min(all.width(), wanted.width + 2 * gap), top = found.picture.bottom + gap;
        found.label = draw::rectangle::at({all.left + (all.width() - width) / 2, top},
                                          {width, std::min(wanted.height + 2, all.bottom - top)});
        return found;
    }
    draw::rectangle rest = all;
    if (view() == report && header_.count()) {
        const header_strip::span along = header_.place_of(0);
        rest.right = all.left + along.right;
        rest.left = all.left + along.left;
    }
    int x = rest.left + 2;
    if (has_marks()) found.mark = {x, all.top, x + mark_width, all.bottom}, x += mark_width;
    const draw::size picture = size_of(pictures_[LVSIL_SMALL]);
    const int y = all.top + (all.height() - picture.height) / 2;
    if (picture.width) {
        found.picture = draw::rectangle::at({x + 1, y}, picture);
        x += picture.width + 2;
    }
    found.label = {std::min(x, rest.right), all.top, rest.right, all.bottom};
    if (view() != report) {
        const std::u16string shown = has_row(at) ? text(static_cast<int>(at), 0) : std::u16string();
        found.label.right = std::min(rest.right, x + font().width(shown) + 2 * gap);
    }
    return found;
}

int list_view_control::row_at(draw::point place) const {
    if (!body().contains(place)) return none;
    const span near = rows_in({place.x, place.y, place.x + 1, place.y + 1});
    // Where icons overlap, later rows lie above.
    for (std::int64_t row = near.end - 1; row >= near.begin; --row)
        if (place_of(row).contains(place)) return static_cast<int>(row);
    return none;
}

int list_view_control::hit(LVHITTESTINFO& wish) const {
    constexpr std::uint32_t nowhere = 1, on_picture = 2, on_label = 4, on_mark = 8;
    const draw::point place{wish.pt.x, wish.pt.y};
    wish.iItem = row_at(place);
    wish.iSubItem = 0;
    wish.flags = nowhere;
    if (wish.iItem == none) return none;
    const parts where = parts_of(wish.iItem);
    if (gone()) return none;
    if (view() == report) {
        const int column = header_.at(place.x + across_).column;
        wish.iSubItem = std::max(0, column);
    }
    wish.flags = where.mark.contains(place)      ? on_mark
                 : where.picture.contains(place) ? on_picture
                 : where.label.contains(place)   ? on_label
                                                 : nowhere;
    // The room beside mark, picture and label belongs to the row only if the program wants that.
    if (wish.flags == nowhere && has_extended(LVS_EX_FULLROWSELECT)) wish.flags = on_label;
    if (wish.flags == nowhere) wish.iItem = none;
    return wish.iItem;
}

void list_view_control::update_bars() {
    if (is(LVS_NOSCROLL)) return;
    part* const own = part_of(window());
    if (!own) return;
    own->wanted_bars = WS_HSCROLL | WS_VSCROLL;
    const draw::size all = extent(), bars = room_of_bars(window());
    // Without this, two bars could stay because of the room that they take from each other.
    const bool fits = all.width <= body().width() + bars.width && all.height <= body().height() + bars.height;
    tell_bar(window(), SB_VERT, fits || view() == list ? 0 : all.height, body().height(), down_);
    if (!gone()) tell_bar(window(), SB_HORZ, fits ? 0 : all.width, body().width(), across_);
    if (!gone()) scroll_to(across_, down_);
    place_edit();
}

void list_view_control::scroll_to(std::int64_t across, std::int64_t down) {
    const draw::rectangle room = body();
    const draw::size all = extent(), each = cell();
    across = std::clamp<std::int64_t>(across, 0, std::max(0, all.width - room.width()));
    int last = std::max(0, all.height - room.height());
    if (view() == report) {
        // The first row always stands whole.
        last = (last + each.height - 1) / each.height * each.height;
        down = (down + each.height / 2) / each.height * each.height;
    }
    down = view() == list ? 0 : std::clamp<std::int64_t>(down, 0, last);
    if (across == across_ && down == down_) return;
    across_ = static_cast<int>(across);
    down_ = static_cast<int>(down);
    if (!is(LVS_NOSCROLL)) {
        tell_bar(window(), SB_VERT, view() == list ? 0 : last + room.height(), room.height(), down_);
        tell_bar(window(), SB_HORZ, all.width, room.width(), across_);
    }
    invalidate();
    place_edit();
}

void list_view_control::show_row(int at) {
    if (!has_row(at)) return;
    const draw::rectangle place = place_of(at), room = body();
    std::int64_t across = across_, down = down_;
    if (view() != report) {
        if (place.right > room.right) across += place.right - room.right;
        if (place.left < room.left || place.width() > room.width()) across = across_ + place.left - room.left;
    }
    if (place.bottom > room.bottom)
        down += place.bottom - room.bottom + (view() == report ? cell().height / 2 : 0);
    if (place.top < room.top || place.height() > room.height()) down = down_ + place.top - room.top;
    scroll_to(across, down);
}

// Where the edit of a label stands. When its row is scrolled out above, it doesn't lie over the header.
draw::rectangle list_view_control::edited_label() {
    const draw::rectangle label = parts_of(edited_).label;
    return label.top < body().top ? label.moved(0, -body().top) : label;
}

// Scrolls to the label, also to the side, since a report may be wider than its window.
void list_view_control::show_edited_label() {
    show_row(edited_);
    if (view() != report || !has_row(edited_)) return;
    const int left = edited_label().left;
    if (left < 0 || left >= area().right) scroll_to(std::int64_t{across_} + left, down_);
}

void list_view_control::changed() {
    style_ = style();
    if (is(LVS_SINGLESEL) && rows_.chosen() > 1) {
        const int focused = next(none, LVIS_FOCUSED | LVIS_SELECTED);
        const followed kept(followed_, focused == none ? static_cast<int>(rows_.next_chosen()) : focused);
        if (!choose_no_other(kept)) return;
    }
    rows_changed(0, true);
}

void list_view_control::invalidate_row(std::int64_t at) {
    if (!has_row(at)) return;
    draw::rectangle place = place_of(at);
    if (view() == report) place.left = 0, place.right = std::max(place.right, area().right);
    place = place & body();
    if (!place.empty()) invalidate(seen()(place));
}

draw::colour list_view_control::ink(theme::state how) const {
    return how & theme::state::chosen     ? theme::text_colour(theme::part::row, how)
           : how & theme::state::disabled ? theme::colours().disabled_text
                                          : its_look().text;
}

void list_view_control::paint_picture(draw::painter& on, int at, const draw::rectangle& place,
                                      theme::state how) const {
    const auto& from = pictures_[view() == icons ? LVSIL_NORMAL : LVSIL_SMALL];
    const row& own = this->at(at);
    if (!from || own.picture < 0) return;
    const int overlay = overlay_of(own.state);
    from->put(on, seen()(place).corner(), own.picture,
              {.overlay = own.state & LVIS_OVERLAYMASK ? overlay : -1,
               .grey = how & theme::state::disabled,
               .transparency = own.state & LVIS_CUT ? 50 : 0});
}

void list_view_control::paint_mark(draw::painter& on, int at, const draw::rectangle& place,
                                   theme::state how) const {
    const int picture = this->at(at).state >> 12;
    if (place.empty() || !picture) return;
    const draw::rectangle mark_place = seen()(place);
    if (pictures_[LVSIL_STATE]) {
        const draw::size each = pictures_[LVSIL_STATE]->each();
        pictures_[LVSIL_STATE]->put(on,
                                    {mark_place.left + (place.width() - each.width) / 2,
                                     place.top + (place.height() - each.height) / 2},
                                    picture - 1);
    } else {
        using theme::state;
        const state mark =
            theme::when(picture == 2, state::checked) | theme::when(how & state::disabled, state::disabled);
        theme::paint(on, theme::part::check_mark, mark, mark_place);
    }
}

void list_view_control::paint_label(draw::painter& on, int at, const parts& where, theme::state how) {
    const std::u16string shown = text(at, 0);
    if (gone()) return;
    draw::text_options options;
    options.too_long = draw::shorten::end;
    options.right_to_left = style_of(window()).extended_style & WS_EX_RTLREADING;
    draw::rectangle room = where.label.shrunk(gap, 0);
    if (view() == icons) {
        options.across = draw::align::centre;
        options.wrap = !is(LVS_NOLABELWRAP);
        room = where.label.shrunk(gap, 1);
    } else {
        options.single = true;
        options.down = draw::level::middle;
        if (view() == report && header_.count()) options.across = header_[0].across;
    }
    room = seen()(room);
    options = seen()(options);
    const bool underlined =
        has_extended(LVS_EX_UNDERLINECOLD) || (has_extended(LVS_EX_UNDERLINEHOT) && at == hot_);
    if (underlined && has_extended(LVS_EX_ONECLICKACTIVATE | LVS_EX_TWOCLICKACTIVATE)) {
        draw::font_request line = font().request();
        line.underlined = true;
        on.write(room, shown, *draw::find_font(line), ink(how), options);
    } else {
        on.write(room, shown, font(), ink(how), options);
    }
}

// Paints the columns behind the label.
void list_view_control::paint_cells(draw::painter& on, int at, const parts& where, theme::state how) {
    const reading turned = seen();
    const draw::rectangle painted = turned(on.clipped());
    for (const int column : header_.shown()) {
        const header_strip::span along = header_.place_of(column);
        const draw::rectangle place{where.whole.left + along.left, where.whole.top,
                                    where.whole.left + along.right, where.whole.bottom};
        if (!column || (place & painted).empty()) continue;
        const std::u16string shown = text(at, column);
        if (gone()) return;
        on.write(turned(place.shrunk(margin, 0)), shown, font(), ink(how),
                 turned({.across = header_[column].across,
                         .down = draw::level::middle,
                         .single = true,
                         .too_long = draw::shorten::end}));
    }
}

void list_view_control::paint_row(draw::painter& on, int at) {
    using theme::state;
    const parts where = parts_of(at);
    if (gone()) return;
    const bool full = view() == report && has_extended(LVS_EX_FULLROWSELECT);
    const bool chosen =
        rows_.is_chosen(static_cast<std::size_t>(at)) && (focused() || is(LVS_SHOWSELALWAYS) || open_edit());
    const state base = theme::when(!enabled(), state::disabled) | theme::when(!focused(), state::inactive);
    const state how = base | theme::when(chosen || this->at(at).state & LVIS_DROPHILITED, state::chosen) |
                      theme::when(at == hot_, state::hot) |
                      theme::when(at == focus_ && focused(), state::focused);
    const draw::rectangle lit = seen()(full ? where.whole : where.label);
    theme::paint(on, theme::part::row, how, lit);
    paint_mark(on, at, where.mark, how);
    paint_picture(on, at, where.picture, how);
    paint_label(on, at, where, how);
    if (!gone() && view() == report) paint_cells(on, at, where, full ? how : base);
    if (gone()) return;
    if (has_extended(LVS_EX_GRIDLINES) && view() == report)
        theme::paint(on, theme::part::grid_line, state::normal,
                     {0, where.whole.bottom - 1, area().right, where.whole.bottom});
    if (how & state::focused && !is(LVS_SINGLESEL)) theme::paint(on, theme::part::focus, how, lit);
}

void list_view_control::paint(draw::painter& on) {
    const draw::rectangle room = body();
    {
        const auto inside = on.clip(room);
        const auto faded = on.fade(its_look().text_transparency);
        const reading turned = seen();
        const draw::rectangle painted = turned(on.clipped());
        const span to_paint = rows_in(painted);
        for (std::int64_t row = to_paint.begin; row < to_paint.end && has_row(row); ++row) {
            if ((place_of(row) & painted).empty()) continue;
            paint_row(on, static_cast<int>(row));
            if (gone()) return;
        }
        if (has_extended(LVS_EX_GRIDLINES) && view() == report)
            for (const int column : header_.shown()) {
                const int x = header_.place_of(column).right - across_ - 1;
                theme::paint(on, theme::part::grid_line, theme::state::normal,
                             turned({x, room.top, x + 1, room.bottom}));
            }
        if (holds_ == holds::band)
            theme::paint(on, theme::part::rubber_band, theme::state::normal,
                         turned(band_.moved(-across_, room.top - down_)));
    }
    if (has_header()) header_.paint(on, {0, 0, room.right, room.top}, across_, font(), enabled(), seen());
}

void list_view_control::describe(accessible& what, std::intptr_t part) {
    if (part == OBJID_CLIENT) {
        if (what.role == accessible_role::unknown)
            what.role = view() == report ? accessible_role::table : accessible_role::list;
        what.parts = static_cast<int>(rows_.size());
        what.current = focus_ + 1;
    } else if (has_row(part - 1)) {
        const int row = static_cast<int>(part - 1);
        what.role = accessible_role::list_item;
        for (int column = 0; column < std::max(1, static_cast<int>(header_.count())) && !gone(); ++column) {
            const std::u16string shown = text(row, column);
            if (!shown.empty()) what.name += (what.name.empty() ? u"" : u", ") + shown;
        }
        if (gone()) return;
        what.place = seen()(place_of(row)).moved(inner_on_screen(window()).corner());
        what.selectable = true;
        what.selected = rows_.is_chosen(static_cast<std::size_t>(row));
        what.focused = focused() && focus_ == row;
        what.checkable = has_extended(LVS_EX_CHECKBOXES);
        what.checked = what.checkable && at(row).state >> 12 == 2;
    }
}

}  // namespace gui
