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

// Returns 1, or -1 after a failure. A sheet that is already open becomes active. It is a failure if the
// variable holds an object that was never opened. Sheets of a saved layout are always new objects.
std::int16_t open_sheet(COB_THIS* session, const opening& request, const sheet_place& place,
                        const value_record* parameter, bool is_new) {
    OB_OBJECT* const old = is_new ? nullptr : sysfunc::object_in(request.target);
    const FN_CTLDATA* const open_already = app::record_of(session, old);
    if (old && !open_already) return -1;
    const FN_CTLDATA* const frame = app::record_of(session, request.opener);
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
    if (parameter) windows::set_message_parameters(session, *parameter);
    const objmgr::object_in_use made(session, make_object(session, request.target, request.class_name));
    if (!made) return -1;
    const docking_place docking{frame_window, place.dock_name, ob_get_obinst_record(made)->class_name};
    const std::int32_t result = windows::open_sheet(session, made, frame_window, place.window_list,
                                                    place.placement, place.is_named ? &docking : nullptr);
    if (result < 0 && made) ob_destroy_obinst(session, made);
    return static_cast<std::int16_t>(result);
}

std::uint32_t open_sheet(COB_THIS* session, std::uint32_t count, mode how, bool has_parameter) {
    arguments given(session, count);
    opening request{given.reference()};
    // Copied, since reading the next argument may reuse its memory.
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
    const bool frame_is_null = rest.has_null();
    const sheet_place place = read_place(rest, how);
    if (frame_is_null || (how == mode::plain && rest.has_null())) return give_null(session, type_int);
    const std::int16_t result =
        open_sheet(session, request, place, first ? &parameter : nullptr, how == mode::restored);
    return give_number<type_int>(session, result, parameter_is_null);
}

}  // namespace

#define OV_OPENS_SHEETS(ending, how)                                                              \
    OV_EXPORT std::uint32_t fnOpenSheet##ending(COB_THIS* session, std::uint32_t count) {         \
        return open_sheet(session, count, how, false);                                            \
    }                                                                                             \
    OV_EXPORT std::uint32_t fnOpenSheetWithParm##ending(COB_THIS* session, std::uint32_t count) { \
        return open_sheet(session, count, how, true);                                             \
    }
OV_OPENS_SHEETS(, mode::plain)
OV_OPENS_SHEETS(Docked, mode::docked)
OV_OPENS_SHEETS(AsDocument, mode::document)
OV_OPENS_SHEETS(InTabGroup, mode::tab_group)
OV_OPENS_SHEETS(FromDockingState, mode::restored)

// These functions exist for old programs and do nothing.
OV_EXPORT std::uint32_t fnOpenSheetBatchedFromDockingState(COB_THIS*, std::uint32_t) { return 1; }
OV_EXPORT std::uint32_t fnOpenSheetBatchedWithParmFromDockingState(COB_THIS*, std::uint32_t) { return 1; }
