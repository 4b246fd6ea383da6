// Methods of list boxes and drop-downs.
#include "systemtypes/lists.h"
#include "controls/controls.h"
#include "ctlmethods/ctlmethods.h"
#include "engine/errornumbers.h"
#include "gui/controls/combobox/combobox.h"
#include "gui/controls/listbox/listbox.h"
#include "method.h"
#include "pictures.h"
#include "rowmessages.h"

using namespace ctlmethods;

namespace {

constexpr std::int64_t at_end = -1;

// Keeps a drop-down's attribute `text` equal to what it shows.
template <const row_messages& rows>
void note_text(const kept_control& list) {
    if (list && !rows.sorts_inserted) visible_fields(*list).set(attribute::text, win::text_of(list->window));
}

template <const row_messages& rows>
std::int64_t add(HWND list, std::u16string_view text) {
    return send(list, rows.add, 0, text);
}

// Inserts a row and returns its place. Scripts pass 0 for the end; below 0 nothing is inserted.
template <const row_messages& rows>
std::int64_t insert(HWND list, std::u16string_view text, item_place at) {
    if (at.place < -1) return -1;
    if (rows.sorts_inserted && gui::style_of(list).style & LBS_SORT) return add<rows>(list, text);
    const std::int64_t count = send(list, rows.count);
    return send(list, rows.insert, at.place > count ? at_end : at.place, text);
}

template <const row_messages& rows>
std::int64_t remove(FN_CTLDATA& list, item_place at) {
    const kept_control kept(&list);
    const std::int64_t left = send(list.window, rows.remove, at.place);
    note_text<rows>(kept);
    return left;
}

template <const row_messages& rows>
std::int64_t find(HWND list, std::u16string_view text, item_place start) {
    return send(list, rows.find, start.place, text);
}

template <const row_messages& rows>
std::int64_t count(HWND list) {
    return send(list, rows.count);
}

template <const row_messages& rows>
bool reset(FN_CTLDATA& list) {
    const kept_control kept(&list);
    send(list.window, rows.reset);
    note_text<rows>(kept);
    return true;
}

// Returns the place of the selected row from 1, or 0 when none is selected. In a list where several rows can
// be selected, a place is refused with -1.
template <const row_messages& rows>
std::int64_t select(FN_CTLDATA& list, text_or_place what, std::optional<item_place> start) {
    const bool several = rows.sorts_inserted && gui::style_of(list.window).style & LBS_MULTIPLESEL;
    if (!what.text && several) return -1;
    const kept_control kept(&list);
    const std::int64_t chosen =
        what.text ? send(list.window, rows.select_text, start.value_or(item_place{}).place, *what.text)
                  : send(list.window, rows.select, what.place.place);
    note_text<rows>(kept);
    return chosen + 1;
}

template <const row_messages& rows>
std::int64_t add_with_picture(HWND list, std::u16string_view text, std::int32_t picture) {
    const std::int64_t place = add<rows>(list, text);
    if (place >= 0) send(list, rows.set_data, place, picture);
    return place;
}

template <const row_messages& rows>
std::int64_t insert_with_picture(HWND list, std::u16string_view text, std::int32_t picture, item_place at) {
    const std::int64_t place = insert<rows>(list, text, at);
    if (place >= 0) send(list, rows.set_data, place, picture);
    return place;
}

struct row_images {
    std::shared_ptr<draw::picture_list> pictures;
};

void show_pictures(FN_CTLDATA& list, const row_messages& rows) {
    const visible_fields fields(list);
    const draw::size each{fields.number(attribute::picturewidth), fields.number(attribute::pictureheight)};
    const gui::row_pictures shown{list.attached.get<row_images>().pictures, each};
    const HWND window = list.window;
    rows.sorts_inserted ? gui::list_box::show_pictures(window, shown)
                        : gui::combo_box::show_pictures(window, shown);
}

template <const row_messages& rows>
std::int64_t add_row_picture(FN_CTLDATA& list, std::u16string_view name) {
    const std::int32_t place =
        add_picture(list, list.attached.get<row_images>().pictures, name, row_picture_fields);
    if (place >= 0) show_pictures(list, rows);
    return place;
}

template <const row_messages& rows>
bool remove_row_picture(FN_CTLDATA& list, item_place at) {
    if (!remove_picture(list.attached.get<row_images>().pictures, at.place)) return false;
    show_pictures(list, rows);
    return true;
}

template <const row_messages& rows>
bool remove_row_pictures(FN_CTLDATA& list) {
    if (!std::exchange(list.attached.get<row_images>().pictures, nullptr)) return false;
    show_pictures(list, rows);
    return true;
}

// These return the first selected row.
std::int64_t first_selected(HWND list) { return gui::list_box::first_chosen(list); }

std::u16string selected_text(HWND list) {
    const int row = gui::list_box::first_chosen(list);
    return row < 0 ? std::u16string() : gui::list_box::text(list, row);
}

bool set_state(HWND list, item_place at, bool chosen) { return send(list, LB_SETSEL, chosen, at.place) >= 0; }

std::int64_t state(HWND list, item_place at) { return at.place < 0 ? -1 : send(list, LB_GETSEL, at.place); }
bool set_top(HWND list, item_place at) { return send(list, LB_SETTOPINDEX, at.place) >= 0; }
std::int64_t top(HWND list) { return send(list, LB_GETTOPINDEX); }
std::int64_t count_selected(HWND list) { return send(list, LB_GETSELCOUNT); }
std::u16string text_of_list(HWND list, item_place at) { return gui::list_box::text(list, at.place); }
std::u16string text_of_drop_down(HWND list, item_place at) { return gui::combo_box::text(list, at.place); }

// Four functions raise an error when they are called without an object; all others only fail.
template <typename Call>
std::uint32_t needing_object(COB_THIS* session, Call call) {
    if (session->current_object) return call();
    rt_error(session, error::null_object);
    return 0;
}

}  // namespace

OV_METHOD(fnLISTAddItem, place, add<list_rows>)
OV_METHOD(fnLISTDeleteItem, number, remove<list_rows>)
OV_METHOD(fnLISTFindItem, place, find<list_rows>)
OV_METHOD(fnLISTInsertItem, place, insert<list_rows>)
OV_METHOD(fnLISTReset, success, reset<list_rows>)
OV_METHOD(fnLISTSelectItem, number, select<list_rows>)
OV_METHOD(fnLISTText, text, text_of_list)
OV_METHOD(fnLISTTotalItems, number, count<list_rows>)
OV_METHOD(fnSelectedItem, text, selected_text)
OV_METHOD(fnSetState, success, set_state)
OV_METHOD(fnTotalSelected, number, count_selected)

#define OV_METHOD_OF_OBJECT(name, kind, body)                                                     \
    OV_EXPORT std::uint32_t name(COB_THIS* session, std::uint32_t given) {                        \
        return needing_object(session, [&] { return call(session, given, answer::kind, body); }); \
    }
OV_METHOD_OF_OBJECT(fnSelectedIndex, place, first_selected)
OV_METHOD_OF_OBJECT(fnSetTop, success, set_top)
OV_METHOD_OF_OBJECT(fnState, small_number, state)
OV_METHOD_OF_OBJECT(fnTop, place, top)

OV_METHOD(fnPLBAddItem, place, add_with_picture<list_rows>)
OV_METHOD(fnPLBInsertItem, place, insert_with_picture<list_rows>)
OV_METHOD(fnPLBAddPicture, small_place, add_row_picture<list_rows>)
OV_METHOD(fnPLBDeletePicture, success, remove_row_picture<list_rows>)
OV_METHOD(fnPLBDeletePictures, success, remove_row_pictures<list_rows>)

OV_METHOD(fnCOMBOAddItem, place, add<drop_down_rows>)
OV_METHOD(fnCOMBODeleteItem, number, remove<drop_down_rows>)
OV_METHOD(fnCOMBOFindItem, place, find<drop_down_rows>)
OV_METHOD(fnCOMBOInsertItem, place, insert<drop_down_rows>)
OV_METHOD(fnCOMBOReset, success, reset<drop_down_rows>)
OV_METHOD(fnCOMBOSelectItem, number, select<drop_down_rows>)
OV_METHOD(fnCOMBOText, text, text_of_drop_down)
OV_METHOD(fnCOMBOTotalItems, number, count<drop_down_rows>)

OV_METHOD(fnPDDAddItem, place, add_with_picture<drop_down_rows>)
OV_METHOD(fnPDDInsertItem, place, insert_with_picture<drop_down_rows>)
OV_METHOD(fnPDDAddPicture, small_place, add_row_picture<drop_down_rows>)
OV_METHOD(fnPDDDeletePicture, success, remove_row_picture<drop_down_rows>)
OV_METHOD(fnPDDDeletePictures, success, remove_row_pictures<drop_down_rows>)

std::int32_t ctlmethods::list_item_at_cursor(FN_CTLDATA& list) {
    POINT pointer{};
    GetCursorPos(&pointer);
    ScreenToClient(list.window, &pointer);
    const int row = gui::list_box::row_at(list.window, {pointer.x, pointer.y});
    return row < 0 ? -1 : row + 1;
}

void ctlmethods::add_list_pictures(FN_CTLDATA& list) {
    const bool is_list_box = list.class_id() == system_type::picturelistbox::id;
    if (!visible_fields(list).has(attribute::picturenames)) return;
    // An owner-drawn list needs this even to show its texts.
    show_pictures(list, is_list_box ? list_rows : drop_down_rows);
    add_named_pictures(list, attribute::picturenames,
                       is_list_box ? add_row_picture<list_rows> : add_row_picture<drop_down_rows>);
}
