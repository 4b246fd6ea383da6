// Script functions that open sheets. The places that scripts name only matter in docking frames.
#include "engine/errornumbers.h"
#include "newobject.h"
#include "objmgr/callscopes.h"
#include "opening.h"
#include "windows/windows.h"

using namespace sysfunc;

namespace {

enum class mode : std::uint8_t { plain, docked, document, tab_group, restored };

struct sheet_place {
    std::int32_t window_list = -1;
    std::uint32_t placement = 0;
    std::u16string dock_name;
    bool is_named = false;
};

// Reads the arguments after the frame. A null name or position of a docked sheet counts as missing.
sheet_place read_place(arguments& given, mode how) {
    sheet_place place;
    if (how == mode::plain) {
        if (given.has_more()) place.window_list = given.int_number() - 1;
        if (given.has_more()) place.placement = static_cast<std::uint32_t>(given.enumerated());
        return place;
    }
    place.is_named = true;
    docked_at at = docked_at::document;
    if (how == mode::docked) {
        const std::int16_t position = given.enumerated();
        constexpr auto last = static_cast<std::int16_t>(docked_at::bottom);
        at = position > 0 && position <= last ? static_cast<docked_at>(position) : docked_at::left;
    }
    place.dock_name = given.text();
    if (how == mode::document && given.has_more()) {
        const value_record* const fixed = given.value();
        if (fixed && !fixed->is_null() && !fixed->as_int()) at = docked_at::movable_document;
    }
    if (how == mode::tab_group) at = docked_at::tab_group;
    if (how == mode::restored) at = docked_at::saved_place;
    place.placement = static_cast<std::uint32_t>(at);
    return place;
}

// A sheet that is already open becomes active. It is a failure if the variable holds an object that was never
// opened. Sheets of a saved layout are always new objects.
bool open_sheet(COB_THIS* session, const opening& request, OB_OBJECT* holder, const sheet_place& place,
                bool is_new) {
    OB_OBJECT* const old = is_new ? nullptr : sysfunc::object_in(request.target);
    const FN_CTLDATA* const open_already = app::record_of(session, old);
    if (old && !open_already) return false;
    const FN_CTLDATA* const frame = app::record_of(session, holder);
    if (!frame) {
        rt_error(session, error::null_object);
        return false;
    }
    if (open_already) {
        SendMessageW(GetParent(open_already->window), WM_MDIACTIVATE,
                     reinterpret_cast<WPARAM>(open_already->window), 0);
        return true;
    }
    const HWND frame_window = frame->window;
    if (request.parameter) windows::set_message_parameters(session, *request.parameter);
    const objmgr::object_in_use made(session, request.make_object(session));
    if (!made) return false;
    const docking_place docking{frame_window, place.dock_name, ob_get_obinst_record(made)->class_name};
    const bool is_open = windows::open_sheet(session, made, frame_window, place.window_list, place.placement,
                                             place.is_named ? &docking : nullptr) > 0;
    if (!is_open && made) ob_destroy_obinst(session, made);
    return is_open;
}

std::uint32_t open_sheet(COB_THIS* session, std::uint32_t count, mode how, bool has_parameter) {
    opening request(session, count, has_parameter);
    OB_OBJECT* const frame = request.rest.object();
    const bool frame_is_null = request.rest.has_null();
    const sheet_place place = read_place(request.rest, how);
    if (frame_is_null || (how == mode::plain && request.rest.has_null())) return give_null(session, type_int);
    return request.give(session, open_sheet(session, request, frame, place, how == mode::restored));
}

}  // namespace

#define OV_OPENS_SHEETS(ending, how)                                \
    OV_SYSTEM_FUNCTION(fnOpenSheet##ending, open_sheet, how, false) \
    OV_SYSTEM_FUNCTION(fnOpenSheetWithParm##ending, open_sheet, how, true)
OV_OPENS_SHEETS(, mode::plain)
OV_OPENS_SHEETS(Docked, mode::docked)
OV_OPENS_SHEETS(AsDocument, mode::document)
OV_OPENS_SHEETS(InTabGroup, mode::tab_group)
OV_OPENS_SHEETS(FromDockingState, mode::restored)

// These functions exist for old programs and do nothing.
OV_EXPORT std::uint32_t fnOpenSheetBatchedFromDockingState(COB_THIS*, std::uint32_t) { return 1; }
OV_EXPORT std::uint32_t fnOpenSheetBatchedWithParmFromDockingState(COB_THIS*, std::uint32_t) { return 1; }
