// Script functions for the sheets of a frame, and for a window's menu and help line.
#include "controls/controls.h"
#include "engine/errornumbers.h"
#include "gui/frames.h"
#include "menus/menus.h"
#include "newobject.h"
#include "objmgr/callscopes.h"
#include "objmgr/linker.h"
#include "objmgr/rtdata.h"
#include "systemtypes/enumerations.h"
#include "systemtypes/windows.h"
#include "windows/frames.h"
#include "windows/windows.h"

using namespace sysfunc;

namespace {

// Returns null when the object is neither a frame nor a sheet.
FN_CTLDATA* frame_of(COB_THIS* session, OB_OBJECT* object) {
    FN_CTLDATA* const record = app::record_of(session, object);
    return record ? windows::frame_of(*record) : nullptr;
}

std::uint32_t give_sheet(COB_THIS* session, const FN_CTLDATA* record) {
    return give_object(session, record ? record->object : nullptr, system_type::window::id);
}

std::vector<HWND> sheets_of(const FN_CTLDATA* frame) {
    return frame ? gui::sheets_in(windows::sheet_area_of(frame->window)) : std::vector<HWND>();
}

// Makes all sheets as large as the area, except minimised ones.
void layer(HWND client) {
    RECT room{};
    GetClientRect(client, &room);
    for (const HWND each : gui::sheets_in(client)) {
        if (!IsWindow(each) || IsIconic(each)) continue;
        if (IsZoomed(each)) SendMessageW(client, WM_MDIRESTORE, reinterpret_cast<WPARAM>(each), 0);
        MoveWindow(each, 0, 0, room.right, room.bottom, true);
    }
    SendMessageW(client, WM_MDIICONARRANGE, 0, 0);
}

void arrange(HWND client, std::int16_t how) {
    using item = system_type::sheetarrangement::item;
    switch (how) {
        case item::arrangelayer: return layer(client);
        case item::arrangetilevertical:
            SendMessageW(client, WM_MDITILE, MDITILE_SKIPDISABLED | MDITILE_VERTICAL, 0);
            return;
        case item::arrangetilehorizontal:
            SendMessageW(client, WM_MDITILE, MDITILE_SKIPDISABLED | MDITILE_HORIZONTAL, 0);
            return;
        case item::arrangeicons: SendMessageW(client, WM_MDIICONARRANGE, 0, 0); return;
        default: SendMessageW(client, WM_MDICASCADE, MDITILE_SKIPDISABLED, 0);
    }
}

}  // namespace

OV_EXPORT std::uint32_t fnArrangeSheets(COB_THIS* session, std::uint32_t count) {
    const FN_CTLDATA* const frame = frame_of(session, session->current_object);
    arguments given(session, count);
    const std::int16_t how = given.enumerated();
    if (given.has_null()) return give_null(session, type_int);
    const bool can_arrange = frame && frame->as_window->kind == window_kind::frame;
    if (can_arrange) arrange(windows::sheet_area_of(frame->window), how);
    return give_success(session, can_arrange);
}

OV_EXPORT std::uint32_t fnGetActiveSheet(COB_THIS* session, std::uint32_t) {
    const FN_CTLDATA* const frame = frame_of(session, session->current_object);
    return give_sheet(session, frame ? windows::active_sheet(*frame) : nullptr);
}

OV_EXPORT std::uint32_t fnGetFirstSheet(COB_THIS* session, std::uint32_t) {
    const FN_CTLDATA* const frame = frame_of(session, session->current_object);
    const std::vector<HWND> sheets = sheets_of(frame);
    return give_sheet(session, sheets.empty() ? nullptr : app::record_of(sheets.front()));
}

OV_EXPORT std::uint32_t fnGetNextSheet(COB_THIS* session, std::uint32_t count) {
    const FN_CTLDATA* const frame = frame_of(session, session->current_object);
    arguments given(session, count);
    const FN_CTLDATA* const sheet = app::record_of(session, given.object());
    if (given.has_null()) return give_null(session, system_type::window::id);
    const std::vector<HWND> sheets = sheets_of(frame);
    const auto found = sheet ? std::ranges::find(sheets, sheet->window) : sheets.end();
    return give_sheet(
        session, found == sheets.end() || found + 1 == sheets.end() ? nullptr : app::record_of(found[1]));
}

OV_EXPORT std::uint32_t fnSetMicroHelp(COB_THIS* session, std::uint32_t count) {
    const FN_CTLDATA* const window = app::record_of(session, session->current_object);
    arguments given(session, count);
    const std::u16string_view text = given.text();
    if (given.has_null()) return give_null(session, type_int);
    const bool has_line = window && windows::has_help_line(window->window);
    if (has_line) windows::set_help_line(window->window, text);
    return give_success(session, has_line);
}

namespace {

// Shows a new menu. If it can't be made, the window keeps the old one.
bool show_new_menu(const kept_control& window, OB_OBJECT* menu, std::int32_t window_list) {
    COB_THIS* const session = window->session;
    const visible_fields fields(*window);
    const std::uint8_t field = window->its_class.field_of(attribute::menuobject);
    const objmgr::object_in_use made(session, menu), old(session, menus::object_of(*window)),
        its_window(session, window->object);
    const std::u16string old_name = fields.text(attribute::menuname);
    fields.set(attribute::menuname, ob_get_obinst_record(menu)->class_name);
    ob_set_obinst_field(session, its_window, field, made);
    const bool is_shown = menus::create_bar(*window);
    if (!window) return is_shown;
    if (!is_shown) {
        fields.set(attribute::menuname, old_name);
        ob_set_obinst_field(session, its_window, field, old);
        return false;
    }
    window->attached.get<place_of_sheet_list>().place = window_list;
    if (old && old != made && !menus::record_of(session, old)) ob_destroy_obinst(session, old);
    if (FN_CTLDATA* const frame = window ? windows::frame_of(*window) : nullptr)
        windows::update_frame(*frame);
    return true;
}

bool can_have_menu(const FN_CTLDATA* window) {
    constexpr std::uint32_t with_frame = WS_BORDER | 0x00400000;
    return window && window->as_window && window->as_window->kind != window_kind::child &&
           GetWindowLongPtrW(window->window, GWL_STYLE) & with_frame;
}

}  // namespace

OV_EXPORT std::uint32_t fnChangeMenu(COB_THIS* session, std::uint32_t count) {
    const kept_control window(app::record_of(session, session->current_object));
    opening request(session, count, false);
    const std::int32_t window_list = request.rest.has_more() ? request.rest.int_number() - 1 : -1;
    if (request.rest.has_null()) return give_null(session, type_int);
    const bool is_own_class = !is_system_class(request.target.type());
    if (!window || !is_own_class || !can_have_menu(window.get()) || FN_RtSuspended(session))
        return give_success(session, false);
    const objmgr::object_in_use menu(session, request.make_object(session));
    if (!menu) {
        rt_error(session, error::null_object);
        return give_success(session, false);
    }
    const bool is_shown = window && show_new_menu(window, menu, window_list);
    if (!is_shown && menu) ob_destroy_obinst(session, menu);
    return give_success(session, is_shown);
}
