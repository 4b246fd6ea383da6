// Functions of scripts that open sheets, arrange them and go through them; the menu and the help line of a
// window.
#include "app.h"
#include "callscopes.h"
#include "controls.h"
#include "errornumbers.h"
#include "frames.h"
#include "gui/frames.h"
#include "linker.h"
#include "menus.h"
#include "newobject.h"
#include "systemtypes.h"
#include "windows.h"

using namespace sysfunc;

namespace {

// 1 or -1. A sheet that is open already becomes the active one; an object that was made but never opened
// stays so.
std::int16_t open_sheet(COB_THIS* session, const opening& request, std::int32_t window_list,
                        std::uint32_t placement, const value_record* parameter) {
    OB_OBJECT* const old = object_in(request.target);
    const FN_CTLDATA* const open_already = FN_CtlDataFromObInst(session, old);
    if (old && !open_already) return -1;
    const FN_CTLDATA* const frame = FN_CtlDataFromObInst(session, request.opener);
    if (!frame) {
        rt_error(session, error::null_object);
        return -1;
    }
    if (open_already) {
        SendMessageW(GetParent(open_already->window), WM_MDIACTIVATE,
                     reinterpret_cast<WPARAM>(open_already->window), 0);
        return 1;
    }
    const HWND frame_window = frame->window;
    if (parameter) FN_SetMessageParms(session, *parameter);
    const objmgr::object_in_use made(session, make_object(session, request.target, request.class_name));
    if (!made) return -1;
    const std::int32_t result = FN_WndOpenSheet(session, made, frame_window, window_list, placement, nullptr);
    if (result < 0 && made) ob_destroy_obinst(session, made);
    return static_cast<std::int16_t>(result);
}

std::uint32_t open_sheet(COB_THIS* session, std::uint32_t count, bool has_parameter) {
    arguments given(session, count);
    opening request{given.reference()};
    // What is read next may take its place.
    const value_record* const first = has_parameter ? given.value() : nullptr;
    const value_record parameter = first ? *first : value_record{};
    const bool parameter_is_null = given.has_null();
    arguments rest(session, count - (has_parameter ? 2 : 1));
    const value_record* frame = rest.value();
    if (frame && frame->type == type_string) {
        if (const auto* name = static_cast<const char16_t*>(ot_get_valptr(session, frame)))
            request.class_name = name;
        frame = rest.value();
    }
    if (frame && !frame->is_null()) request.opener = frame->pointer<OB_OBJECT>();
    const std::int32_t window_list = rest.has_more() ? rest.int_number() - 1 : -1;
    const auto placement = static_cast<std::uint32_t>(rest.has_more() ? rest.enumerated() : 0);
    if (rest.has_null()) return give_null(session, type_int);
    const std::int16_t result =
        open_sheet(session, request, window_list, placement, first ? &parameter : nullptr);
    return give_number<type_int>(session, result, parameter_is_null);
}

// Null when the object is no window of a frame.
FN_CTLDATA* frame_of(COB_THIS* session, OB_OBJECT* object) {
    FN_CTLDATA* const record = FN_CtlDataFromObInst(session, object);
    return record ? FN_WndFrameOf(*record) : nullptr;
}

std::uint32_t give_sheet(COB_THIS* session, HWND sheet) {
    const FN_CTLDATA* const record = FN_CtlDataFromHwnd(sheet);
    return give_object(session, record ? record->object : nullptr, system_type::window::id);
}

// All fill the area; icons stay icons.
void layer(HWND client) {
    RECT room{};
    GetClientRect(client, &room);
    std::vector<HWND> sheets;
    for (HWND each = GetWindow(client, GW_CHILD); each; each = GetWindow(each, GW_HWNDNEXT))
        sheets.push_back(each);
    for (const HWND each : sheets) {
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

OV_EXPORT std::uint32_t fnOpenSheet(COB_THIS* session, std::uint32_t count) {
    return open_sheet(session, count, false);
}
OV_EXPORT std::uint32_t fnOpenSheetWithParm(COB_THIS* session, std::uint32_t count) {
    return open_sheet(session, count, true);
}

OV_EXPORT std::uint32_t fnArrangeSheets(COB_THIS* session, std::uint32_t count) {
    const FN_CTLDATA* const frame = frame_of(session, session->current_object);
    arguments given(session, count);
    const std::int16_t how = given.enumerated();
    if (given.has_null()) return give_null(session, type_int);
    if (frame) arrange(FN_WndSheetArea(frame->window), how);
    return give_success(session, frame);
}

OV_EXPORT std::uint32_t fnGetActiveSheet(COB_THIS* session, std::uint32_t) {
    const FN_CTLDATA* const frame = frame_of(session, session->current_object);
    return give_sheet(session, frame ? reinterpret_cast<HWND>(SendMessageW(FN_WndSheetArea(frame->window),
                                                                           WM_MDIGETACTIVE, 0, 0))
                                     : nullptr);
}

OV_EXPORT std::uint32_t fnGetFirstSheet(COB_THIS* session, std::uint32_t) {
    const FN_CTLDATA* const frame = frame_of(session, session->current_object);
    return give_sheet(session, frame ? GetWindow(FN_WndSheetArea(frame->window), GW_CHILD) : nullptr);
}

OV_EXPORT std::uint32_t fnGetNextSheet(COB_THIS* session, std::uint32_t count) {
    const FN_CTLDATA* const frame = frame_of(session, session->current_object);
    arguments given(session, count);
    const FN_CTLDATA* const sheet = FN_CtlDataFromObInst(session, given.object());
    if (given.has_null()) return give_null(session, system_type::window::id);
    const bool is_in_frame = frame && sheet && sheet->as_window && sheet->opener == frame->window;
    return give_sheet(session, is_in_frame ? GetWindow(sheet->window, GW_HWNDNEXT) : nullptr);
}

OV_EXPORT std::uint32_t fnSetMicroHelp(COB_THIS* session, std::uint32_t count) {
    const FN_CTLDATA* const window = FN_CtlDataFromObInst(session, session->current_object);
    arguments given(session, count);
    const std::u16string_view text = given.text();
    if (given.has_null()) return give_null(session, type_int);
    const bool has_line = window && FN_WndHasMicroHelp(window->window);
    if (has_line) FN_WndSetMicroHelp(window->window, text);
    return give_success(session, has_line);
}

namespace {

// The window shows the new menu, or keeps the old one when it can't be made.
bool show_new_menu(const kept_control& window, OB_OBJECT* menu, std::int32_t window_list) {
    COB_THIS* const session = window->session;
    const visible_fields fields(*window);
    const std::uint8_t field = window->its_class.field_of(attribute::menuobject);
    const objmgr::object_in_use made(session, menu), old(session, FN_WndGetMenuObject(*window)),
        its_window(session, window->object);
    const std::u16string old_name = fields.text(attribute::menuname);
    fields.set(attribute::menuname, ob_get_obinst_record(menu)->class_name);
    ob_set_obinst_field(session, its_window, field, made);
    const bool is_shown = FN_WndCreateMenuBar(*window);
    if (!window) return is_shown;
    if (!is_shown) {
        fields.set(attribute::menuname, old_name);
        ob_set_obinst_field(session, its_window, field, old);
        return false;
    }
    window->attached.get<place_of_sheet_list>().place = window_list;
    if (old && old != made && !FN_MenuDataFromObInst(session, old)) ob_destroy_obinst(session, old);
    if (FN_CTLDATA* const frame = window ? FN_WndFrameOf(*window) : nullptr) FN_WndUpdateFrame(*frame);
    return true;
}

bool can_have_menu(const FN_CTLDATA* window) {
    constexpr std::uint32_t with_frame = WS_BORDER | 0x00400000;
    return window && window->as_window && window->as_window->kind != window_kind::child &&
           GetWindowLongPtrW(window->window, GWL_STYLE) & with_frame;
}

}  // namespace

OV_EXPORT std::uint32_t fnChangeMenu(COB_THIS* session, std::uint32_t count) {
    const kept_control window(FN_CtlDataFromObInst(session, session->current_object));
    arguments given(session, count);
    const opening request{given.reference()};
    const std::int32_t window_list = given.has_more() ? given.int_number() - 1 : -1;
    if (given.has_null()) return give_null(session, type_int);
    const bool is_own_class = !is_system_class(request.target.type());
    if (!window || !is_own_class || !can_have_menu(window.get()) || FN_RtSuspended(session))
        return give_success(session, false);
    const objmgr::object_in_use menu(session, make_object(session, request.target, request.class_name));
    if (!menu) {
        rt_error(session, error::null_object);
        return give_success(session, false);
    }
    const bool is_shown = window && show_new_menu(window, menu, window_list);
    if (!is_shown && menu) ob_destroy_obinst(session, menu);
    return give_success(session, is_shown);
}
