// Columns of a list view, and the order of its rows.
#include <ranges>

#include "gui/controls/common.h"
#include "gui/controls/listview/listviewcontrol.h"
#include "gui/window/parts.h"
#include "shr/text.h"

namespace gui {

namespace {

draw::align align_of(std::int32_t format) {
    return (format & 3) == LVCFMT_RIGHT    ? draw::align::right
           : (format & 3) == LVCFMT_CENTER ? draw::align::centre
                                           : draw::align::left;
}

std::int32_t format_of(draw::align across) {
    return across == draw::align::right    ? LVCFMT_RIGHT
           : across == draw::align::centre ? LVCFMT_CENTER
                                           : LVCFMT_LEFT;
}

// Compares column by column; each text ends with 0. A row with fewer columns comes first.
int compare(const char16_t* a, const char16_t* a_end, const char16_t* b, const char16_t* b_end) {
    for (;;) {
        if (const int found = shr_text_compare_no_case(a, b)) return found;
        a += std::char_traits<char16_t>::length(a);
        b += std::char_traits<char16_t>::length(b);
        if (a == a_end || b == b_end) return (b == b_end) - (a == a_end);
        ++a, ++b;
    }
}

int compare(const std::u16string& a, const std::u16string& b, int column) {
    const char16_t* const a_end = a.data() + a.size();
    const char16_t* const b_end = b.data() + b.size();
    const auto begin = [column](const std::u16string& texts, const char16_t* end) {
        const std::u16string_view found = column_text(texts, column);
        return found.data() ? found.data() : end;
    };
    return compare(column ? begin(a, a_end) : a.data(), a_end, column ? begin(b, b_end) : b.data(), b_end);
}

}  // namespace

int list_view_control::insert_column(int place, const LVCOLUMNW& wish) {
    if (held_) return -1;
    place = std::clamp(place, 0, static_cast<int>(header_.count()));
    if (place < static_cast<int>(header_.count())) order_ = order::none;
    // Rows have their label before there is any column.
    if (header_.count())
        for (std::size_t each = 0; each < rows_.size(); ++each) {
            std::u16string& texts = rows_[each].texts;
            const std::u16string_view next = column_text(texts, place);
            if (next.data()) texts.insert(static_cast<std::size_t>(next.data() - texts.data()), 1, u'\0');
        }
    header_.insert(place, {});
    set_column(place, wish);
    rows_changed(0, true);
    invalidate();
    return place;
}

// Taking the first column away keeps the labels, which the other views show.
bool list_view_control::remove_column(int column) {
    if (held_ || !header_.has(column)) return false;
    order_ = order::none;
    header_.remove(column);
    for (std::size_t each = 0; each < rows_.size(); ++each) {
        std::u16string& texts = rows_[each].texts;
        if (!header_.count()) {
            texts.resize(column_text(texts, 0).size());
        } else if (column) {
            const std::u16string_view old = column_text(texts, column);
            if (old.data())
                texts.erase(static_cast<std::size_t>(old.data() - texts.data()) - 1, old.size() + 1);
        }
    }
    rows_changed(0, true);
    invalidate();
    return true;
}

bool list_view_control::set_column(int column, const LVCOLUMNW& wish) {
    if (!header_.has(column)) return false;
    list_view::column& own = header_[column];
    if (wish.mask & LVCF_TEXT) own.title = wish.pszText ? wish.pszText : u"";
    if (wish.mask & LVCF_WIDTH) own.width = std::clamp(wish.cx, 0, 0x7FFF);
    if (wish.mask & LVCF_FMT) own.across = align_of(wish.fmt);
    update_bars();
    invalidate();
    return true;
}

bool list_view_control::get_column(int column, LVCOLUMNW& wish) const {
    if (!header_.has(column)) return false;
    const list_view::column& own = header_[column];
    if (wish.mask & LVCF_WIDTH) wish.cx = own.width;
    if (wish.mask & LVCF_FMT) wish.fmt = format_of(own.across);
    if (wish.mask & LVCF_TEXT && wish.cchTextMax > 0)
        give_text(own.title, static_cast<std::uintptr_t>(wish.cchTextMax),
                  reinterpret_cast<std::intptr_t>(wish.pszText));
    return true;
}

// Makes the column as wide as its title and the texts that are in view or near.
void list_view_control::fit_column(int column) {
    constexpr std::int64_t near_enough = 1000;
    const draw::font& with = font();
    int width = with.width(header_[column].title) + 28;
    const span seen = rows_in(body());
    for (std::int64_t row = std::max<std::int64_t>(0, seen.begin - near_enough);
         row < seen.end + near_enough && has_row(row); ++row) {
        const std::u16string shown = text(static_cast<int>(row), column);
        if (gone()) return;
        const parts where = parts_of(row);
        width = std::max(width, with.width(shown) + 14 + (column ? 0 : where.label.left - where.whole.left));
    }
    header_[column].width = width;
    update_bars();
    invalidate();
}

int list_view_control::place_for(std::u16string_view texts, bool down) const {
    std::u16string added(texts);
    std::ranges::replace(added, u'\t', u'\0');
    return static_cast<int>(rows_.place_for([&](const row& each) {
        const int found = compare(each.texts, added, 0);
        return down ? found < 0 : found > 0;
    }));
}

// Looks whether the rows are still in order after one was added.
void list_view_control::look_at_order(int added) {
    if (order_ == order::none) return;
    const auto goes = [this](std::size_t a, std::size_t b) {
        const int found = compare(rows_[a].texts, rows_[b].texts, 0);
        return order_ == order::down ? found >= 0 : found <= 0;
    };
    const auto at = static_cast<std::size_t>(added);
    const bool fits = order_ != order::compared && (!at || goes(at - 1, at)) &&
                      (at + 1 == rows_.size() || goes(at, at + 1));
    if (!fits) order_ = order::none;
}

bool list_view_control::sort(const list_view::order& how) {
    if (held_) return false;
    const hold stays(held_);
    const hold texts_stay(sorts_);
    const int column = std::max(how.column, 0);
    // Texts that the parent has are fetched once.
    std::vector<std::u16string> fetched;
    bool any_asked = false;
    for (std::size_t each = 0; each < rows_.size() && !any_asked; ++each) any_asked = rows_[each].asked;
    if (!how.compare && any_asked)
        for (std::size_t each = 0; each < rows_.size(); ++each) {
            fetched.push_back(text(static_cast<int>(each), column));
            if (gone()) return false;
        }
    const auto sorted = rows_.sorted([&](const row_list::placed& a, const row_list::placed& b) {
        if (gone()) return false;
        if (how.compare) return how.compare(static_cast<int>(a.place), static_cast<int>(b.place)) > 0;
        const int found = fetched.empty() ? compare(a.row->texts, b.row->texts, column)
                                          : compare(fetched[a.place], fetched[b.place], 0);
        return how.down ? found < 0 : found > 0;
    });
    if (gone()) return false;
    // Every place that names a row follows that row.
    std::vector<int> places(sorted.size());
    for (std::size_t place = 0; place < sorted.size(); ++place)
        places[sorted[place].place] = static_cast<int>(place);
    const auto move = [&](int& each) {
        if (has_row(each)) each = places[static_cast<std::size_t>(each)];
    };
    for (int* const each : {&focus_, &anchor_}) move(*each);
    for_each_followed(move);
    rows_.put_in_order(sorted);
    header_.sorted = how.compare ? none : column;
    header_.sorted_down = how.down;
    order_ = how.compare ? order::compared : column ? order::none : how.down ? order::down : order::up;
    invalidate();
    place_edit();
    return true;
}

std::optional<std::intptr_t> list_view_control::answer_columns(std::uint32_t number, std::uintptr_t first,
                                                               std::intptr_t second) {
    const auto column = static_cast<std::int32_t>(first);
    auto* const wish = reinterpret_cast<LVCOLUMNW*>(second);
    switch (number) {
        case LVM_INSERTCOLUMNW: return wish ? insert_column(column, *wish) : -1;
        case LVM_DELETECOLUMN: return remove_column(column);
        case LVM_SETCOLUMNW: return wish && set_column(column, *wish);
        case LVM_GETCOLUMNW: return wish && get_column(column, *wish);
        case LVM_SORTITEMS: return second && sort(*reinterpret_cast<const list_view::order*>(second));
        default: return std::nullopt;
    }
}

namespace list_view {

namespace {

LVCOLUMNW as_message(const column& from, std::u16string& title) {
    title = from.title;
    return {LVCF_FMT | LVCF_WIDTH | LVCF_TEXT, format_of(from.across), from.width, title.data(), 0};
}

}  // namespace

int insert_column(HWND window, int place, const column& added) {
    std::u16string title;
    const LVCOLUMNW wish = as_message(added, title);
    return static_cast<int>(SendMessageW(window, LVM_INSERTCOLUMNW, static_cast<std::uint32_t>(place),
                                         reinterpret_cast<LPARAM>(&wish)));
}

bool set_column(HWND window, int place, const column& changed) {
    std::u16string title;
    const LVCOLUMNW wish = as_message(changed, title);
    return SendMessageW(window, LVM_SETCOLUMNW, static_cast<std::uint32_t>(place),
                        reinterpret_cast<LPARAM>(&wish)) != 0;
}

std::optional<column> column_at(HWND window, int place) {
    const auto* const own = control_of<list_view_control>(window);
    if (!own || !own->header().has(place)) return std::nullopt;
    return own->header()[place];
}

int count_columns(HWND window) {
    const auto* const own = control_of<list_view_control>(window);
    return own ? static_cast<int>(own->header().count()) : 0;
}

int first_chosen(HWND window) {
    return static_cast<int>(SendMessageW(window, LVM_GETNEXTITEM, static_cast<WPARAM>(-1), LVIS_SELECTED));
}

void mark(HWND window, int row, std::uint32_t states) {
    LVITEMW item{};
    item.mask = LVIF_STATE;
    item.iItem = row;
    item.state = item.stateMask = states;
    SendMessageW(window, LVM_SETITEMW, 0, reinterpret_cast<LPARAM>(&item));
}

void stretch_column(HWND window, int place, int least) {
    std::optional<column> fitted = column_at(window, place);
    if (!fitted) return;
    RECT list{}, last{};
    GetWindowRect(window, &list);
    const auto count = SendMessageW(window, LVM_GETITEMCOUNT, 0, 0);
    SendMessageW(window, LVM_GETITEMRECT, static_cast<WPARAM>(count - 1), reinterpret_cast<LPARAM>(&last));
    constexpr int edges = 4;
    int room = list.right - list.left - edges;
    if (last.bottom > list.bottom - list.top - edges) room -= GetSystemMetrics(SM_CXVSCROLL);
    for (int each = 0; each < count_columns(window); ++each)
        if (each != place) room -= column_at(window, each)->width;
    fitted->width = std::max(least, room);
    set_column(window, place, *fitted);
}

bool sort(HWND window, const order& how) {
    return SendMessageW(window, LVM_SORTITEMS, 0, reinterpret_cast<LPARAM>(&how)) != 0;
}

}  // namespace list_view

}  // namespace gui
