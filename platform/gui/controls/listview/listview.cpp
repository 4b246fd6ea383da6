#include "gui/controls/listview/listview.h"

#include "gui/controls/common.h"
#include "gui/controls/labeledit.h"
#include "gui/controls/listview/listviewcontrol.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

constexpr std::uint32_t kept_states = ~(LVIS_FOCUSED | LVIS_SELECTED);

void copy(std::u16string_view text, char16_t* to, std::int32_t room) {
    if (room > 0 && to != LPSTR_TEXTCALLBACKW)
        give_text(text, static_cast<std::uintptr_t>(room), reinterpret_cast<std::intptr_t>(to));
}

// Returns the text for one column, without tabs, which would part it.
std::u16string plain(const char16_t* text) {
    std::u16string found(text ? text : u"");
    std::ranges::replace(found, u'\t', u' ');
    return found;
}

}  // namespace

std::intptr_t list_view_control::tell(std::int32_t code, int at, int column, draw::point place) {
    NMLISTVIEW what{};
    what.hdr.code = code;
    what.iItem = at;
    what.iSubItem = column;
    const draw::point pointed = seen()(place);
    what.ptAction = {pointed.x, pointed.y};
    if (has_row(at)) what.lParam = this->at(at).data;
    return notify_parent(what.hdr);
}

bool list_view_control::tell_change(std::int32_t code, int at, std::uint32_t old_state,
                                    std::uint32_t new_state) {
    NMLISTVIEW what{};
    what.hdr.code = code;
    what.iItem = at;
    what.uOldState = old_state;
    what.uNewState = new_state;
    what.uChanged = LVIF_STATE;
    what.lParam = this->at(at).data;
    return !notify_parent(what.hdr);
}

// Redraws the rows from this one on. `moves`: places or sizes of rows have changed.
void list_view_control::rows_changed(std::int64_t from, bool moves) {
    if (moves) widest_ = none;
    if (moves && !std::exchange(updates_, true))
        // The call is posted once for many changes.
        post_call(window(), [this] {
            updates_ = false;
            update_bars();
        });
    const draw::rectangle room = area(), first = place_of(from);
    if (moved_rows_ || view() != report)
        invalidate();
    else if (first.top < room.bottom)
        invalidate({0, std::max(first.top, 0), room.right, room.bottom});
}

int list_view_control::insert(const LVITEMW& wish) {
    if (held_ || wish.iSubItem || wish.iItem < 0) return -1;
    const int place = std::min(wish.iItem, static_cast<int>(rows_.size()));
    row added;
    if (wish.mask & LVIF_TEXT) {
        added.asked = wish.pszText == LPSTR_TEXTCALLBACKW;
        if (!added.asked && wish.pszText) {
            added.texts = wish.pszText;
            std::ranges::replace(added.texts, u'\t', u'\0');
        }
    }
    if (wish.mask & LVIF_IMAGE) added.picture = wish.iImage;
    if (wish.mask & LVIF_PARAM) added.data = wish.lParam;
    if (wish.mask & LVIF_STATE) added.state = static_cast<std::uint16_t>(wish.state & kept_states);
    if (has_extended(LVS_EX_CHECKBOXES))
        added.state = static_cast<std::uint16_t>(with_box(added.state, true));
    rows_.insert(static_cast<std::size_t>(place), std::move(added));
    const auto move = [place](int& each) { each += each >= place; };
    for (int* const each : {&focus_, &anchor_, &hot_}) move(*each);
    for_each_followed(move);
    look_at_order(place);
    if (order_ == order::none) header_.sorted = none;
    rows_changed(place, true);
    const followed own(followed_, place);
    tell(LVN_INSERTITEM, place);
    if (!gone() && own != none && wish.mask & LVIF_STATE && wish.state & ~kept_states)
        set_state(own, wish.state, LVIS_FOCUSED | LVIS_SELECTED);
    return own;
}

bool list_view_control::remove(std::int64_t at) {
    if (held_ || !has_row(at)) return false;
    if (edited_ == at) {
        const followed meant(followed_, static_cast<int>(at));
        end_label_edit(open_edit(), false);
        if (gone()) return false;
        if (meant == none) return true;
        at = meant;
    }
    {
        const hold stays(held_);
        tell(LVN_DELETEITEM, static_cast<int>(at));
        if (gone()) return true;
    }
    moved_rows_ -= this->at(at).moved;
    rows_.take(static_cast<std::size_t>(at));
    for (int* const each : {&focus_, &anchor_, &hot_})
        if (*each > at || *each == static_cast<int>(rows_.size())) --*each;
    for_each_followed([at](int& each) { each = each == at ? none : each - (each > at); });
    rows_changed(at, true);
    scroll_to(across_, down_);
    return true;
}

void list_view_control::forget_rows() {
    const hold stays(held_);
    if (rows_.empty() || tell(LVN_DELETEALLITEMS, -1)) return;
    for (int at = static_cast<int>(rows_.size()) - 1; at >= 0 && !gone(); --at) tell(LVN_DELETEITEM, at);
}

bool list_view_control::remove_all() {
    if (held_) return false;
    end_label_edit(open_edit(), false);
    if (!gone()) forget_rows();
    if (gone()) return true;
    rows_.clear();
    moved_rows_ = across_ = down_ = 0;
    focus_ = anchor_ = hot_ = none;
    for_each_followed([](int& each) { each = none; });
    rows_changed(0, true);
    return true;
}

std::u16string list_view_control::text(int row, int column) const {
    if (!has_row(row)) return {};
    const list_view_control::row& own = at(row);
    if (!own.asked) return std::u16string(column_text(own.texts, column));
    char16_t buffer[260];
    buffer[0] = 0;
    NMLVDISPINFOW wish{};
    wish.hdr = {window(), static_cast<std::uintptr_t>(GetDlgCtrlID(window())), LVN_GETDISPINFOW};
    wish.item = {LVIF_TEXT, row, column, 0, 0, buffer, std::size(buffer), 0, own.data};
    SendMessageW(GetParent(window()), WM_NOTIFY, wish.hdr.idFrom, reinterpret_cast<LPARAM>(&wish));
    buffer[std::size(buffer) - 1] = 0;
    return wish.item.pszText && wish.item.pszText != LPSTR_TEXTCALLBACKW ? wish.item.pszText : u"";
}

std::uint32_t list_view_control::state_of(int at) const {
    return this->at(at).state | (rows_.is_chosen(static_cast<std::size_t>(at)) ? LVIS_SELECTED : 0) |
           (at == focus_ ? LVIS_FOCUSED : 0);
}

std::intptr_t list_view_control::get(LVITEMW& wish) const {
    if (!has_row(wish.iItem)) return 0;
    if (wish.mask & LVIF_TEXT) copy(text(wish.iItem, wish.iSubItem), wish.pszText, wish.cchTextMax);
    if (gone()) return 0;
    const row& own = at(wish.iItem);
    if (wish.mask & LVIF_IMAGE) wish.iImage = own.picture;
    if (wish.mask & LVIF_PARAM) wish.lParam = own.data;
    if (wish.mask & LVIF_STATE) wish.state = state_of(wish.iItem) & wish.stateMask;
    return 1;
}

bool list_view_control::set_text(std::int64_t at, int column, const char16_t* text) {
    if (sorts_ || !has_row(at) || column < 0 || (column && !header_.has(column))) return false;
    row& own = this->at(at);
    const bool is_asked = text == LPSTR_TEXTCALLBACKW;
    if (!is_asked && !own.asked && plain(text) == column_text(own.texts, column)) return true;
    order_ = order::none;
    own.asked = is_asked;
    if (own.asked) {
        own.texts.clear();
    } else {
        // Columns that the row does not reach yet are empty.
        const auto parts = 1 + std::ranges::count(own.texts, u'\0');
        if (parts <= column) own.texts.append(static_cast<std::size_t>(column + 1 - parts), u'\0');
        const std::u16string_view old = column_text(own.texts, column);
        own.texts.replace(static_cast<std::size_t>(old.data() - own.texts.data()), old.size(), plain(text));
    }
    if (header_.sorted == column) header_.sorted = none;
    if (!column && view() != report)
        rows_changed(at, true);  // a longer label makes room for itself
    else
        invalidate_row(at);
    return true;
}

bool list_view_control::set(const LVITEMW& wish) {
    if (!has_row(wish.iItem)) return false;
    if (wish.mask & LVIF_TEXT && !set_text(wish.iItem, wish.iSubItem, wish.pszText)) return false;
    row& own = at(wish.iItem);
    if (wish.mask & LVIF_IMAGE && !wish.iSubItem) own.picture = wish.iImage;
    if (wish.mask & LVIF_PARAM) own.data = wish.lParam;
    if (order_ == order::compared) order_ = order::none;
    invalidate_row(wish.iItem);
    if (wish.mask & LVIF_STATE) set_state(wish.iItem, wish.state, wish.stateMask);
    return true;
}

bool list_view_control::set_state(int at, std::uint32_t state, std::uint32_t mask) {
    if (at == -1) {
        for (int each = 0, count = static_cast<int>(rows_.size()); each < count && has_row(each); ++each)
            if (!set_state(each, state, mask)) return false;
        return true;
    }
    if (!has_row(at)) return true;
    const std::uint32_t old = state_of(at), now = (old & ~mask) | (state & mask);
    if (old == now) return true;
    const followed own(followed_, at);
    const bool agreed = tell_change(LVN_ITEMCHANGING, at, old, now);
    if (gone()) return false;
    if (!agreed || own == none) return true;
    if (now & LVIS_SELECTED && !(old & LVIS_SELECTED) && is(LVS_SINGLESEL) && !choose_no_other(own))
        return false;
    if (own != none && (old ^ now) & LVIS_FOCUSED) {
        const int before = std::exchange(focus_, none);
        if (before != own && has_row(before)) {
            const std::uint32_t its_state = state_of(before);
            invalidate_row(before);
            tell_change(LVN_ITEMCHANGED, before, its_state | LVIS_FOCUSED, its_state);
            if (gone()) return false;
        }
        focus_ = now & LVIS_FOCUSED ? own : none;
        if (anchor_ == none) anchor_ = focus_;
    }
    if (own == none) return true;
    rows_.choose(static_cast<std::size_t>(own), now & LVIS_SELECTED);
    this->at(own).state = static_cast<std::uint16_t>(now & kept_states);
    invalidate_row(own);
    tell_change(LVN_ITEMCHANGED, own, old, now);
    return !gone();
}

std::intptr_t list_view_control::next(int from, std::uint32_t flags) const {
    const std::uint32_t wanted = flags & 0xF;
    const auto fits = [&](std::int64_t row) { return (state_of(static_cast<int>(row)) & wanted) == wanted; };
    const std::uint32_t way = flags & (LVNI_ABOVE | LVNI_BELOW | LVNI_TOLEFT | LVNI_TORIGHT);
    if (way) {
        if (!has_row(from)) return -1;
        // How many rows one step goes.
        const bool upright = view() == list;
        const int line = cells_in_line();
        const std::int64_t step = way == LVNI_ABOVE    ? (upright ? -1 : -line)
                                  : way == LVNI_BELOW  ? (upright ? 1 : line)
                                  : way == LVNI_TOLEFT ? (upright ? -line : -1)
                                                       : (upright ? line : 1);
        if (view() == report && (way == LVNI_TOLEFT || way == LVNI_TORIGHT)) return -1;
        for (std::int64_t row = from + step; has_row(row); row += step)
            if (fits(row)) return row;
        return -1;
    }
    if (from < -1) return -1;
    if (wanted & LVIS_FOCUSED) return focus_ > from && has_row(focus_) && fits(focus_) ? focus_ : -1;
    std::size_t row = static_cast<std::size_t>(from + 1);
    if (wanted & LVIS_SELECTED) {
        while ((row = rows_.next_chosen(row)) != row_list::none)
            if (fits(static_cast<std::int64_t>(row)))
                return static_cast<std::intptr_t>(row);
            else
                ++row;
        return -1;
    }
    for (; row < rows_.size(); ++row)
        if (fits(static_cast<std::int64_t>(row))) return static_cast<std::intptr_t>(row);
    return -1;
}

std::intptr_t list_view_control::find(int from, const LVFINDINFOW& wish) const {
    if (!(wish.flags & (LVFI_STRING | LVFI_PARTIAL)) || !wish.psz) return -1;
    const std::u16string_view sought(wish.psz);
    const auto count = static_cast<std::int64_t>(rows_.size());
    const std::int64_t first = has_row(from) ? from + 1 : 0,
                       end = wish.flags & LVFI_WRAP ? first + count : count;
    for (std::int64_t step = first; step < end; ++step) {
        const auto row = static_cast<int>(step % count);
        const std::u16string label = text(row, 0);
        if (gone()) return -1;
        if (begins_with(label, sought) && (wish.flags & LVFI_PARTIAL || label.size() == sought.size()))
            return row;
    }
    return -1;
}

void list_view_control::set_colour(std::uint32_t number, std::uint32_t colour) {
    look own = look_of(window());
    const bool clear = colour == 0xFFFFFFFF;
    const draw::colour wanted = draw::colour::of_number(colour);
    if (number == LVM_SETTEXTCOLOR) own.text = wanted;
    if (number == LVM_SETBKCOLOR) own.see_through = clear;
    if (number == LVM_SETBKCOLOR && !clear) own.background = wanted;
    set_look(window(), own);
}

std::optional<std::intptr_t> list_view_control::answer_rows(std::uint32_t number, std::uintptr_t first,
                                                            std::intptr_t second) {
    const auto row = static_cast<std::int32_t>(first);
    auto* const item = reinterpret_cast<LVITEMW*>(second);
    const auto move = [&](draw::point to) -> std::intptr_t {
        if (!has_row(row) || view() == report || view() == list) return 0;
        if (is(LVS_AUTOARRANGE) || to == place_of(row).corner() - origin()) return 1;
        list_view_control::row& own = at(row);
        moved_rows_ += !std::exchange(own.moved, true);
        own.place = to;
        rows_changed(row, true);
        return 1;
    };
    switch (number) {
        case LVM_GETITEMCOUNT: return static_cast<std::intptr_t>(rows_.size());
        case LVM_GETSELECTEDCOUNT: return static_cast<std::intptr_t>(rows_.chosen());
        case LVM_INSERTITEMW: return item ? insert(*item) : -1;
        case LVM_DELETEITEM: return remove(row);
        case LVM_DELETEALLITEMS: return remove_all();
        case LVM_GETITEMW: return item ? get(*item) : 0;
        case LVM_SETITEMW: return item && set(*item);
        case LVM_SETITEMTEXTW: return item && set_text(row, item->iSubItem, item->pszText);
        case LVM_GETNEXTITEM: return next(row, static_cast<std::uint32_t>(second));
        case LVM_FINDITEMW: return second ? find(row, *reinterpret_cast<const LVFINDINFOW*>(second)) : -1;
        case LVM_HITTEST: {
            auto* const wish = reinterpret_cast<LVHITTESTINFO*>(second);
            if (!wish) return -1;
            const POINT told = wish->pt;
            const draw::point place = seen()(draw::point{told.x, told.y});
            wish->pt = {place.x, place.y};
            const int found = hit(*wish);
            wish->pt = told;
            return found;
        }
        case LVM_UPDATE: invalidate_row(row); return has_row(row);
        case LVM_GETITEMPOSITION:
            if (!has_row(row) || !second) return 0;
            *reinterpret_cast<POINT*>(second) = {place_of(row).left - origin().x,
                                                 place_of(row).top - origin().y};
            return 1;
        case LVM_SETITEMPOSITION: return move(place_in(second));
        case LVM_SETITEMPOSITION32: {
            const auto* const place = reinterpret_cast<const POINT*>(second);
            return place ? move({place->x, place->y}) : 0;
        }
        case LVM_GETITEMRECT:
            if (!has_row(row) || !second) return 0;
            *reinterpret_cast<RECT*>(second) = as_rect(seen()(place_of(row)));
            return 1;
        case LVM_GETORIGIN:
            if (view() == report || view() == list || !second) return 0;
            *reinterpret_cast<POINT*>(second) = {across_, down_};
            return 1;
        case LVM_ARRANGE:
            for (std::size_t each = 0; moved_rows_ && each < rows_.size(); ++each)
                moved_rows_ -= std::exchange(rows_[each].moved, false);
            rows_changed(0, true);
            return 1;
        case LVM_EDITLABELW: return reinterpret_cast<std::intptr_t>(edit(row));
        case LVM_SETTEXTCOLOR:
        case LVM_SETBKCOLOR:
        case LVM_SETTEXTBKCOLOR: set_colour(number, static_cast<std::uint32_t>(second)); return 1;
        case LVM_SETEXTENDEDLISTVIEWSTYLE: {
            const auto mask = static_cast<std::uint32_t>(first), old = extended_;
            extended_ = mask ? (old & ~mask) | (static_cast<std::uint32_t>(second) & mask)
                             : static_cast<std::uint32_t>(second);
            for (std::size_t each = 0; (old ^ extended_) & LVS_EX_CHECKBOXES && each < rows_.size(); ++each)
                rows_[each].state =
                    static_cast<std::uint16_t>(with_box(rows_[each].state, has_extended(LVS_EX_CHECKBOXES)));
            changed();
            invalidate();
            return old;
        }
        default: return std::nullopt;
    }
}

std::intptr_t list_view_control::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    if (number == WM_DESTROY) forget_rows();
    if (gone()) return 0;
    if (const auto result = answer_rows(number, first, second)) return *result;
    if (const auto result = answer_columns(number, first, second)) return *result;
    if (const auto result = answer_input(number, first, second)) return *result;
    return gone() ? 0 : control::handle(number, first, second);
}

void list_view_control::set_pictures(int kind, std::shared_ptr<draw::picture_list> its_pictures) {
    pictures_[static_cast<std::size_t>(kind)] = std::move(its_pictures);
    changed();
    invalidate();
}

std::unique_ptr<control> make_list_view(HWND window) { return std::make_unique<list_view_control>(window); }

namespace list_view {

int insert(HWND window, int row, std::u16string_view texts, int picture, std::intptr_t data) {
    std::u16string text(texts);
    const LVITEMW wish{LVIF_TEXT | LVIF_IMAGE | LVIF_PARAM, row, 0, 0, 0, text.data(), 0, picture, data};
    return static_cast<int>(SendMessageW(window, LVM_INSERTITEMW, 0, reinterpret_cast<LPARAM>(&wish)));
}

std::u16string text(HWND window, int row, int column) {
    const auto* const own = control_of<list_view_control>(window);
    return own ? own->text(row, column) : std::u16string();
}

bool set_text(HWND window, int row, int column, std::u16string_view text) {
    std::u16string whole(text);
    LVITEMW wish{};
    wish.iSubItem = column;
    wish.pszText = whole.data();
    return SendMessageW(window, LVM_SETITEMTEXTW, static_cast<std::uint32_t>(row),
                        reinterpret_cast<LPARAM>(&wish)) != 0;
}

int place_for(HWND window, std::u16string_view texts, bool down) {
    using known = list_view_control::order;
    const auto* own = control_of<list_view_control>(window);
    if (own && !own->are_in(down ? known::down : known::up)) {
        sort(window, {.down = down});
        own = control_of<list_view_control>(window);
    }
    return own ? own->place_for(texts, down) : -1;
}

bool are_compared(HWND window) {
    const auto* const own = control_of<list_view_control>(window);
    return own && own->are_in(list_view_control::order::compared);
}

void set_pictures(HWND window, int kind, std::shared_ptr<draw::picture_list> its_pictures) {
    auto* const own = control_of<list_view_control>(window);
    if (own && kind >= LVSIL_NORMAL && kind <= LVSIL_STATE) own->set_pictures(kind, std::move(its_pictures));
}

std::shared_ptr<draw::picture_list> pictures(HWND window, int kind) {
    const auto* const own = control_of<list_view_control>(window);
    return own && kind >= LVSIL_NORMAL && kind <= LVSIL_STATE ? own->pictures(kind) : nullptr;
}

void set_overlay(HWND window, int number, int picture) {
    if (auto* const own = control_of<list_view_control>(window)) own->set_overlay(number, picture);
}

}  // namespace list_view

}  // namespace gui
