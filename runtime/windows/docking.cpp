// Docked sheets, and script functions that save and restore their layout.
//
// A layout is stored in the user's registry, for each application and under the name that the script gives.
// Restoring it returns the classes and names of the sheets that were open. Each one finds its place again
// when the script opens it.
#include "gui/docking.h"

#include "controls/controls.h"
#include "engine/errornumbers.h"
#include "objmgr/callscopes.h"
#include "opening.h"
#include "sysfunc/arguments.h"
#include "win/registry.h"
#include "windows/frames.h"
#include "windows/windows.h"

using namespace sysfunc;
using gui::docking::side;
using gui::docking::way;

namespace {

std::optional<HKEY> layouts_of(const COB_THIS* session,
                               std::optional<HKEY> (*open)(HKEY, std::u16string_view)) {
    std::u16string path = u"Software\\Orvant\\Docking";
    if (session->appl_object)
        path.append(u"\\").append(ob_get_obinst_record(session->appl_object)->class_name);
    return open(HKEY_CURRENT_USER, path);
}

// Returns the area of the docking frame that the current object is or belongs to; null for other objects.
HWND docking_area(COB_THIS* session) {
    FN_CTLDATA* const window = app::record_of(session, session->current_object);
    const FN_CTLDATA* const frame = window ? windows::frame_of(*window) : nullptr;
    return frame && frame->as_window->kind == window_kind::docking_frame
               ? windows::sheet_area_of(frame->window)
               : nullptr;
}

constexpr side sides[] = {side::left, side::right, side::top, side::bottom};

}  // namespace

// If the script names no place, the sheet's attribute `dockingside` decides.
gui::docking::wish windows::docking_wish(const visible_fields& sheet, std::uint32_t placement,
                                         const docking_place* named) {
    const auto at = named ? static_cast<docked_at>(placement)
                          : static_cast<docked_at>(sheet.number(attribute::dockingside));
    gui::docking::wish wish;
    if (named) {
        const FN_CTLDATA* const beside = app::record_of(named->beside);
        if (beside && beside->as_window && beside->as_window->is_sheet()) wish.beside = named->beside;
        wish.kind = named->class_name;
        wish.name = named->dock_name;
    }
    switch (at) {
        case docked_at::left:
        case docked_at::right:
        case docked_at::top:
        case docked_at::bottom:
            wish.how = way::panel;
            wish.where = sides[static_cast<std::size_t>(at) - 1];
            break;
        case docked_at::floating: wish.how = way::floating; break;
        case docked_at::movable_document: wish.can_be_panel = true; break;
        case docked_at::tab_group: wish.how = way::tab; break;
        case docked_at::saved_place: wish.how = way::restored; break;
        default: break;
    }
    return wish;
}

OV_EXPORT std::uint32_t fnCommitDocking(COB_THIS* session, std::uint32_t) {
    if (const HWND area = docking_area(session)) gui::docking::forget_missing(area);
    return 1;
}

OV_EXPORT std::uint32_t fnSetSheetID(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view name = given.text();
    if (given.has_null()) return give_null(session, type_int);
    const FN_CTLDATA* const sheet = app::record_of(session, session->current_object);
    const bool is_docked = sheet && sheet->as_window && sheet->as_window->kind == window_kind::docked_sheet;
    if (is_docked) gui::docking::set_name(sheet->window, name);
    return give_success(session, is_docked);
}

OV_EXPORT std::uint32_t fnSaveDockingState(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view name = given.text();
    if (given.has_null()) return give_null(session, type_int);
    const HWND area = docking_area(session);
    const std::u16string layout = area ? gui::docking::save(area) : std::u16string();
    const std::optional<HKEY> key = layout.empty() ? std::nullopt : layouts_of(session, RegCreateKeyExW);
    return give_success(session, key && RegSetValueExW(*key, name, win::registry_value::of_text(layout)));
}

OV_EXPORT std::uint32_t fnLoadDockingState(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view name = given.text();
    if (given.has_null()) return give_null(session, type_int);
    const variable classes = given.reference(), names = given.reference();
    const HWND area = docking_area(session);
    if (area && !gui::sheets_in(area).empty()) {
        rt_error(session, error::has_open_sheets);
        return give_success(session, false);
    }
    const std::optional<HKEY> key = area ? layouts_of(session, RegOpenKeyExW) : std::nullopt;
    const auto saved = key ? RegQueryValueExW(*key, name) : std::nullopt;
    const auto sheets = saved ? gui::docking::restore(area, saved->text()) : std::nullopt;
    if (!sheets) return give_success(session, false);
    std::vector<std::u16string> kinds, its_names;
    for (const gui::docking::saved_sheet& each : *sheets) {
        kinds.push_back(each.kind);
        its_names.push_back(each.name);
    }
    classes.set_texts(kinds);
    names.set_texts(its_names);
    return give_success(session, true);
}
