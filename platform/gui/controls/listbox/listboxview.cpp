// What keys and the pointer do in a list box, where its rows stand and how they look.

#include "draw/painter.h"
#include "gui/accessible.h"
#include "gui/controls/listbox/listboxcontrol.h"
#include "gui/controls/scrolling.h"
#include "gui/keys.h"
#include "gui/theme/theme.h"
#include "gui/typing.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

constexpr int text_margin = 3, picture_gap = 2, around_text = 6;

}  // namespace

int list_box_control::content_height() const {
    const int of_pictures = pictures_ ? std::min(pictures_->each.height, 0xFFFF) : 0;
    return std::max({1, height_ ? height_ : font().height(), of_pictures});
}

int list_box_control::row_height() const {
    return std::max(content_height(), height_ ? 0 : font().height() + around_text);
}

int list_box_control::rows_in_view() const { return std::max(1, area().height() / row_height()); }

draw::rectangle list_box_control::place_of(std::int64_t row) const {
    const std::int64_t height = row_height();
    const auto top = static_cast<int>(std::clamp<std::int64_t>((row - top_) * height, -0xFFFFFF, 0xFFFFFF));
    return {0, top, area().right, top + static_cast<int>(height)};
}

int list_box_control::row_at(draw::point place) const {
    if (!area().contains(place)) return none;
    const int row = top_ + place.y / row_height();
    return has_row(row) ? row : none;
}

void list_box_control::invalidate_row(std::int64_t row) { invalidate(place_of(row) & area()); }

// Asks the parent once how high the rows are that it draws. Without an answer they follow the font.
void list_box_control::measure() {
    const DRAWITEMSTRUCT item = drawn_for();
    if (!item.hwndItem || std::exchange(asked_height_, true) || pictures_ || !is(LBS_OWNERDRAWFIXED)) return;
    const auto usual = static_cast<std::uint32_t>(row_height());
    MEASUREITEMSTRUCT wish{item.CtlType, item.CtlID, 0, 0, usual, 0};
    SendMessageW(GetParent(item.hwndItem), WM_MEASUREITEM, item.CtlID, reinterpret_cast<LPARAM>(&wish));
    if (gone() || !wish.itemHeight || wish.itemHeight == usual) return;
    height_ = static_cast<int>(std::min(wish.itemHeight, 0xFFFFU));
}

draw::text_options list_box_control::text_options() const {
    const std::uint32_t extended = style_of(window()).extended_style;
    return {.across = extended & WS_EX_RIGHT ? draw::align::right : draw::align::left,
            .down = draw::level::middle,
            .single = true,
            .right_to_left = (extended & WS_EX_RTLREADING) != 0};
}

int list_box_control::widest() const {
    if (widest_ != none) return widest_;
    const draw::font& with = font();
    int found = 0;
    for (std::size_t row = 0; row < rows_.size(); ++row) {
        const std::u16string& text = rows_[row].text;
        const bool plain = text.find(u'\t') == std::u16string::npos;
        found = std::max(found, plain ? with.width(text) : draw::measure(with, text, text_options()).width);
    }
    return widest_ = found + 2 * text_margin + (pictures_ ? pictures_->each.width + picture_gap : 0);
}

void list_box_control::update_bars() {
    const bool stays = is(LBS_DISABLENOSCROLL);
    tell_bar(window(), SB_VERT, static_cast<std::int64_t>(rows_.size()), rows_in_view(), top_, stays);
    if (gone() || !(part_of(window())->wanted_bars & WS_HSCROLL)) return;
    tell_bar(window(), SB_HORZ, extent_ ? extent_ : widest(), area().width(), across_, stays);
    if (!gone()) scroll_to(top_, across_);
}

void list_box_control::changed() {
    widest_ = none;
    if (!several() && rows_.chosen() > 1)
        choose_only(rows_.is_chosen(static_cast<std::size_t>(caret_)) ? caret_ : first_chosen());
    if (is(LBS_SORT)) sort();
    measure();
    if (!gone()) scroll_to(top_, across_);
    if (!gone()) rows_changed(0, true);
}

void list_box_control::scroll_to(std::int64_t top, std::int64_t across) {
    const auto last = static_cast<std::int64_t>(rows_.size()) - rows_in_view();
    top = std::clamp<std::int64_t>(top, 0, std::max<std::int64_t>(0, last));
    const part* const own = part_of(window());
    const int width = !own || !(own->wanted_bars & WS_HSCROLL) ? 0 : extent_ ? extent_ : widest();
    across = std::clamp<std::int64_t>(across, 0, std::max(0, width - area().width()));
    if (top == top_ && across == across_) return;
    top_ = static_cast<int>(top);
    across_ = static_cast<int>(across);
    tell_bar(window(), SB_VERT, static_cast<std::int64_t>(rows_.size()), rows_in_view(), top_,
             is(LBS_DISABLENOSCROLL));
    if (width) tell_bar(window(), SB_HORZ, width, area().width(), across_, is(LBS_DISABLENOSCROLL));
    invalidate();
}

void list_box_control::show_row(int row) {
    if (!has_row(row)) return;
    const int view = rows_in_view();
    if (row < top_)
        scroll_to(row, across_);
    else if (row >= top_ + view)
        scroll_to(row - view + 1, across_);
}

// Chooses for the user, and tells the parent if the choice has changed.
void list_box_control::choose(int row, bool extend, bool keep) {
    if (!has_row(row)) return;
    const auto place = static_cast<std::size_t>(row);
    bool told = false;
    const auto set = [&](std::size_t at, bool chosen) {
        if (rows_.choose(at, chosen)) told = true, invalidate_row(static_cast<std::int64_t>(at));
        return true;
    };
    const int old = caret_;
    caret_ = row;
    if (!several() || !extend || anchor_ == none) anchor_ = row;
    if (keep && !extend)
        set(place, !rows_.is_chosen(place));
    else
        choose_span(rows_, static_cast<std::size_t>(anchor_), place, keep, set);
    invalidate_row(old);
    invalidate_row(row);
    show_row(row);
    if (told) tell(LBN_SELCHANGE);
}

void list_box_control::press(draw::point place) {
    end_search(field());
    if (!lead_press(window(), field()) || gone()) return;
    SetCapture(window());
    if (gone()) return;
    drag_.begin(place);
    const bool extended = is(LBS_EXTENDEDSEL), each = !extended && several();
    const int row = row_at(place);
    if (row != none)
        choose(row, extended && GetKeyState(VK_SHIFT) < 0, each || (extended && GetKeyState(VK_CONTROL) < 0));
}

void list_box_control::drag_to(draw::point place) {
    if (rows_.empty()) return;
    const int down = place.y < 0 ? -1 : place.y >= area().bottom ? rows_in_view() : place.y / row_height();
    const int row = std::clamp(top_ + down, 0, static_cast<int>(rows_.size()) - 1);
    if (row != caret_ && (!several() || is(LBS_EXTENDEDSEL))) choose(row, several(), false);
}

bool list_box_control::answer_pointer(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    switch (number) {
        case WM_LBUTTONDOWN: press(place_in(second)); return true;
        case WM_LBUTTONDBLCLK:
            press(place_in(second));
            if (!gone() && row_at(place_in(second)) != none) tell(LBN_DBLCLK);
            return true;
        default:
            return drag_.answer(window(), area(), number, first, second,
                                [this](draw::point place) { drag_to(place); });
    }
}

int list_box_control::moved_by(std::uintptr_t key, int from) const {
    if (rows_.empty()) return none;
    const int last = static_cast<int>(rows_.size()) - 1, page = std::max(1, rows_in_view() - 1);
    const auto within = [last](int row) { return std::clamp(row, 0, last); };
    switch (key) {
        case VK_UP:
        case VK_LEFT: return within(from - 1);
        case VK_DOWN:
        case VK_RIGHT: return within(from + 1);
        case VK_PRIOR: return within(from - page);
        case VK_NEXT: return within(std::max(from, 0) + page);
        case VK_HOME: return 0;
        case VK_END: return last;
        default: return none;
    }
}

bool list_box_control::press_key(std::uintptr_t key) {
    const bool shift = GetKeyState(VK_SHIFT) < 0, control = GetKeyState(VK_CONTROL) < 0;
    if ((key == VK_LEFT || key == VK_RIGHT) && part_of(window())->wanted_bars & WS_HSCROLL) {
        const int step = 4 * font().average_width();
        scroll_to(top_, across_ + (key == VK_LEFT ? -step : step));
        return true;
    }
    const auto text_of = [this](std::size_t row) { return text(row); };
    if (key == VK_SPACE && several() && caret_ != none &&
        !searches_blank(field(), rows_[caret_].text, rows_.size(), text_of)) {
        end_search(field());
        choose(caret_, false, !is(LBS_EXTENDEDSEL) || control);
        return true;
    }
    const int row = moved_by(key, caret_);
    if (row == none) return false;
    if (several() && (!is(LBS_EXTENDEDSEL) || (control && !shift)))
        move_caret(row);
    else
        choose(row, shift, false);
    return true;
}

int list_box_control::found_by(char16_t letter) {
    const auto text_of = [this](std::size_t row) { return text(row); };
    return static_cast<int>(
        row_of_letter(field(), letter, rows_.size(), caret_, text_of, field() != window()));
}

void list_box_control::move_caret(int row) {
    invalidate_row(std::exchange(caret_, row));
    invalidate_row(row);
    show_row(row);
}

void list_box_control::type(char16_t letter) {
    if (!searches(field(), letter) || GetKeyState(VK_CONTROL) < 0 ||
        (letter == u' ' && several() && !is_searching(field())))
        return;
    const int row = found_by(letter);
    if (row == none) return;
    if (several() && !is(LBS_EXTENDEDSEL))
        move_caret(row);
    else
        choose(row, false, false);
}

DRAWITEMSTRUCT list_box_control::drawn_for() const {
    DRAWITEMSTRUCT item{};
    item.CtlType = ODT_LISTBOX;
    item.CtlID = static_cast<std::uint32_t>(GetDlgCtrlID(window()));
    item.hwndItem = window();
    return item;
}

void list_box_control::draw_by_parent(draw::painter& on, std::size_t row, const draw::rectangle& place,
                                      theme::state how, std::uint32_t more_item_state) const {
    DRAWITEMSTRUCT item = drawn_for();
    item.itemID = static_cast<std::uint32_t>(row);
    item.itemAction = ODA_DRAWENTIRE;
    item.itemState = (how & theme::state::chosen ? ODS_SELECTED : 0) |
                     (how & theme::state::disabled ? ODS_DISABLED : 0) |
                     (how & theme::state::focused ? ODS_FOCUS : 0) | more_item_state;
    item.hDC = on.number();
    item.rcItem = as_rect(place);
    item.itemData = static_cast<std::uintptr_t>(rows_[row].data);
    SendMessageW(GetParent(item.hwndItem), WM_DRAWITEM, item.CtlID, reinterpret_cast<LPARAM>(&item));
}

void list_box_control::paint_row(draw::painter& on, std::size_t row, const draw::rectangle& place,
                                 theme::state how, std::uint32_t more_item_state) const {
    using theme::state;
    if (!pictures_ && is(LBS_OWNERDRAWFIXED)) return draw_by_parent(on, row, place, how, more_item_state);
    const list_box_control::row& shown = rows_[row];
    draw::rectangle room = place;
    if (pictures_) {
        const bool right = text_options().across == draw::align::right;
        const draw::size each = pictures_->each;
        const draw::point at{right ? place.right - each.width : place.left,
                             place.top + (place.height() - each.height) / 2};
        if (pictures_->pictures && shown.data > 0 && shown.data <= pictures_->pictures->count())
            pictures_->pictures->put(on, at, static_cast<int>(shown.data) - 1,
                                     {.grey = how & state::disabled});
        (right ? room.right : room.left) += right ? -each.width : each.width;
    }
    paint_text(on, shown.text, room, how);
}

void list_box_control::paint_text(draw::painter& on, std::u16string_view text, const draw::rectangle& place,
                                  theme::state how) const {
    using theme::state;
    const look& own = its_look();
    const draw::colour ink = how & state::chosen     ? theme::text_colour(theme::part::row, how)
                             : how & state::disabled ? theme::colours().disabled_text
                                                     : own.text;
    draw::text_options options = text_options();
    std::vector<int> stops;
    if (is(LBS_USETABSTOPS))
        for (const std::int32_t stop : stops_)
            stops.push_back(std::clamp(stop, 1, 0xFFFF) * font().average_width() / 4);
    if (stops.size() == 1) options.tab = std::max(1, stops[0]);
    options.stops = stops;
    options.beyond = true;
    const auto faded = on.fade(how & state::chosen ? 0 : own.text_transparency);
    on.write(place.shrunk(text_margin, 0), text, font(), ink, options);
}

void list_box_control::paint(draw::painter& on) {
    using theme::state;
    const draw::rectangle room = area(), seen = on.clipped();
    const int height = row_height();
    // An open list that belongs to a field has the pointer, and never the focus.
    const bool is_used = focused() || GetCapture() == window();
    const state always = theme::when(!enabled(), state::disabled) | theme::when(!is_used, state::inactive);
    for (int row = top_ + std::max(0, seen.top) / height; has_row(row); ++row) {
        draw::rectangle place = place_of(row);
        if (place.top >= std::min(seen.bottom, room.bottom)) break;
        const auto at = static_cast<std::size_t>(row);
        const state how = always | theme::when(rows_.is_chosen(at), state::chosen) |
                          theme::when(focused() && row == caret_, state::focused);
        place.left -= across_;
        if (across_) place.right = std::max(place.right, place.left + (extent_ ? extent_ : widest()));
        theme::paint(on, theme::part::row, how, place);
        paint_row(on, at, place, how);
        if (gone()) return;
        if (several() && how & state::focused) theme::paint(on, theme::part::focus, how, place);
    }
}

void list_box_control::describe(accessible& what, std::intptr_t part) {
    if (part == OBJID_CLIENT) {
        if (what.role == accessible_role::unknown) what.role = accessible_role::list;
        what.parts = static_cast<int>(rows_.size());
        what.current = caret_ + 1;
    } else if (has_row(part - 1)) {
        const auto row = static_cast<std::size_t>(part - 1);
        what.name = rows_[row].text;
        what.role = accessible_role::list_item;
        what.place = place_of(part - 1).moved(inner_on_screen(window()).corner());
        what.selectable = true;
        what.selected = rows_.is_chosen(row);
        what.focused = (focused() || GetCapture() == window()) && caret_ == part - 1;
    }
}

}  // namespace gui
