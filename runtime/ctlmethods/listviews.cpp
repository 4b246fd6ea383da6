// Methods for the rows of a list view.
#include "gui/controls/listview/listview.h"

#include "ctlmethods/ctlmethods.h"
#include "method.h"
#include "objmgr/objects.h"
#include "rowvalues.h"
#include "sorting.h"
#include "sysfunc/units.h"
#include "systemtypes/events.h"
#include "systemtypes/lists.h"

using namespace ctlmethods;
using gui::LVITEMW;

namespace {

namespace list_view = gui::list_view;
using item_field = system_type::listviewitem::field;

enum class direction : std::int16_t { left, up, right, down, all };

std::int64_t count(HWND view) { return send(view, LVM_GETITEMCOUNT); }

// Reads a row from the control. Returns false when there is no such row.
bool look(HWND view, std::int32_t row, LVITEMW& item) {
    item = {gui::LVIF_IMAGE | gui::LVIF_PARAM | gui::LVIF_STATE, row, 0, 0, 0xFFFF, nullptr, 0, 0, 0};
    return row >= 0 && send(view, LVM_GETITEMW, 0, reinterpret_cast<std::intptr_t>(&item));
}

// Returns a number below 0 when the event `sort` puts row `a` before row `b`. Rows count from 0.
std::int32_t compare_by_event(FN_CTLDATA& view, std::int32_t a, std::int32_t b, std::int32_t column) {
    value_record arguments[]{{static_cast<std::uint32_t>(a + 1), value_word::inline32, type_long},
                             {static_cast<std::uint32_t>(b + 1), value_word::inline32, type_long},
                             {static_cast<std::uint16_t>(column + 1), value_word::inline16, type_int}};
    const event_result result = app::fire_with(view.session, view.object, ovm_lvnsort, arguments);
    return result ? result.answer : 0;
}

bool sort(FN_CTLDATA& view, sort_type how, std::int32_t column) {
    if (how == sort_type::up || how == sort_type::down)
        return list_view::sort(view.window, {column, how == sort_type::down, {}});
    if (how != sort_type::by_event) return false;
    const kept_control kept(&view);
    return list_view::sort(view.window, {.compare = [&](int a, int b) {
                               return kept ? compare_by_event(view, a, b, column) : 0;
                           }});
}

// Moves the last row, which was just added, to its place among the others, which the event `sort` has sorted
// before. A binary search finds the place; the row goes behind equal ones.
std::int32_t sort_in_last(FN_CTLDATA& view) {
    const kept_control kept(&view);
    const auto last = static_cast<int>(count(view.window)) - 1;
    std::optional<int> place;
    const auto find = [&] {
        int low = 0, high = last;
        while (kept && low < high) {
            const int middle = low + (high - low) / 2;
            if (compare_by_event(view, middle, last, 0) > 0)
                high = middle;
            else
                low = middle + 1;
        }
        return low;
    };
    list_view::sort(view.window, {.compare = [&](int a, int b) {
                        // The place is found when the sort has begun, as scripts can't change the rows then.
                        if (!place) place = find();
                        const auto rank = [&](int row) { return row == last ? 2 * *place - 1 : 2 * row; };
                        return rank(a) - rank(b);
                    }});
    return place.value_or(last);
}

// Returns the place of the new row, or -1. A sorted view decides the place itself.
std::int32_t insert(FN_CTLDATA& view, std::int32_t at, std::u16string_view texts, const LVITEMW& wish) {
    if (at < 0) return -1;
    const HWND window = view.window;
    const kept_control kept(&view);
    const sort_type order = sort_type_of(view);
    if (order == sort_type::up || order == sort_type::down)
        at = list_view::place_for(window, texts, order == sort_type::down);
    if (order == sort_type::by_event) {
        if (!list_view::are_compared(window)) sort(view, order, 0);
        if (!kept) return -1;
        at = static_cast<std::int32_t>(count(window));
    }
    std::u16string text(texts);
    LVITEMW added = wish;
    added.mask |= gui::LVIF_TEXT | gui::LVIF_IMAGE;
    added.iItem = at;
    added.pszText = text.data();
    const auto place =
        static_cast<std::int32_t>(send(window, LVM_INSERTITEMW, 0, reinterpret_cast<std::intptr_t>(&added)));
    if (place < 0 || !kept || order != sort_type::by_event) return place;
    return sort_in_last(view);
}

// The values of a row, as the script's structure has them.
struct item_values {
    LVITEMW item{};
    std::u16string label;
    POINT place{};
};

std::u16string label_of(COB_THIS* session, OB_OBJECT* item) {
    const auto* const label =
        static_cast<const char16_t*>(ob_get_ptr_field(session, item, item_field::label));
    return label ? label : u"";
}

item_values read_item(FN_CTLDATA& view, OB_OBJECT* from, std::intptr_t old_data) {
    COB_THIS* const session = view.session;
    const auto number = [&](std::uint32_t field) { return ob_get_int_field(session, from, field); };
    item_values found;
    found.item.mask = gui::LVIF_IMAGE | gui::LVIF_STATE | gui::LVIF_PARAM;
    found.item.stateMask = 0xFFFF;
    found.item.state = static_cast<std::uint32_t>(
        (number(item_field::hasfocus) ? gui::LVIS_FOCUSED : 0) |
        (number(item_field::selected) ? gui::LVIS_SELECTED : 0) |
        (number(item_field::cuthighlighted) ? gui::LVIS_CUT : 0) |
        (number(item_field::drophighlighted) ? gui::LVIS_DROPHILITED : 0) |
        (static_cast<std::uint32_t>(number(item_field::overlaypictureindex)) << 8 & gui::LVIS_OVERLAYMASK) |
        (static_cast<std::uint32_t>(number(item_field::statepictureindex)) << 12 & gui::LVIS_STATEIMAGEMASK));
    found.item.iImage = number(item_field::pictureindex) - 1;
    found.place = {FN_ConvertUnits(number(item_field::itemx), x_units_to_pixels),
                   FN_ConvertUnits(number(item_field::itemy), y_units_to_pixels)};
    found.label = label_of(session, from);
    found.item.lParam = view.attached.get<row_values>().take(session, old_data, from, item_field::data);
    return found;
}

// Returns false when the variable holds no structure.
bool write_item(FN_CTLDATA& view, const sysfunc::variable& variable, const LVITEMW& item,
                std::int32_t column) {
    COB_THIS* const session = view.session;
    POINT place{};
    send(view.window, LVM_GETITEMPOSITION, item.iItem, reinterpret_cast<std::intptr_t>(&place));
    const std::u16string label = list_view::text(view.window, item.iItem, column);
    const value_record held = variable.look();
    OB_OBJECT* const to = held.is_null() ? nullptr : held.pointer<OB_OBJECT>();
    if (!to) return false;
    const auto set = [&](std::uint32_t field, std::int32_t number) {
        ob_set_int_field(session, to, field, static_cast<std::int16_t>(number));
    };
    set(item_field::hasfocus, (item.state & gui::LVIS_FOCUSED) != 0);
    set(item_field::selected, (item.state & gui::LVIS_SELECTED) != 0);
    set(item_field::cuthighlighted, (item.state & gui::LVIS_CUT) != 0);
    set(item_field::drophighlighted, (item.state & gui::LVIS_DROPHILITED) != 0);
    set(item_field::pictureindex, item.iImage + 1);
    set(item_field::overlaypictureindex, static_cast<std::int32_t>(item.state >> 8 & 15));
    set(item_field::statepictureindex, static_cast<std::int32_t>(item.state >> 12 & 15));
    set(item_field::itemx, FN_ConvertUnits(place.x, x_pixels_to_units));
    set(item_field::itemy, FN_ConvertUnits(place.y, y_pixels_to_units));
    ob_set_ptr_field(session, to, item_field::label, ob_dup_string(session, label.c_str()));
    view.attached.get<row_values>().give(session, item.lParam, to, item_field::data);
    return true;
}

std::int64_t insert_label(FN_CTLDATA& view, item_place at, std::u16string_view label, std::int32_t picture) {
    LVITEMW wish{};
    wish.iImage = picture - 1;
    return insert(view, at.place, label, wish);
}

std::int64_t insert_item(FN_CTLDATA& view, item_place at, passed_object item) {
    const HWND window = view.window;
    const kept_control kept(&view);
    const item_values wanted = read_item(view, item, 0);
    const std::int32_t place = insert(view, at.place, wanted.label, wanted.item);
    if (place < 0 && kept) view.attached.get<row_values>().remove(wanted.item.lParam);
    if (place >= 0 && kept && (wanted.place.x || wanted.place.y))
        send(window, LVM_SETITEMPOSITION32, place, reinterpret_cast<std::intptr_t>(&wanted.place));
    return place;
}

std::int64_t add_label(FN_CTLDATA& view, std::u16string_view label, std::int32_t picture) {
    return insert_label(view, {static_cast<std::int32_t>(count(view.window))}, label, picture);
}

std::int64_t add_item(FN_CTLDATA& view, passed_object item) {
    return insert_item(view, {static_cast<std::int32_t>(count(view.window))}, item);
}

bool remove_row(FN_CTLDATA& view, item_place at) {
    const kept_control kept(&view);
    LVITEMW item;
    if (!look(view.window, at.place, item) || !send(view.window, LVM_DELETEITEM, at.place)) return false;
    if (kept) view.attached.get<row_values>().remove(item.lParam);
    return true;
}

bool remove_all(FN_CTLDATA& view) {
    const kept_control kept(&view);
    if (!send(view.window, LVM_DELETEALLITEMS)) return false;
    if (kept) view.attached.get<row_values>().clear();
    return true;
}

bool get_column_item(FN_CTLDATA& view, item_place at, item_place column, sysfunc::variable to) {
    LVITEMW item;
    return look(view.window, at.place, item) && write_item(view, to, item, column.place);
}
bool get_label_item(FN_CTLDATA& view, item_place at, sysfunc::variable to) {
    return get_column_item(view, at, {0}, to);
}

bool set_column_item(FN_CTLDATA& view, item_place at, item_place column, passed_object from) {
    const HWND window = view.window;
    const kept_control kept(&view);
    LVITEMW old;
    if (!look(window, at.place, old) || !from ||
        !list_view::set_text(window, at.place, column.place, label_of(view.session, from)))
        return false;
    if (!kept || !from) return false;
    item_values wanted = read_item(view, from, old.lParam);
    wanted.item.iItem = at.place;
    if (!kept || !send(window, LVM_SETITEMW, 0, reinterpret_cast<std::intptr_t>(&wanted.item))) return false;
    if (kept) send(window, LVM_SETITEMPOSITION32, at.place, reinterpret_cast<std::intptr_t>(&wanted.place));
    return true;
}
bool set_label_item(FN_CTLDATA& view, item_place at, passed_object from) {
    return set_column_item(view, at, {0}, from);
}

bool get_text(HWND view, item_place at, item_place column, sysfunc::variable to) {
    LVITEMW item;
    if (!look(view, at.place, item) || column.place >= std::max(1, list_view::count_columns(view)))
        return false;
    to.set_text(column.place < 0 ? std::u16string() : list_view::text(view, at.place, column.place));
    return true;
}

bool set_text(HWND view, item_place at, item_place column, std::u16string_view label) {
    return list_view::set_text(view, at.place, column.place, label);
}

std::int64_t item_at_pointer(FN_CTLDATA& view) { return ctlmethods::list_view_item_at_cursor(view) - 1; }

bool edit_label(HWND view, item_place at) {
    SetFocus(view);
    return send(view, LVM_EDITLABELW, at.place) != 0;
}

std::int64_t find_label(HWND view, item_place start, std::u16string_view label, bool is_partial,
                        bool goes_around) {
    const gui::LVFINDINFOW wish{
        gui::LVFI_STRING | (is_partial ? gui::LVFI_PARTIAL : 0) | (goes_around ? gui::LVFI_WRAP : 0),
        label.data()};
    return send(view, LVM_FINDITEMW, start.place, reinterpret_cast<std::intptr_t>(&wish));
}

std::int64_t find_state(HWND view, item_place start, direction way, bool focused, bool selected, bool cut,
                        bool drop) {
    constexpr std::uint32_t ways[]{gui::LVNI_TOLEFT, gui::LVNI_ABOVE, gui::LVNI_TORIGHT, gui::LVNI_BELOW};
    const auto number = static_cast<std::uint16_t>(way);
    const std::uint32_t flags = (number < std::size(ways) ? ways[number] : 0) |
                                (focused ? gui::LVIS_FOCUSED : 0) | (selected ? gui::LVIS_SELECTED : 0) |
                                (cut ? gui::LVIS_CUT : 0) | (drop ? gui::LVIS_DROPHILITED : 0);
    return send(view, LVM_GETNEXTITEM, start.place, flags);
}

std::int64_t first_selected(HWND view) { return gui::list_view::first_chosen(view); }
std::int64_t count_selected(HWND view) { return send(view, LVM_GETSELECTEDCOUNT); }
bool arrange(HWND view) { return send(view, LVM_ARRANGE) != 0; }

bool get_origin(HWND view, sysfunc::variable x, sysfunc::variable y) {
    POINT origin{};
    if (!send(view, LVM_GETORIGIN, 0, reinterpret_cast<std::intptr_t>(&origin))) return false;
    x.set_long(FN_ConvertUnits(origin.x, x_pixels_to_units));
    y.set_long(FN_ConvertUnits(origin.y, y_pixels_to_units));
    return true;
}

bool sort_rows(FN_CTLDATA& view, sort_type how, std::optional<item_place> column) {
    const HWND window = view.window;
    if (!sort(view, how, column.value_or(item_place{0}).place)) return false;
    if (how == sort_type::by_event) return true;
    const std::int64_t row = first_selected(window);
    LVITEMW item{gui::LVIF_STATE,
                 static_cast<std::int32_t>(row),
                 0,
                 gui::LVIS_FOCUSED,
                 gui::LVIS_FOCUSED,
                 nullptr,
                 0,
                 0,
                 0};
    if (row >= 0) send(window, LVM_SETITEMW, 0, reinterpret_cast<std::intptr_t>(&item));
    return true;
}

}  // namespace

OV_EXPORT std::uint32_t fnLVAddItem(COB_THIS* session, std::uint32_t count) {
    return count == 2 ? call(session, count, answer::place, add_label)
                      : call(session, count, answer::place, add_item);
}
OV_EXPORT std::uint32_t fnLVInsertItem(COB_THIS* session, std::uint32_t count) {
    return count == 3 ? call(session, count, answer::place, insert_label)
                      : call(session, count, answer::place, insert_item);
}
OV_EXPORT std::uint32_t fnLVGetItem1(COB_THIS* session, std::uint32_t count) {
    return count == 3 ? call(session, count, answer::success, get_column_item)
                      : call(session, count, answer::success, get_label_item);
}
OV_EXPORT std::uint32_t fnLVSetItem1(COB_THIS* session, std::uint32_t count) {
    return count == 3 ? call(session, count, answer::success, set_column_item)
                      : call(session, count, answer::success, set_label_item);
}
OV_METHOD(fnLVGetItem2, success, get_text)
OV_METHOD(fnLVSetItem2, success, set_text)
OV_METHOD(fnLVDeleteItem, success_long, remove_row)
OV_METHOD(fnLVDeleteItems, success, remove_all)
OV_METHOD(fnLVGetItemAtPointer, place, item_at_pointer)
OV_METHOD(fnLVEditLabel, success, edit_label)
OV_METHOD(fnLVFindItem1, place, find_label)
OV_METHOD(fnLVFindItem2, place, find_state)
OV_METHOD(fnLVSelectedIndex, place, first_selected)
OV_METHOD(fnLVTotalItems, number, count)
OV_METHOD(fnLVTotalSelected, number, count_selected)
OV_METHOD(fnLVArrange, success, arrange)
OV_METHOD(fnLVGetOrigin, success, get_origin)
OV_METHOD(fnLVSort, success, sort_rows)

std::int32_t ctlmethods::add_list_view_item(FN_CTLDATA& list, std::u16string_view label,
                                            std::int32_t picture) {
    const std::int64_t place =
        list_view::insert(list.window, static_cast<int>(count(list.window)), label, picture - 1);
    return static_cast<std::int32_t>(place < 0 ? -1 : place + 1);
}

void ctlmethods::sort_list_view(FN_CTLDATA& list) { sort(list, sort_type_of(list), 0); }

void ctlmethods::delete_selected_rows(FN_CTLDATA& list) {
    if (!visible_fields(list).is_true(attribute::deleteitems)) return;
    const kept_control kept(&list);
    for (std::int64_t row, left = count(list.window); kept && (row = first_selected(list.window)) >= 0;) {
        if (!remove_row(list, {static_cast<std::int32_t>(row)}) || !kept) return;
        const std::int64_t now = count(list.window);
        if (now >= left) return;  // a script has handled the message, and nothing was deleted
        left = now;
    }
}

void ctlmethods::move_selected_rows(FN_CTLDATA& list, POINT way) {
    if (visible_fields(list).is_true(attribute::fixedlocations)) return;
    const HWND view = list.window;
    for (std::int64_t before = -1, row;
         (row = send(view, LVM_GETNEXTITEM, before, gui::LVIS_SELECTED)) > before; before = row) {
        POINT place{};
        send(view, LVM_GETITEMPOSITION, row, reinterpret_cast<std::intptr_t>(&place));
        place = {place.x + way.x, place.y + way.y};
        send(view, LVM_SETITEMPOSITION32, row, reinterpret_cast<std::intptr_t>(&place));
    }
}

std::int32_t ctlmethods::list_view_item_at_cursor(FN_CTLDATA& list) {
    const std::int64_t row = hit_at_cursor<gui::LVHITTESTINFO>(list.window, LVM_HITTEST);
    return static_cast<std::int32_t>(row < 0 ? -1 : row + 1);
}
