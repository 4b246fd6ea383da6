#include "gui/controls/listbox/listbox.h"

#include "gui/controls/common.h"
#include "gui/controls/listbox/listboxcontrol.h"
#include "gui/controls/scrolling.h"
#include "gui/window/parts.h"
#include "shr/text.h"

namespace gui {

int list_box_control::first_chosen() const {
    const std::size_t found = rows_.next_chosen();
    return found == rows_.none ? none : static_cast<int>(found);
}

void list_box_control::set_row(std::size_t row, bool chosen) {
    if (rows_.choose(row, chosen)) invalidate_row(static_cast<std::int64_t>(row));
}

void list_box_control::choose_only(int row) {
    for (std::size_t at = rows_.next_chosen(); at != rows_.none; at = rows_.next_chosen(at + 1))
        if (static_cast<int>(at) != row) set_row(at, false);
    if (row != none) set_row(static_cast<std::size_t>(row), true);
    caret_ = anchor_ = row;
}

// Redraws the rows from this one on. `moves`: rows were added or removed.
void list_box_control::rows_changed(std::size_t from, bool moves) {
    if (moves && !std::exchange(updates_, true))
        // The call is posted once for many changes.
        post_call(window(), [this] {
            updates_ = false;
            update_bars();
        });
    const draw::rectangle place = place_of(static_cast<std::int64_t>(from)), room = area();
    if (place.top < room.bottom) invalidate({0, std::max(0, place.top), room.right, room.bottom});
}

std::intptr_t list_box_control::add(std::intptr_t place, const char16_t* text) {
    row added{text ? text : u""};
    const auto at = static_cast<std::size_t>(place);
    widest_ = none;
    rows_.insert(at, std::move(added));
    sorted_ = sorted_ && is(LBS_SORT);
    for (int* const each : {&caret_, &anchor_})
        if (*each >= place) ++*each;
    rows_changed(at, true);
    return place;
}

std::intptr_t list_box_control::remove(std::intptr_t place) {
    if (!has_row(place)) return -1;
    rows_.take(static_cast<std::size_t>(place));
    widest_ = none;
    for (int* const each : {&caret_, &anchor_})
        if (*each > place || *each == static_cast<int>(rows_.size())) --*each;
    rows_changed(static_cast<std::size_t>(place), true);
    scroll_to(top_, across_);
    return static_cast<std::intptr_t>(rows_.size());
}

void list_box_control::clear() {
    rows_.clear();
    sorted_ = true;
    top_ = across_ = 0;
    caret_ = anchor_ = widest_ = none;
    rows_changed(0, true);
}

// Sorts the rows if LBS_SORT has been set after they were added.
void list_box_control::sort() {
    if (std::exchange(sorted_, true)) return;
    const bool one = !several();
    rows_.put_in_order(rows_.sorted([](const auto& a, const auto& b) {
        return shr_text_compare_no_case(a.row->text.c_str(), b.row->text.c_str()) > 0;
    }));
    const std::size_t first = rows_.next_chosen();
    caret_ = anchor_ = one && first != rows_.none ? static_cast<int>(first) : none;
}

std::intptr_t list_box_control::find(std::uintptr_t after, std::intptr_t text) const {
    const auto* const sought = reinterpret_cast<const char16_t*>(text);
    if (!sought) return -1;
    return find_row(rows_.size(), static_cast<std::int32_t>(after), sought,
                    [this](std::size_t row) -> std::u16string_view { return rows_[row].text; });
}

std::intptr_t list_box_control::set_chosen(bool chosen, std::int32_t row) {
    if (!several() || (row != -1 && !has_row(row))) return -1;
    if (row == -1) {
        if (chosen)
            for (std::size_t at = 0; at < rows_.size(); ++at) rows_.choose(at, true);
        else
            for (std::size_t at = rows_.next_chosen(); at != rows_.none; at = rows_.next_chosen(at + 1))
                rows_.choose(at, false);
        invalidate();
    } else {
        set_row(static_cast<std::size_t>(row), chosen);
        if (chosen) caret_ = anchor_ = row;
    }
    return 0;
}

std::intptr_t list_box_control::copy_text(std::uintptr_t row_and_room, std::intptr_t to) const {
    const auto row = static_cast<std::int32_t>(row_and_room);
    const std::size_t room = row_and_room >> 32;
    if (!has_row(row) || !room || !to) return -1;
    return give_text(rows_[static_cast<std::size_t>(row)].text, room, to);
}

std::optional<std::intptr_t> list_box_control::answer_list(std::uint32_t number, std::uintptr_t first,
                                                           std::intptr_t second) {
    const auto row = static_cast<std::int32_t>(first);
    const auto count = static_cast<std::intptr_t>(rows_.size());
    switch (number) {
        case LB_ADDSTRING: {
            const auto* const text = reinterpret_cast<const char16_t*>(second);
            if (!is(LBS_SORT) || !text) return add(count, text);
            return add(static_cast<std::intptr_t>(rows_.place_for([text](const list_box_control::row& each) {
                           return shr_text_compare_no_case(each.text.c_str(), text) > 0;
                       })),
                       text);
        }
        case LB_INSERTSTRING:
            if (row < -1 || row > count) return -1;
            return add(row == -1 ? count : row, reinterpret_cast<const char16_t*>(second));
        case LB_DELETESTRING: return remove(row);
        case LB_RESETCONTENT: clear(); return 0;
        case LB_GETCOUNT: return count;
        case LB_GETTEXTLEN:
            return has_row(row) ? static_cast<std::intptr_t>(rows_[first & 0xFFFFFFFF].text.size()) : -1;
        case LB_GETTEXT: return copy_text(first, second);
        case LB_GETITEMDATA: return has_row(row) ? rows_[first & 0xFFFFFFFF].data : -1;
        case LB_SETITEMDATA:
            if (!has_row(row)) return -1;
            rows_[first & 0xFFFFFFFF].data = second;
            invalidate_row(row);
            return 0;

        case LB_SETSEL: return set_chosen(first != 0, static_cast<std::int32_t>(second));
        case LB_GETSEL: return has_row(row) ? rows_.is_chosen(first & 0xFFFFFFFF) : -1;
        case LB_GETCURSEL: return current();
        case LB_SETCURSEL:
            if (several()) return -1;
            if (row != -1 && !has_row(row)) return -1;
            choose_only(row);
            show_row(row);
            return row;
        case LB_GETSELCOUNT: return several() ? static_cast<std::intptr_t>(rows_.chosen()) : -1;
        case LB_FINDSTRING: return find(first, second);
        case LB_SELECTSTRING: {
            const std::intptr_t found = find(first, second);
            if (found < 0) return -1;
            if (several())
                set_chosen(true, static_cast<std::int32_t>(found));
            else
                choose_only(static_cast<int>(found));
            show_row(static_cast<int>(found));
            return found;
        }

        case LB_GETTOPINDEX: return top_;
        case LB_SETTOPINDEX:
            if (!has_row(row)) return -1;
            scroll_to(row, across_);
            return 0;
        case LB_SETTABSTOPS: {
            const auto* const stops = reinterpret_cast<const std::int32_t*>(second);
            stops_.assign(stops, stops ? stops + first : nullptr);
            widest_ = none;
            rows_changed(0, true);
            return 1;
        }
        case LB_SETHORIZONTALEXTENT:
            extent_ = std::clamp(row, 0, 0xFFFFFF);
            update_bars();
            return 0;
        case LB_GETITEMHEIGHT: return row_height();
        case LB_SETITEMHEIGHT:
            if (second < 1 || second > 0xFFFF) return -1;
            height_ = static_cast<int>(second);
            asked_height_ = true;
            changed();
            invalidate();
            return 0;
        default: return std::nullopt;
    }
}

std::intptr_t list_box_control::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    switch (number) {
        case WM_KEYDOWN:
            if (press_key(first)) return 0;
            break;
        case WM_CHAR: type(static_cast<char16_t>(first)); return 0;
        case WM_HSCROLL:
        case WM_VSCROLL: {
            const bool upright = number == WM_VSCROLL;
            if (const auto to =
                    scrolled(first, upright ? top_ : across_, upright ? 1 : font().average_width(),
                             upright ? rows_in_view() : area().width()))
                upright ? scroll_to(*to, across_) : scroll_to(top_, *to);
            return 0;
        }
        case WM_SETFOCUS:
        case WM_KILLFOCUS: {
            const std::intptr_t result = control::handle(number, first, second);
            if (!gone()) tell(number == WM_SETFOCUS ? LBN_SETFOCUS : LBN_KILLFOCUS);
            return result;
        }
        default:
            if (answer_pointer(number, first, second)) return 0;
            if (gone()) return 0;
            if (const auto result = answer_list(number, first, second)) return *result;
    }
    return gone() ? 0 : control::handle(number, first, second);
}

void list_box_control::tell(std::uint16_t code) {
    if (is(LBS_NOTIFY)) tell_parent(code);
}

void list_box_control::show_pictures(const row_pictures& its_pictures) {
    pictures_ = its_pictures;
    widest_ = none;
    rows_changed(0, true);
}

void list_box_control::take_rows(list_box_control& from) {
    std::swap(rows_, from.rows_);
    std::swap(pictures_, from.pictures_);
    sorted_ = from.sorted_;
    caret_ = anchor_ = from.caret_;
    rows_changed(0, true);
}

std::unique_ptr<control> make_list_box(HWND window) { return std::make_unique<list_box_control>(window); }

namespace list_box {

std::u16string text(HWND window, int row) {
    const LRESULT length = SendMessageW(window, LB_GETTEXTLEN, static_cast<std::uint32_t>(row), 0);
    std::u16string found(length > 0 ? static_cast<std::size_t>(length) : 0, 0);
    const WPARAM row_and_room = (found.size() + 1) << 32 | static_cast<std::uint32_t>(row);
    if (!found.empty())
        found.resize(static_cast<std::size_t>(std::max<LRESULT>(
            0, SendMessageW(window, LB_GETTEXT, row_and_room, reinterpret_cast<LPARAM>(found.data())))));
    return found;
}

int row_at(HWND window, draw::point place) {
    const auto* const own = control_of<list_box_control>(window);
    return own ? own->row_at(place) : -1;
}

int first_chosen(HWND window) {
    const auto* const own = control_of<list_box_control>(window);
    return own ? own->first_chosen() : -1;
}

void show_pictures(HWND window, const row_pictures& its_pictures) {
    if (auto* const own = control_of<list_box_control>(window)) own->show_pictures(its_pictures);
}

}  // namespace list_box

}  // namespace gui
