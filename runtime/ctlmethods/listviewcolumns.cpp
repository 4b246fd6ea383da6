// Methods for the columns and pictures of a list view.
#include "controls/controls.h"
#include "ctlmethods/ctlmethods.h"
#include "gui/controls/listview/listview.h"
#include "method.h"
#include "pictures.h"
#include "sysfunc/units.h"
#include "values/assign.h"

using namespace ctlmethods;

namespace {

namespace list_view = gui::list_view;

enum class alignment : std::int16_t { left, center, right, justify };

list_view::column column_of(std::u16string_view title, alignment across, std::int32_t width) {
    return {std::u16string(title), FN_ConvertUnits(width, x_units_to_pixels),
            across == alignment::center  ? draw::align::centre
            : across == alignment::right ? draw::align::right
                                         : draw::align::left};
}

std::int64_t add(HWND view, std::u16string_view title, alignment across, std::int32_t width) {
    if (across < alignment::left || across > alignment::right) return -1;
    return list_view::insert_column(view, list_view::count_columns(view), column_of(title, across, width));
}

std::int64_t insert(HWND view, item_place at, std::u16string_view title, alignment across,
                    std::int32_t width) {
    return list_view::insert_column(view, at.place, column_of(title, across, width));
}

bool remove_column(HWND view, item_place at) { return send(view, LVM_DELETECOLUMN, at.place) != 0; }

bool remove_all(HWND view) {
    if (!send(view, LVM_DELETECOLUMN, 0)) return false;
    while (send(view, LVM_DELETECOLUMN, 0)) {
    }
    return true;
}

bool get(FN_CTLDATA& view, item_place at, sysfunc::variable title, sysfunc::variable across,
         sysfunc::variable width) {
    COB_THIS* const session = view.session;
    const std::optional<list_view::column> found = list_view::column_at(view.window, at.place);
    if (!found) return false;
    title.set_text(found->title);
    const alignment told = found->across == draw::align::centre  ? alignment::center
                           : found->across == draw::align::right ? alignment::right
                                                                 : alignment::left;
    ot_assign_ref_enum(session, across.packet(), static_cast<std::int16_t>(told), 0, across.type());
    width.set_long(FN_ConvertUnits(found->width, x_pixels_to_units));
    return true;
}

bool set(HWND view, item_place at, std::u16string_view title, alignment across, std::int32_t width) {
    return list_view::set_column(view, at.place, column_of(title, across, width));
}

std::int64_t count(HWND view) { return list_view::count_columns(view); }

constexpr picture_room large{
    list_view::pictures,
    list_view::set_pictures,
    gui::LVSIL_NORMAL,
    {attribute::largepicturewidth, attribute::largepictureheight, attribute::largepicturemaskcolor}};
constexpr picture_room small{
    list_view::pictures,
    list_view::set_pictures,
    gui::LVSIL_SMALL,
    {attribute::smallpicturewidth, attribute::smallpictureheight, attribute::smallpicturemaskcolor}};
constexpr picture_room state{list_view::pictures, list_view::set_pictures, gui::LVSIL_STATE,
                             state_picture_fields};

bool set_overlay(HWND view, std::int32_t number, item_place picture) {
    const auto has = [&](int kind) {
        const auto pictures = list_view::pictures(view, kind);
        return pictures && pictures->has(picture.place);
    };
    if (number < 1 || number > 15 || (!has(gui::LVSIL_NORMAL) && !has(gui::LVSIL_SMALL))) return false;
    list_view::set_overlay(view, number, picture.place);
    return true;
}

}  // namespace

OV_METHOD(fnLVAddColumn, small_place, add)
OV_METHOD(fnLVInsertColumn, small_place, insert)
OV_METHOD(fnLVDeleteColumn, success, remove_column)
OV_METHOD(fnLVDeleteColumns, success, remove_all)
OV_METHOD(fnLVGetColumn, success, get)
OV_METHOD(fnLVSetColumn, success, set)
OV_METHOD(fnLVTotalColumns, small_number, count)

OV_METHOD(fnLVAddLargePicture, small_place, add_picture_to<large>)
OV_METHOD(fnLVAddSmallPicture, small_place, add_picture_to<small>)
OV_METHOD(fnLVAddStatePicture, small_place, add_picture_to<state>)
OV_METHOD(fnLVDeleteLargePicture, success, remove_picture_from<large>)
OV_METHOD(fnLVDeleteSmallPicture, success, remove_picture_from<small>)
OV_METHOD(fnLVDeleteStatePicture, success, remove_picture_from<state>)
OV_METHOD(fnLVDeleteLargePictures, success, remove_pictures<large>)
OV_METHOD(fnLVDeleteSmallPictures, success, remove_pictures<small>)
OV_METHOD(fnLVDeleteStatePictures, success, remove_pictures<state>)
OV_METHOD(fnLVSetOverlayPicture, success, set_overlay)

void ctlmethods::add_list_view_pictures(FN_CTLDATA& list) {
    add_named_pictures(list, attribute::largepicturenames, add_picture_to<large>);
    add_named_pictures(list, attribute::smallpicturenames, add_picture_to<small>);
    add_named_pictures(list, attribute::statepicturenames, add_picture_to<state>);
}
