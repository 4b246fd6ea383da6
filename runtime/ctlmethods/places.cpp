// Methods for the place, order, visibility and focus of visible objects.
#include "controls/controls.h"
#include "controls/pageholder.h"
#include "controls/taborder.h"
#include "menus/menus.h"
#include "method.h"
#include "objmgr/backing.h"
#include "objmgr/callscopes.h"
#include "objmgr/linker.h"
#include "objmgr/rtdata.h"
#include "objmgr/sessionwindows.h"
#include "sysfunc/units.h"
#include "systemtypes/drawing.h"
#include "systemtypes/enumerations.h"
#include "systemtypes/windows.h"
#include "windows/windows.h"

using namespace ctlmethods;

namespace {

using namespace system_type;

bool is_line(const FN_CTLDATA& record) { return record.class_id() == line::id; }

// Sets two attributes, and then updates the control once, as after a script's assignment.
void assign(const kept_control& record, attribute first, std::int32_t value, attribute second,
            std::int32_t second_value) {
    const visible_fields fields(*record);
    fields.set(second, second_value);
    fields.set(first, value);
    FN_FieldUpdate(record->session, record->object, record->its_class.field_of(first), 0);
}

bool move(kept_control record, std::int32_t x, std::int32_t y) {
    if (record->window && IsZoomed(record->window)) return false;
    const bool is_end = is_line(*record);
    assign(record, is_end ? attribute::beginx : attribute::x, x, is_end ? attribute::beginy : attribute::y,
           y);
    return true;
}

bool resize(kept_control record, std::int32_t width, std::int32_t height) {
    if (record->window && (IsZoomed(record->window) || IsIconic(record->window))) return false;
    const bool is_end = is_line(*record);
    assign(record, is_end ? attribute::endx : attribute::width, width,
           is_end ? attribute::endy : attribute::height, height);
    return true;
}

// The item of `positioncode` for a place behind another object. The other items have the numbers of HWND_TOP,
// HWND_BOTTOM and so on.
enum class order : std::int16_t { behind = positioncode::item::positionbehind };

bool set_position(FN_CTLDATA& record, order where, std::optional<passed_object> other) {
    HWND behind = reinterpret_cast<HWND>(static_cast<std::intptr_t>(where));
    if (where == order::behind) {
        const FN_CTLDATA* found = other ? app::record_of(record.session, *other) : nullptr;
        behind = found ? found->window : nullptr;
        if (!behind) return false;
    }
    const window_state* state = record.as_window.get();
    const bool stands_alone = state && state->kind != window_kind::child && !state->is_sheet();
    if ((behind == HWND_TOPMOST || behind == HWND_NOTOPMOST) && !stands_alone) return false;
    return SetWindowPos(record.window, behind, 0, 0, 0, 0, SWP_NOSIZE | SWP_NOMOVE);
}

// Shows or hides an object. Menu items have no record, but can also be hidden.
std::uint32_t set_visible(COB_THIS* session, bool visible) {
    const objmgr::object_in_use object(session, session->current_object);
    const kept_control record(app::record_of(session, object));
    const visible_class* its_class =
        object ? find_visible_class(ob_get_obinst_system_class(session, object)) : nullptr;
    const bool is_sheet = record && record->as_window && record->as_window->kind == window_kind::sheet;
    if (!its_class || is_sheet || (!record && !menus::record_of(session, object)))
        return sysfunc::give_success(session, false);
    visible_fields(session, object, *its_class).set(attribute::visible, visible);
    if (visible && record && record->window) BringWindowToTop(record->window);
    if (!object.exists()) return sysfunc::give_success(session, false);
    FN_FieldUpdate(session, object, its_class->field_of(attribute::visible), 0);
    return sysfunc::give_success(session, true);
}

bool set_redraw(FN_CTLDATA& record, bool redraw) {
    if (!visible_fields(record).is_true(attribute::visible)) return false;
    send(record.window, WM_SETREDRAW, redraw);
    return true;
}

// Returns the pointer's place in units from the window's inner corner: the right one in a mirrored window.
std::optional<POINT> pointer_in(HWND window) {
    POINT place{};
    if (!GetCursorPos(&place) || !ScreenToClient(window, &place)) return {};
    RECT inner{};
    if (gui::style_of(window).extended_style & WS_EX_LAYOUTRTL && GetClientRect(window, &inner))
        place.x = inner.right - place.x;
    return POINT{FN_ConvertUnits(place.x, x_pixels_to_units), FN_ConvertUnits(place.y, y_pixels_to_units)};
}

// Returns the window's inner area, from the screen's corner. For a frame that has toolbars, or other controls
// than its sheets' area, it is the area that the toolbars leave, from the frame's inner corner.
draw::rectangle work_space(FN_CTLDATA& record) {
    RECT inner{};
    POINT corner{};
    GetClientRect(record.window, &inner);
    const bool is_frame = record.as_window && record.as_window->is_frame();
    const toolbar_room room = is_frame ? toolbars::room_in(record) : toolbar_room{};
    const bool overlaps =
        room.left || room.top || room.right || room.bottom || toolbars::is_laid_out_by_script(record);
    if (overlaps)
        corner = {room.left, room.top};
    else
        ClientToScreen(record.window, &corner);
    const draw::size size{inner.right - room.left - room.right, inner.bottom - room.top - room.bottom};
    return draw::rectangle::at(
        {FN_ConvertUnits(corner.x, x_pixels_to_units), FN_ConvertUnits(corner.y, y_pixels_to_units)},
        {FN_ConvertUnits(size.width, x_pixels_to_units), FN_ConvertUnits(size.height, y_pixels_to_units)});
}

// -1 may also be a valid result, for a place left of the screen or above it.
template <typename Question>
std::uint32_t give_measure(COB_THIS* session, const Question& question) {
    FN_CTLDATA* record = app::record_of(session, session->current_object);
    const std::int32_t told = record && record->window ? question(*record) : -1;
    return sysfunc::give_int(session, static_cast<std::int16_t>(told));
}

// Moves the focus to the control, or to a window's control. Covered pages with the control are shown first,
// so that the user sees what is typed.
bool set_focus(FN_CTLDATA& record) {
    const HWND window = record.window;
    pages::show_with(window);
    if (!IsWindow(window)) return false;
    if (!record.as_window) windows::note_focus(window);
    controls::lead_by_script(window);
    return window == GetFocus() || IsChild(window, GetFocus());
}

bool set_themed(FN_CTLDATA& record, bool themed) {
    controls::set_themed(record, themed);
    return true;
}

// Returns the record of a window, or of the nearest one around it.
FN_CTLDATA* record_around(HWND window) {
    for (; window; window = GetParent(window))
        if (FN_CTLDATA* found = app::record_of(window)) return found;
    return nullptr;
}

std::int64_t handle_of(COB_THIS* session, OB_OBJECT* object, bool previous) {
    const auto number = [](const void* handle) { return reinterpret_cast<std::intptr_t>(handle); };
    switch (ob_get_obinst_system_class(session, object)) {
        case application::id: return previous ? 0 : number(session->rtdata->runtime_module);
        case menu::id:
        case menucascade::id: return menus::number_of(session, object);
        default: {
            const FN_CTLDATA* record = app::record_of(session, object);
            return record ? number(record->window) : 0;
        }
    }
}

}  // namespace

OV_METHOD(fnMove, success, move)
OV_METHOD(fnResize, success, resize)
OV_METHOD(fnSetPosition, success, set_position)
OV_METHOD(fnSetRedraw, success, set_redraw)
OV_METHOD(fnSetFocus, success, set_focus)
OV_METHOD(fnSetThemeStyle, success, set_themed)

OV_EXPORT std::uint32_t fnShow(COB_THIS* session, std::uint32_t) { return set_visible(session, true); }
OV_EXPORT std::uint32_t fnHide(COB_THIS* session, std::uint32_t) { return set_visible(session, false); }

OV_EXPORT std::uint32_t fnPointerX(COB_THIS* session, std::uint32_t) {
    return give_measure(session, [](FN_CTLDATA& of) {
        return pointer_in(of.window).value_or(POINT{-1, -1}).x;
    });
}
OV_EXPORT std::uint32_t fnPointerY(COB_THIS* session, std::uint32_t) {
    return give_measure(session, [](FN_CTLDATA& of) {
        return pointer_in(of.window).value_or(POINT{-1, -1}).y;
    });
}
OV_EXPORT std::uint32_t fnWorkSpaceX(COB_THIS* session, std::uint32_t) {
    return give_measure(session, [](FN_CTLDATA& of) { return work_space(of).left; });
}
OV_EXPORT std::uint32_t fnWorkSpaceY(COB_THIS* session, std::uint32_t) {
    return give_measure(session, [](FN_CTLDATA& of) { return work_space(of).top; });
}
OV_EXPORT std::uint32_t fnWorkSpaceWidth(COB_THIS* session, std::uint32_t) {
    return give_measure(session, [](FN_CTLDATA& of) { return work_space(of).width(); });
}
OV_EXPORT std::uint32_t fnWorkSpaceHeight(COB_THIS* session, std::uint32_t) {
    return give_measure(session, [](FN_CTLDATA& of) { return work_space(of).height(); });
}

OV_EXPORT std::uint32_t fnParentWindow(COB_THIS* session, std::uint32_t) {
    FN_CTLDATA* record = app::record_of(session, session->current_object);
    if (record && record->as_window) record = record_around(GetParent(record->window));
    FN_CTLDATA* around = record ? record->window_around() : nullptr;
    return sysfunc::give_object(session, around ? around->object : nullptr, window::id);
}

OV_EXPORT std::uint32_t fnGetFocus(COB_THIS* session, std::uint32_t) {
    const FN_CTLDATA* record = record_around(GetFocus());
    if (!record || !record->object) return sysfunc::give_null(session, graphicobject::id);
    return sysfunc::give_object(session, record->object, record->class_id());
}

OV_EXPORT std::uint32_t fnHandle(COB_THIS* session, std::uint32_t count) {
    sysfunc::arguments given(session, count);
    OB_OBJECT* object = given.object();
    const bool previous = given.has_more() && given.enumerated();
    if (given.has_null()) return sysfunc::give_null(session, type_longptr);
    const std::int64_t handle = object ? handle_of(session, object, previous) : 0;
    return sysfunc::give(session, {static_cast<std::uint64_t>(handle), value_word::inline64, type_longptr});
}
