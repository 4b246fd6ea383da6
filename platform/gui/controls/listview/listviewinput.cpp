// What keys and the pointer do in a list view.
#include <cstdlib>

#include "gui/controls/common.h"
#include "gui/controls/labeledit.h"
#include "gui/controls/listview/listviewcontrol.h"
#include "gui/controls/scrolling.h"
#include "gui/keys.h"
#include "gui/pointers.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

constexpr std::uint32_t on_label = 4, on_mark = 8;

bool is_down(int key) { return GetKeyState(key) < 0; }

}  // namespace

bool list_view_control::choose_none() {
    return choose_span(rows_, rows_.size(), rows_.size(), false, [this](std::size_t row, bool) {
        return set_state(static_cast<int>(row), 0, LVIS_SELECTED);
    });
}

bool list_view_control::choose_no_other(const followed& row) {
    for (std::size_t each = rows_.next_chosen(); each != row_list::none; each = rows_.next_chosen(each + 1))
        if (static_cast<int>(each) != row && !set_state(static_cast<int>(each), 0, LVIS_SELECTED))
            return false;
    return true;
}

// Chooses a row for the user. `extend` takes all rows from the anchor on, `keep` leaves others chosen.
bool list_view_control::choose(int at, bool extend, bool keep) {
    if (!has_row(at)) return true;
    const auto row = static_cast<std::size_t>(at);
    const bool several = !is(LVS_SINGLESEL);
    if (!several || !extend || !has_row(anchor_)) anchor_ = at;
    const followed own(followed_, at);
    const auto set = [this](std::size_t each, bool chosen) {
        return set_state(static_cast<int>(each), chosen ? LVIS_SELECTED : 0, LVIS_SELECTED);
    };
    const bool lives = keep && !extend && several
                           ? set(row, !rows_.is_chosen(row))
                           : choose_span(rows_, static_cast<std::size_t>(anchor_), row, keep, set);
    if (!lives) return false;
    if (own != none && !set_state(own, LVIS_FOCUSED, LVIS_FOCUSED)) return false;
    if (own != none) show_row(own);
    return !gone();
}

void list_view_control::toggle_mark(int at) {
    const std::uint32_t now = this->at(at).state >> 12 == 2 ? 0x1000 : 0x2000;
    set_state(at, now, LVIS_STATEIMAGEMASK);
}

void list_view_control::activate(int at) { tell(LVN_ITEMACTIVATE, at); }

void list_view_control::set_hot(int at) {
    const int before = std::exchange(hot_, at);
    if (before == at) return;
    invalidate_row(before);
    invalidate_row(at);
}

bool list_view_control::press_header(draw::point place, bool twice) {
    if (place.y >= header_height()) return false;
    const header_strip::hit what = header_.at(place.x + across_);
    if (what.column == none || (!what.edge && is(LVS_NOSORTHEADER) && !has_extended(LVS_EX_HEADERDRAGDROP)))
        return true;
    if (twice && what.edge) {
        fit_column(what.column);
        return true;
    }
    header_.held = what;
    pressed_ = none;
    holds_ = holds::header;
    from_ = place;
    SetCapture(window());
    invalidate();
    return true;
}

void list_view_control::drag_header(draw::point place) {
    const header_strip::hit held = header_.held;
    if (!header_.has(held.column)) return;
    if (held.edge) {
        header_[held.column].width = std::max(0, place.x + across_ - header_.place_of(held.column).left);
    } else if (has_extended(LVS_EX_HEADERDRAGDROP) && std::abs(place.x - from_.x) > drag_distance) {
        pressed_ = held.column;  // the column is moved, not clicked
        header_.move(held.column, place.x + across_);
    } else {
        return;
    }
    update_bars();
    invalidate();
}

void list_view_control::release_header(draw::point place) {
    const header_strip::hit held = std::exchange(header_.held, {});
    const bool moved = std::exchange(pressed_, none) != none;
    holds_ = holds::nothing;
    ReleaseCapture();
    if (gone()) return;
    invalidate();
    const bool clicked = !held.edge && !moved && header_.at(place.x + across_) == held && place.y >= 0 &&
                         place.y < header_height();
    if (clicked && !is(LVS_NOSORTHEADER)) tell(LVN_COLUMNCLICK, -1, held.column);
}

void list_view_control::press(draw::point place, bool twice) {
    forget_click();
    end_search(window());
    keep_others_ = false;
    if (press_header(place, twice)) return;
    const bool had_focus = focused();
    if (!take_press()) return;
    LVHITTESTINFO found{{place.x, place.y}, 0, 0, 0};
    const int row = hit(found);
    if (gone()) return;
    from_ = pointer_ = place;
    pressed_ = row;
    const bool shift = is_down(VK_SHIFT), control = is_down(VK_CONTROL);
    if (row != none && found.flags == on_mark && has_extended(LVS_EX_CHECKBOXES)) {
        toggle_mark(row);
        return;
    }
    if (row == none) {
        if (!shift && !control && !choose_none()) return;
        if (view() == icons || view() == small_icons) {
            if (is(LVS_SINGLESEL)) return;
            holds_ = holds::band;
            band_ = {place.x + across_, place.y - body().top + down_, 0, 0};
            band_.right = band_.left, band_.bottom = band_.top;
        }
    } else {
        const bool chosen = rows_.is_chosen(static_cast<std::size_t>(row));
        edits_next_ = had_focus && chosen && !twice && !shift && !control && found.flags == on_label &&
                      is(LVS_EDITLABELS) && row == focus_;
        // Several chosen rows can be dragged together.
        keep_others_ = chosen && !shift && !control && rows_.chosen() > 1;
        if (keep_others_ ? !set_state(row, LVIS_FOCUSED, LVIS_FOCUSED) : !choose(row, shift, control)) return;
        if (!twice) holds_ = holds::row;
    }
    if (!twice) {
        SetCapture(window());
        return;
    }
    // Choosing may have run a script that changed the rows. `pressed_` follows its row, `row` doesn't.
    tell(NM_DBLCLK, pressed_, found.iSubItem, place);
    if (!gone() && pressed_ != none && !has_extended(LVS_EX_ONECLICKACTIVATE)) activate(pressed_);
}

void list_view_control::press_right(draw::point place) {
    if (place.y < header_height()) return;
    if (!take_press()) return;
    LVHITTESTINFO found{{place.x, place.y}, 0, 0, 0};
    const int row = hit(found);
    if (gone()) return;
    pressed_ = right_row_ = row;
    from_ = place;
    if (row == none)
        choose_none();
    else if (!rows_.is_chosen(static_cast<std::size_t>(row)))
        choose(row, false, false);
}

void list_view_control::stretch_band(draw::point place) {
    const draw::point to{place.x + across_, place.y - body().top + down_},
        start{from_.x + across_, from_.y - body().top + down_};
    band_ = {std::min(start.x, to.x), std::min(start.y, to.y), std::max(start.x, to.x),
             std::max(start.y, to.y)};
    const draw::rectangle seen = band_.moved(-across_, body().top - down_);
    invalidate();
    for (std::int64_t row = 0; has_row(row); ++row) {
        const bool inside = !(place_of(row) & seen).empty();
        if (inside == rows_.is_chosen(static_cast<std::size_t>(row))) continue;
        if (!set_state(static_cast<int>(row), inside ? LVIS_SELECTED : 0, LVIS_SELECTED)) return;
    }
}

void list_view_control::move_pointer(draw::point place) {
    pointer_ = place;
    switch (holds_) {
        case holds::header: return drag_header(place);
        case holds::band: return stretch_band(place);
        case holds::row:
            if (!is_far(place)) return;
            holds_ = holds::nothing;
            edits_next_ = keep_others_ = false;
            ReleaseCapture();
            if (!gone()) tell(LVN_BEGINDRAG, pressed_, 0, from_);
            return;
        case holds::nothing: break;
    }
    if (const auto now = place.y < header_height() ? header_.at(place.x + across_) : header_strip::hit{};
        now != header_.hot) {
        header_.hot = now;
        set_pointer(window(), now.edge ? IDC_SIZEWE : 0);
        invalidate({0, 0, area().right, header_height()});
    }
    LVHITTESTINFO found{{place.x, place.y}, 0, 0, 0};
    const int row = hit(found);
    if (gone()) return;
    set_hot(row);
    if (has_extended(LVS_EX_TRACKSELECT) && row != none && row != focus_ && focused())
        choose(row, false, false);
}

void list_view_control::release(draw::point place) {
    const holds held = holds_;
    if (held == holds::header) return release_header(place);
    holds_ = holds::nothing;
    if (GetCapture() == window()) ReleaseCapture();
    if (gone()) return;
    if (held == holds::band) invalidate();
    if (held == holds::nothing) return;
    if (std::exchange(keep_others_, false) && !choose(pressed_, false, false)) return;
    edit_after_click();
    tell(NM_CLICK, pressed_, 0, place);
    if (!gone() && pressed_ != none && has_extended(LVS_EX_ONECLICKACTIVATE)) activate(pressed_);
}

int list_view_control::moved_by(std::uintptr_t key) const {
    const int last = static_cast<int>(rows_.size()) - 1, line = cells_in_line();
    const draw::size each = cell();
    const draw::rectangle room = body();
    const int page = view() == list ? line * std::max(1, room.width() / each.width)
                                    : line * std::max(1, room.height() / each.height - 1);
    const auto within = [&](int row) { return row < 0 || row > last ? focus_ : row; };
    const bool upright = view() == list;
    switch (key) {
        case VK_UP: return within(focus_ - (upright ? 1 : line));
        case VK_DOWN: return within(focus_ + (upright || focus_ == none ? 1 : line));
        case VK_LEFT: return view() == report ? none : within(focus_ - (upright ? line : 1));
        case VK_RIGHT:
            return view() == report ? none : within(focus_ + (upright && focus_ != none ? line : 1));
        case VK_PRIOR: return std::max(0, focus_ - page);
        case VK_NEXT: return std::min(last, std::max(0, focus_) + page);
        case VK_HOME: return 0;
        case VK_END: return last;
        default: return none;
    }
}

std::intptr_t list_view_control::press_key(std::uintptr_t key) {
    NMLVKEYDOWN told{};
    told.hdr.code = LVN_KEYDOWN;
    told.wVKey = static_cast<std::uint16_t>(key);
    notify_parent(told.hdr);
    if (gone()) return 1;
    key = seen()(key);
    const bool shift = is_down(VK_SHIFT), control = is_down(VK_CONTROL);
    if (key == VK_RETURN) {
        notify_parent(NM_RETURN);
        if (!gone() && has_row(focus_)) activate(focus_);
        return 1;
    }
    const auto label_of = [this](std::size_t row) { return label_at(row); };
    if (key == VK_SPACE && has_row(focus_) &&
        !searches_blank(window(), text(focus_, 0), rows_.size(), label_of)) {
        if (gone() || !has_row(focus_)) return 1;
        end_search(window());
        if (has_extended(LVS_EX_CHECKBOXES))
            toggle_mark(focus_);
        else
            choose(focus_, shift, control);
        return 1;
    }
    if (key == VK_F1 + 1 && has_row(focus_) && is(LVS_EDITLABELS)) {
        edit(focus_);
        return 1;
    }
    if (key == u'A' && control && !is(LVS_SINGLESEL)) {
        set_state(-1, LVIS_SELECTED, LVIS_SELECTED);
        return 1;
    }
    if (view() == report && (key == VK_LEFT || key == VK_RIGHT)) {
        const int step = 4 * font().average_width();
        scroll_to(across_ + (key == VK_LEFT ? -step : step), down_);
        return 1;
    }
    if (rows_.empty()) return 0;
    const int row = moved_by(key);
    if (row == none) return 0;
    if (control && !shift && !is(LVS_SINGLESEL)) {
        if (set_state(row, LVIS_FOCUSED, LVIS_FOCUSED)) show_row(row);
    } else {
        choose(row, shift, control);
    }
    return 1;
}

std::u16string list_view_control::label_at(std::size_t row) const {
    return gone() ? std::u16string() : text(static_cast<int>(row), 0);
}

void list_view_control::type(char16_t letter) {
    if (!is_search(letter)) return;
    const std::int64_t row = row_of_letter(window(), letter, rows_.size(), focus_,
                                           [this](std::size_t at) { return label_at(at); });
    if (!gone() && row >= 0) choose(static_cast<int>(row), false, false);
}

void list_view_control::take_label(std::optional<std::u16string> typed) {
    const followed at(followed_, edited_);
    if (!has_row(at)) return;
    NMLVDISPINFOW ends{};
    ends.hdr.code = LVN_ENDLABELEDITW;
    ends.item = {typed ? LVIF_TEXT : 0, at, 0, 0, 0, typed ? typed->data() : nullptr, 0, 0,
                 this->at(at).data};
    if (notify_parent(ends.hdr) && !gone() && typed) set_text(at, 0, typed->c_str());
    if (!gone()) invalidate_row(at);
}

HWND list_view_control::edit(int wanted) {
    if (!has_row(wanted) || held_) return nullptr;
    const followed at(followed_, wanted);
    end_label_edit(open_edit(), true);
    if (gone()) return nullptr;
    std::u16string label = text(at, 0);
    if (gone() || at == none) return nullptr;
    NMLVDISPINFOW what{};
    what.hdr.code = LVN_BEGINLABELEDITW;
    what.item = {LVIF_TEXT | LVIF_PARAM, at, 0, 0, 0, label.data(), 0, 0, this->at(at).data};
    if (notify_parent(what.hdr) || gone() || at == none) return nullptr;
    edited_ = at;
    show_edited_label();
    if (gone() || at == none) return nullptr;
    const draw::rectangle place = room_to_edit(edited_label(), label);
    if (gone() || at == none) return nullptr;
    return edit_label(window(), place, label, its_look().font,
                      [this](std::optional<std::u16string> typed) { take_label(std::move(typed)); });
}

std::optional<std::intptr_t> list_view_control::answer_input(std::uint32_t number, std::uintptr_t first,
                                                             std::intptr_t second) {
    const draw::point place = seen()(place_in(second));
    switch (number) {
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK: press(place, number == WM_LBUTTONDBLCLK); return 0;
        case WM_MOUSEMOVE:
            if (right_row_ != none && is_far(place))
                tell(LVN_BEGINRDRAG, std::exchange(right_row_, none), 0, from_);
            else
                move_pointer(place);
            return 0;
        case WM_LBUTTONUP: release(place); return 0;
        case WM_MOUSELEAVE:
            set_hot(none);
            if (std::exchange(header_.hot, {}).column != none) invalidate();
            return 0;
        case WM_RBUTTONDOWN: press_right(place); return 0;
        case WM_RBUTTONDBLCLK: tell(NM_RDBLCLK, row_at(place), 0, place); return 0;
        case WM_RBUTTONUP:
            right_row_ = none;
            if (place.y < header_height() || tell(NM_RCLICK, row_at(place), 0, place)) return 0;
            return std::nullopt;  // the usual answer opens the context menu
        case WM_CAPTURECHANGED:
            holds_ = holds::nothing;
            header_.held = {};
            invalidate();
            return 0;
        case WM_TIMER:
            if (!has_waited(first)) return std::nullopt;
            if (focused()) edit(focus_);
            return 0;
        case WM_KEYDOWN:
            if (open_edit()) return show_edited_label(), 0;  // the user must see the label while typing
            if (press_key(first)) return 0;
            return std::nullopt;
        case WM_CHAR: type(static_cast<char16_t>(first)); return 0;
        case WM_HSCROLL:
        case WM_VSCROLL: {
            const bool upright = number == WM_VSCROLL;
            const int step = upright          ? cell().height
                             : view() == list ? cell().width
                                              : 4 * font().average_width();
            const int page = upright ? std::max(step, body().height() - step) : body().width();
            if (const auto to = scrolled(first, upright ? down_ : across_, step, page))
                upright ? scroll_to(across_, *to) : scroll_to(*to, down_);
            return 0;
        }
        case WM_SETFOCUS:
        case WM_KILLFOCUS: return notify_focus(number, first, second);
        default: return std::nullopt;
    }
}

}  // namespace gui
