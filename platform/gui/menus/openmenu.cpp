/*
 * Shows one menu in a window of its own: works out its size and place, paints it and tells which
 * item lies where. show must come first, as the layout reads the menu it stores. After that a
 * change sets changed_, and lay_out rebuilds rows_ when they are next needed. Rows count from the
 * top of the first one, without scrolling; area_in_window turns them into places in the window and
 * area_of into places on the screen. Presses from screen readers and the loss of the window are
 * passed to open_menus, which is held weakly.
 */
#include "gui/menus/openmenu.h"

#include <algorithm>

#include "draw/painter.h"
#include "gui/accessible.h"
#include "gui/controls/button/button.h"
#include "gui/menus/menuwindows.h"
#include "gui/menus/openmenus.h"
#include "gui/tips.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

constexpr int frame = 3, picture_size = 16, picture_column = 28, before_right = 24, after_text = 22,
              separator_height = 7, around_text = 7, arrow_height = 14;
constexpr draw::size cell{26, 24};  // of a grid

// Returns where a length begins beside a span: on the wished side if that has room, or more than the other.
int beside(int first, int last, int length, int least, int most, bool after) {
    // For a span of 100 to 120, a length of 50 and limits of 0 and 150, 30 is free after it and
    // 100 before it. If after was wished, the length does not fit there and begins at 50 instead.
    const int room_after = most - last, room_before = first - least;
    const bool fits = after ? length <= room_after : length <= room_before;
    if (!fits) after = room_after >= room_before;
    // The inner max keeps the upper bound of clamp from falling below the lower one, which would
    // be undefined. A length beyond the limits thus begins at least and runs over the far end.
    return std::clamp(after ? last : first - length, least, std::max(least, most - length));
}

draw::point place_of(const menu_anchor& at, draw::size size, const draw::rectangle& room) {
    const draw::rectangle& area = at.area;
    const auto inside = [&](int x) {
        // A menu wider than the room keeps its left edge on the screen.
        return std::clamp(x, room.left, std::max(room.left, room.right - size.width));
    };
    switch (at.how) {
        case menu_anchor::kind::below:
            // Mirrored menus line up with the right edge of the name, where reading begins.
            return {inside(at.mirrored ? area.right - size.width : area.left),
                    beside(area.top, area.bottom, size.height, room.top, room.bottom, true)};
        case menu_anchor::kind::beside:
            // Raised by the frame, so that the first row of a menu without heading or arrows
            // stands level with the item it belongs to.
            return {beside(area.left, area.right, size.width, room.left, room.right, !at.mirrored),
                    std::clamp(area.top - frame, room.top, std::max(room.top, room.bottom - size.height))};
        default:
            // A point is a span without length, so its edge is passed twice. Mirroring swaps the
            // sides: right opens to the left of the point.
            return {at.side == menu_side::centre
                        ? inside(area.left - size.width / 2)
                        : beside(area.left, area.left, size.width, room.left, room.right,
                                 (at.side == menu_side::right) != at.mirrored),
                    beside(area.top, area.top, size.height, room.top, room.bottom, true)};
    }
}

}  // namespace

std::unique_ptr<control> make_open_menu(HWND window) { return std::make_unique<open_menu>(window); }

open_menu::~open_menu() {
    // A window that goes before show was called has no menu to sign off from.
    if (shown_) menu_windows::remove(*shown_, window());
}

const draw::font& open_menu::font() const {
    return shown_->look().font ? *shown_->look().font : *theme::usual_font();
}

void open_menu::show(std::shared_ptr<menu> shown, const menu_anchor& anchor, std::weak_ptr<open_menus> all) {
    all_ = std::move(all);
    shown_ = std::move(shown);
    mirrored_ = anchor.mirrored;
    menu_windows::add(*shown_, window());
    const draw::rectangle room = room_on_screen(anchor.area.corner());
    // Has to be set before wanted_size, which limits the height to it.
    room_ = room.height();
    const draw::size size = wanted_size();
    const draw::point place = place_of(anchor, size, room);
    // Shown without activation, so the window that was active stays so.
    SetWindowPos(window(), HWND_TOPMOST, place.x, place.y, size.width, size.height,
                 SWP_NOACTIVATE | SWP_SHOWWINDOW);
    // SetWindowPos sends messages before it returns, and the menu may have been closed during
    // them.
    if (!gone()) show_pointer(window(), HTCLIENT);
}

void open_menu::lay_out() {
    // The flag starts as true, so the first call does the work; from then on rows_ holds until
    // menu_changed.
    if (!std::exchange(changed_, false)) return;
    rows_.clear();
    heading_ = right_width_ = 0;
    if (columns())
        lay_out_grid();
    else
        lay_out_rows();
    // current_ is a place in the menu. If a change leaves that place without a row, no item is
    // current.
    if (current_ >= 0 && std::ranges::find(rows_, current_, &row::item) == rows_.end()) current_ = -1;
}

void open_menu::lay_out_grid() {
    int count = 0;
    for (int place = 0; place < static_cast<int>(shown_->items().size()); ++place) {
        const menu_item& item = shown_->items()[static_cast<std::size_t>(place)];
        if (item.hidden || item.separator) continue;
        // The count of shown items, not the place, picks the cell, so hidden ones leave no gap.
        // With 4 columns the sixth shown item gets x = 1 * 26 and y = 1 * 24. lay_out comes here
        // with at least one column, so the division holds.
        const int x = count % columns() * cell.width, y = count / columns() * cell.height;
        rows_.push_back({place, y, y + cell.height, x, x + cell.width});
        ++count;
    }
    // Cells are added line by line, so the last one has the lowest bottom.
    length_ = rows_.empty() ? 0 : rows_.back().bottom;
    width_ = columns() * cell.width + 2 * frame;
}

void open_menu::lay_out_rows() {
    // At least 22, so that a picture of 16 fits with a small font.
    const int text_height = std::max(font().height() + around_text, picture_size + 6);
    int texts = 0, y = 0;
    for (int place = 0; place < static_cast<int>(shown_->items().size()); ++place) {
        const menu_item& item = shown_->items()[static_cast<std::size_t>(place)];
        if (item.hidden) continue;
        const int height = item.separator ? separator_height : text_height;
        rows_.push_back({place, y, y + height});
        y += height;
        if (item.separator) continue;
        const item_text text = text_of(item);
        const draw::text_options options{.single = true, .marks = draw::ampersands::underlined};
        // Must be the font that paint_row writes the name in, or the width would not fit the text.
        const draw::font& its_font = item.usual || item.heading ? *theme::caption_font() : font();
        texts = std::max(texts, draw::measure(its_font, text.name, options).width);
        if (!text.right.empty()) right_width_ = std::max(right_width_, font().width(text.right));
    }
    const std::u16string& heading = shown_->look().heading;
    heading_ = heading.empty() ? 0 : text_height;
    length_ = y;
    const int right = right_width_ ? before_right + right_width_ : 0;
    // With names up to 100 wide and right texts up to 50, this is 28 + 100 + (24 + 50) + 22 + 6 =
    // 230.
    width_ = picture_column + texts + right + after_text + 2 * frame;
    if (heading_) width_ = std::max(width_, theme::caption_font()->width(heading) + 2 * (frame + 8));
}

int open_menu::item_beside(int steps) {
    lay_out();
    const auto found = std::ranges::find(rows_, current_, &row::item);
    if (found == rows_.end()) return rows_.empty() ? -1 : rows_.front().item;
    // Steps count rows, not places in the menu, so hidden items are passed over. In a grid of 10
    // cells, 4 steps on from cell 7 would be 11, so the current item stays.
    const auto next = found - rows_.begin() + steps;
    return next < 0 || next >= std::ssize(rows_) ? current_ : rows_[static_cast<std::size_t>(next)].item;
}

draw::rectangle open_menu::area_in_window(const row& which) const {
    const draw::rectangle rows = rows_area();
    const int top = rows.top - scrolled_ + which.top, bottom = rows.top - scrolled_ + which.bottom;
    // A right edge of INT32_MAX stands for a row over the whole width; arithmetic with it is
    // avoided here.
    if (which.right == INT32_MAX) return {rows.left, top, rows.right, bottom};
    // Mirrored cells are counted from the right: with the rows ending at 107, the cell from 0 to
    // 26 stands from 81 to 107.
    return mirrored_ ? draw::rectangle{rows.right - which.right, top, rows.right - which.left, bottom}
                     : draw::rectangle{rows.left + which.left, top, rows.left + which.right, bottom};
}

draw::size open_menu::wanted_size() {
    lay_out();
    // An empty menu still gets 8 between its frames. A menu longer than the monitor is cut to its
    // height and scrolls.
    return {width_, std::min(room_, std::max(length_, 8) + heading_ + 2 * frame)};
}

draw::rectangle open_menu::rows_area() const {
    draw::rectangle inside = area().shrunk(frame);
    inside.top += heading_;
    // Room for arrows is taken when the rows do not fit without them. In a window 300 high with no
    // heading 294 is left; a length of 400 does not fit, so the rows get 294 - 28 = 266. The
    // result follows the window's present size.
    if (length_ > inside.height()) inside = inside.shrunk(0, arrow_height);
    return inside;
}

void open_menu::menu_changed() {
    changed_ = true;
    if (refreshes_) return;
    // The call finds the menu through its window instead of holding this, as the menu may be
    // closed before it runs.
    refreshes_ = post_call(window(), [window = window()] {
        if (auto* const alive = control_of<open_menu>(window)) alive->refresh();
    });
}

void open_menu::refresh() {
    refreshes_ = false;
    const draw::size size = wanted_size();
    // Moves by nothing, but brings the old offset back into range if the menu has become shorter.
    scroll(0);
    invalidate();
    SetWindowPos(window(), nullptr, 0, 0, size.width, size.height,
                 SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
}

void open_menu::scroll(int amount) {
    lay_out();
    // With a length of 400 and 266 in view the offset ends at 134; where all rows fit it is 0.
    const int most = std::max(0, length_ - rows_area().height());
    const int now = std::clamp(scrolled_ + amount, 0, most);
    if (std::exchange(scrolled_, now) != now) invalidate();
}

void open_menu::set_current(int item) {
    lay_out();
    if (current_ != item) {
        const draw::point corner = inner_on_screen(window()).corner();
        // A braced list is evaluated from left to right, so the exchange yields the old item first
        // and both old and new are repainted. area_of answers in screen coordinates, which are
        // moved back into the window.
        for (const int changed : {std::exchange(current_, item), item})
            if (changed >= 0) invalidate(area_of(changed).moved({-corner.x, -corner.y}));
    }
    // Goes on even if the item was current before, so that the tip is renewed and the item comes
    // back into view.
    const auto found = std::ranges::find(rows_, item, &row::item);
    if (columns()) {
        // Cells show a picture without text, so the text is offered as a tip. With no current cell
        // an empty area and text replace the old tip.
        const bool has_tip = found != rows_.end();
        offer_tip(window(), has_tip ? area_in_window(*found) : draw::rectangle(),
                  has_tip ? shown_->items()[static_cast<std::size_t>(item)].text : std::u16string());
    }
    if (found == rows_.end()) return;
    const int height = rows_area().height();
    if (found->top < scrolled_) scroll(found->top - scrolled_);
    // With 100 in view from 50 on, a row from 140 to 165 scrolls by 165 - 50 - 100 = 15, just
    // enough to show its bottom.
    if (found->bottom > scrolled_ + height) scroll(found->bottom - scrolled_ - height);
}

draw::rectangle open_menu::area_of(int item) {
    lay_out();
    const auto found = std::ranges::find(rows_, item, &row::item);
    return found == rows_.end() ? draw::rectangle()
                                : area_in_window(*found).moved(inner_on_screen(window()).corner());
}

int open_menu::item_at(draw::point on_screen) {
    lay_out();
    const draw::point place = on_screen - inner_on_screen(window()).corner();
    const draw::rectangle rows = rows_area();
    // Heading, frame and arrows lie outside the rows and count as no item.
    if (!rows.contains(place)) return -1;
    const int y = place.y - rows.top + scrolled_;
    // Finds the first row that ends below y; bottoms never decrease, so a binary search works.
    // With bottoms of 25, 50 and 75, y = 25 belongs to the second row.
    auto found = std::ranges::upper_bound(rows_, y, {}, &row::bottom);
    if (columns())
        found = std::find_if(found, rows_.end(),
                             [&](const row& each) { return area_in_window(each).contains(place); });
    if (found == rows_.end()) return -1;
    const menu_item& item = shown_->items()[static_cast<std::size_t>(found->item)];
    // Disabled items are returned too; whether an item can be pressed is not decided here.
    return item.separator || item.heading ? -1 : found->item;
}

int open_menu::arrow_at(draw::point on_screen) {
    lay_out();
    const draw::point place = on_screen - inner_on_screen(window()).corner();
    const draw::rectangle rows = rows_area();
    // Without arrows there is nothing to hit, nor beside the rows.
    if (length_ <= rows.height() || place.x < rows.left || place.x >= rows.right) return 0;
    if (place.y < rows.top && place.y >= rows.top - arrow_height) return -1;
    return place.y >= rows.bottom && place.y < rows.bottom + arrow_height ? 1 : 0;
}

void open_menu::paint(draw::painter& on) {
    // The window may be asked to paint before show has given it a menu.
    if (!shown_) return;
    lay_out();
    const menu_look& look = shown_->look();
    const draw::rectangle whole = area(), rows = rows_area();
    theme::paint(on, theme::part::menu, theme::state::normal, whole);
    // Leaves the outermost pixel to the theme, so the menu keeps its border.
    if (look.background) on.fill(whole.shrunk(1), *look.background);
    if (heading_) {
        const draw::rectangle place{1, 1, whole.right - 1, frame + heading_ - 1};
        theme::paint(on, theme::part::face, theme::state::normal, place);
        on.write(place.shrunk(8, 0), look.heading, *theme::caption_font(),
                 theme::text_colour(theme::part::face),
                 {.across = mirrored_ ? draw::align::right : draw::align::left,
                  .down = draw::level::middle,
                  .single = true,
                  .right_to_left = mirrored_});
    }
    if (length_ > rows.height()) {
        const auto arrow = [&](theme::part part, bool works, int top) {
            theme::paint(on, part, theme::when(!works, theme::state::disabled),
                         {rows.left, top, rows.right, top + arrow_height});
        };
        // Each arrow looks disabled once its end is reached: up at offset 0, down at the greatest
        // offset that scroll allows.
        arrow(theme::part::arrow_up, scrolled_ > 0, rows.top - arrow_height);
        arrow(theme::part::arrow_down, scrolled_ < length_ - rows.height(), rows.bottom);
    }
    // Rows that are scrolled halfway out must not paint over the heading or the arrows.
    const auto inside = on.clip(rows);
    const draw::rectangle seen = on.clipped();
    // Begins with the first row that is not wholly scrolled out and stops below the part to be
    // painted, so a long menu costs no more than what is seen.
    for (auto each = std::ranges::upper_bound(rows_, scrolled_, {}, &row::bottom); each != rows_.end();
         ++each) {
        const draw::rectangle place = area_in_window(*each);
        if (place.top >= seen.bottom) break;
        if (columns())
            paint_cell(on, *each, place);
        else
            paint_row(on, *each, place);
    }
}

void open_menu::paint_cell(draw::painter& on, const row& which, const draw::rectangle& place) const {
    const menu_item& item = shown_->items()[static_cast<std::size_t>(which.item)];
    const theme::state state = theme::when(!item.enabled, theme::state::disabled) |
                               theme::when(which.item == current_, theme::state::hot) |
                               theme::when(item.checked, theme::state::checked);
    theme::paint(on, theme::part::tool_button, state, place.shrunk(1));
    if (item.picture)
        on.put({place.left + (cell.width - picture_size) / 2, place.top + (cell.height - picture_size) / 2},
               *item.picture,
               {.area = {picture_size, picture_size},
                .grey = !item.enabled,
                .transparency = item.enabled ? 0 : 50});
}

void open_menu::paint_row(draw::painter& on, const row& which, const draw::rectangle& place) const {
    const menu_item& item = shown_->items()[static_cast<std::size_t>(which.item)];
    const menu_look& look = shown_->look();
    if (item.separator) return theme::paint(on, theme::part::menu_separator, theme::state::normal, place);
    // The menu's own mark colour takes the place of the hot state, as in the bar.
    const bool has_own_mark = look.chosen && which.item == current_;
    const theme::state state = theme::when(!item.enabled, theme::state::disabled) |
                               theme::when(which.item == current_ && !has_own_mark, theme::state::hot) |
                               theme::when(mirrored_, theme::state::mirrored);
    if (has_own_mark) on.fill(place, *look.chosen);
    theme::paint(on, theme::part::menu_item, state, place);
    const auto part = [&](int from, int to) {  // counts from the side where people begin to read
        // In a row from 3 to 227, part(28, 224) is 31 to 227, and mirrored 3 to 199.
        return mirrored_ ? draw::rectangle{place.right - to, place.top, place.right - from, place.bottom}
                         : draw::rectangle{place.left + from, place.top, place.left + to, place.bottom};
    };
    const draw::rectangle mark = part(2, picture_column - 4);
    if (item.picture) {
        // Just the corner is used, so right and bottom stay 0.
        const draw::rectangle at{mark.left + (mark.width() - picture_size) / 2,
                                 mark.top + (mark.height() - picture_size) / 2, 0, 0};
        // Beside a picture there is no room for a check mark, so a checked button is painted
        // behind it, and therefore first.
        if (item.checked)
            theme::paint(on, theme::part::tool_button, theme::state::checked, mark.shrunk(0, 1));
        on.put(at.corner(), *item.picture,
               {.area = {picture_size, picture_size},
                .grey = !item.enabled,
                .transparency = item.enabled ? 0 : 50});
    } else if (item.checked) {
        theme::paint(on, theme::part::menu_check, state, mark);
    }
    // The menu's own text colour gives way to the theme's where the item is disabled or the theme
    // marks it with an accent.
    const bool is_lit = theme::has_accent(theme::part::menu_item, state),
               has_own_text = look.text && item.enabled && !is_lit;
    const draw::colour ink = has_own_text ? *look.text : theme::text_colour(theme::part::menu_item, state);
    const item_text text = text_of(item);
    draw::text_options options{.across = mirrored_ ? draw::align::right : draw::align::left,
                               .down = draw::level::middle,
                               .single = true,
                               .marks = draw::ampersands::underlined,
                               .right_to_left = mirrored_};
    const int width = place.width();
    on.write(part(picture_column, width), text.name,
             item.usual || item.heading ? *theme::caption_font() : font(),
             item.heading && !look.text ? theme::colours().quiet_text : ink, options);
    // Ampersands in the right text are ordinary characters, not marks of a letter.
    options.marks = draw::ampersands::plain;
    if (!text.right.empty())
        on.write(part(width - after_text - right_width_, width), text.right, font(),
                 has_own_text || is_lit || !item.enabled ? ink : theme::colours().quiet_text, options);
    if (item.below) theme::paint(on, theme::part::menu_arrow, state, part(width - after_text + 4, width - 2));
}

std::intptr_t open_menu::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    // Tells Windows that the background is done, as paint covers the whole window; erasing it
    // first would flicker.
    if (number == WM_ERASEBKGND) return 1;
    // The lock keeps the group of menus alive during the calls below, and gives null if it has
    // gone already.
    const auto all = number == WM_DESTROY || number == BM_CLICK ? all_.lock() : nullptr;
    if (all && number == WM_DESTROY) all->lost(window());
    // The first parameter is a part number as describe counts them, from 1. Other numbers go on to
    // control.
    if (all && number == BM_CLICK && first && first <= rows_.size()) {
        all->press(window(), rows_[first - 1].item);
        return 0;
    }
    return control::handle(number, first, second);
}

void open_menu::describe(accessible& what, std::intptr_t part) {
    if (!shown_) return;
    lay_out();
    // OBJID_CLIENT is negative, so it cannot be taken for a part.
    if (part == OBJID_CLIENT) {
        what.role = accessible_role::menu;
        what.number = shown_->number();
        what.name = shown_->look().heading;
        what.parts = static_cast<int>(rows_.size());
        const auto found = std::ranges::find(rows_, current_, &row::item);
        if (found != rows_.end()) what.current = static_cast<int>(found - rows_.begin()) + 1;
    } else if (part > 0 && part <= std::ssize(rows_)) {
        // A part counts rows and place counts items of the menu; hidden items make the two differ.
        const int place = rows_[static_cast<std::size_t>(part - 1)].item;
        const menu_item& item = shown_->items()[static_cast<std::size_t>(place)];
        const item_text text = text_of(item);
        what.role = item.separator ? accessible_role::separator : accessible_role::menu_item;
        what.name = text.name;
        std::erase(what.name, u'&');
        what.number = item.command;
        what.shortcut = text.right;
        what.place = area_of(place);
        what.enabled = item.enabled;
        what.checkable = what.checked = item.checked;
        what.expandable = item.below != nullptr;
        what.focused = place == current_;
        if (!item.separator && !item.heading) what.action = u"press";
    }
}

}  // namespace gui
