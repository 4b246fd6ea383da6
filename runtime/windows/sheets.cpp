// Opens sheets: windows inside a frame.
#include "controls/controls.h"
#include "controls/pageholder.h"
#include "gui/frames.h"
#include "objmgr/callscopes.h"
#include "objmgr/sessionwindows.h"
#include "opening.h"
#include "windows/frames.h"
#include "windows/windows.h"

namespace {

constexpr std::int32_t opened = 1, not_opened = -1;
enum placement : std::uint32_t { cascaded, layered, own_size };

// The frame shows the sheet's menu, so the sheet is made smaller by the height of one.
MDICREATESTRUCTW place_of(const visible_fields& fields, HWND client, std::uint32_t how) {
    MDICREATESTRUCTW wish{};
    wish.x = wish.y = wish.cx = wish.cy = CW_USEDEFAULT;
    if (how == layered) {
        RECT room{};
        GetClientRect(client, &room);
        wish.x = wish.y = 0;
        wish.cx = room.right;
        wish.cy = room.bottom;
    } else if (how != cascaded) {
        const draw::rectangle place = controls::place_of(fields);
        const int menu = GetSystemMetrics(SM_CYMENU);
        const bool has_menu = !fields.text(attribute::menuname).empty();
        wish.cx = place.width();
        wish.cy = place.height() - (has_menu && place.height() > menu ? menu : 0);
    }
    return wish;
}

HWND make_sheet(const kept_control& sheet, HWND client, std::uint32_t how, const docking_place* docking) {
    constexpr std::uint32_t states = WS_MINIMIZE | WS_MAXIMIZE;
    const visible_fields fields(*sheet);
    const bool is_docked = sheet->as_window->kind == window_kind::docked_sheet;
    if (how <= layered || is_docked) fields.set(attribute::windowstate, 0);
    const control_styles styles = controls::styles_of(fields, sheet->family);
    const std::int32_t state = fields.number(attribute::windowstate);
    const std::u16string title = fields.text(attribute::title);
    const auto steps = windows::animation_of(fields, attribute::openanimation);
    windows::window_request request{sheet.get()};
    MDICREATESTRUCTW wish = place_of(fields, client, is_docked ? own_size : how);
    wish.szClass = windows::class_of_window(window_type::main);
    wish.szTitle = title.c_str();
    wish.style = (styles.style & ~(WS_POPUP | states)) | WS_CHILD | (steps ? 0 : WS_VISIBLE) |
                 (state == 1   ? WS_MINIMIZE
                  : state == 2 ? WS_MAXIMIZE
                               : 0);
    wish.lParam = reinterpret_cast<LPARAM>(&request);
    const HWND made =
        is_docked
            ? gui::docking::open(client, wish, windows::docking_wish(fields, how, docking))
            : reinterpret_cast<HWND>(SendMessageW(client, WM_MDICREATE, 0, reinterpret_cast<LPARAM>(&wish)));
    if (request.failed) return nullptr;
    if (steps && sheet) {
        gui::show_in_steps(made, state == 2 ? SW_MAXIMIZE : SW_SHOWNA, steps->how, steps->milliseconds);
        if (sheet) SendMessageW(GetParent(made), WM_MDIACTIVATE, reinterpret_cast<WPARAM>(made), 0);
    }
    return made;
}

}  // namespace

FN_CTLDATA* windows::frame_of(FN_CTLDATA& window) {
    if (!window.as_window) return nullptr;
    FN_CTLDATA* const frame = window.as_window->is_sheet() ? app::record_of(window.opener) : &window;
    return frame && frame->as_window && frame->as_window->is_frame() ? frame : nullptr;
}

std::int32_t windows::open_sheet(COB_THIS* session, OB_OBJECT* object, HWND frame_window,
                                 std::int32_t window_list, std::uint32_t how, const docking_place* docking) {
    FN_CTLDATA* const given = app::record_of(frame_window);
    const kept_control frame(given ? windows::frame_of(*given) : nullptr);
    const HWND client = frame ? windows::sheet_area_of(frame->window) : nullptr;
    if (!client) return not_opened;
    const objmgr::object_in_use held(session, object);
    const kept_control sheet(app::make_record(session, object));
    if (!sheet) return not_opened;
    window_state& state = *sheet->as_window;
    state.type = static_cast<window_type>(visible_fields(*sheet).number(attribute::windowtype));
    const bool is_docked = frame->as_window->kind == window_kind::docking_frame;
    state.kind = is_docked ? window_kind::docked_sheet : window_kind::sheet;
    sheet->attached.get<place_of_sheet_list>().place = window_list;
    sheet->opener = frame->window;
    const HWND made = state.type < window_type::frame ? make_sheet(sheet, client, how, docking) : nullptr;
    if (!made || !sheet) {
        windows_of(session)->controls.end(sheet.get());
        return not_opened;
    }
    state.opened = true;
    if (how > layered && !is_docked && visible_fields(*sheet).is_true(attribute::centered))
        windows::center(made);
    if (sheet) pages::begin(*sheet);
    return opened;
}
