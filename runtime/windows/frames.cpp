// Frames, which hold sheets between their toolbars and a help line. A frame shows the menu and toolbars of
// its active sheet. Without one, or when the sheet has no menu, it shows its own.
#include "gui/frames.h"
#include "controls/controls.h"
#include "draw/painter.h"
#include "engine/errornumbers.h"
#include "gui/theme/theme.h"
#include "gui/windowclass.h"
#include "gui/words.h"
#include "menus/menus.h"
#include "opening.h"
#include "sysfunc/units.h"
#include "systemtypes/windows.h"
#include "win/module.h"
#include "windows/frames.h"
#include "windows/windows.h"
#include "windows/work.h"

namespace {

constexpr int client_number = 2000;
constexpr int help_margin = 4;

struct frame_state {
    HWND help = nullptr;
    HWND shown = nullptr;                   // the window whose menu and toolbars are shown
    std::weak_ptr<gui::menu> menu, sheets;  // the menu bar, and the menu that lists the sheets
};

// Returns the menu that lists the sheets: the one that the script has named, or else the last but one.
std::shared_ptr<gui::menu> list_in(const gui::menu& bar, std::int32_t wanted) {
    const auto& items = bar.items();
    const std::size_t count = items.size(), usual = count > 1 ? count - 2 : 0,
                      place = wanted >= 0 && static_cast<std::size_t>(wanted) < count && items[wanted].below
                                  ? static_cast<std::size_t>(wanted)
                                  : usual;
    return place < count ? items[place].below : nullptr;
}

// Shows a menu. The window's inner area changes without an event "size".
void show_menu(const kept_control& frame, const std::shared_ptr<gui::menu>& bar,
               const std::shared_ptr<gui::menu>& sheets) {
    const HWND window = frame->window, client = windows::sheet_area_of(window);
    frame->as_window->sets_menu = true;
    if (bar) {
        gui::set_frame_menu(client, bar, sheets);
    } else {
        gui::set_menu_bar(window, nullptr);
        if (IsWindow(client)) SendMessageW(client, WM_MDIREFRESHMENU, 0, 0);
    }
    frame->as_window->sets_menu = false;
}

// Places the help line and the sheets' area. If the frame has other controls, scripts place that area.
void lay_out(const kept_control& frame) {
    if (IsIconic(frame->window)) return;
    RECT room{};
    GetClientRect(frame->window, &room);
    const toolbar_room bars = toolbars::room_in(*frame);
    const HWND help = frame->attached.get<frame_state>().help, client = windows::sheet_area_of(frame->window);
    if (help) {
        const int height = windows::help_line_height(*frame);
        room.bottom -= height;
        MoveWindow(help, 0, room.bottom, room.right, height, true);
    }
    const auto inside = windows::place_frame_tools(*frame, {0, 0, room.right, room.bottom});
    if (!frame) return;
    const bool is_alone = frame && std::ranges::all_of(frame->parts, [](const FN_CTLDATA* each) {
                              return each->class_id() == system_type::mdiclient::id;
                          });
    const draw::rectangle free = inside.value_or(
        draw::rectangle{bars.left, bars.top, room.right - bars.right, room.bottom - bars.bottom});
    if (is_alone && client)
        MoveWindow(client, free.left, free.top, std::max(0, free.width()), std::max(0, free.height()), true);
}

draw::rectangle inner_area(HWND window) {
    RECT area{};
    GetClientRect(window, &area);
    return {0, 0, area.right, area.bottom};
}

// Returns the corner by which the user resizes the frame; empty when that isn't possible.
draw::rectangle grip_of(HWND line) {
    const HWND frame = GetParent(line);
    if (IsZoomed(frame) || !(gui::style_of(frame).style & WS_THICKFRAME)) return {};
    const draw::rectangle whole = inner_area(line);
    const draw::size grip = gui::theme::size_of(gui::theme::part::size_grip);
    return {whole.right - grip.width, whole.bottom - grip.height, whole.right, whole.bottom};
}

void paint_help(HWND line) {
    using namespace gui::theme;
    const gui::painting on(line);
    const draw::rectangle whole = inner_area(line), grip = grip_of(line);
    paint(*on, part::status_bar, state::normal, whole);
    if (!grip.empty()) paint(*on, part::size_grip, state::normal, grip);
    const bool reads_left =
        GetWindowLongPtrW(GetParent(line), GWL_EXSTYLE) & static_cast<std::intptr_t>(WS_EX_RIGHT);
    on->write({help_margin, 0, whole.right - grip.width() - help_margin, whole.bottom}, win::text_of(line),
              *usual_font(), text_colour(part::status_bar),
              {.across = reads_left ? draw::align::right : draw::align::left,
               .down = draw::level::middle,
               .single = true,
               .too_long = draw::shorten::end});
}

HWND make_help_line(HWND frame) {
    static const bool is_known = gui::register_kind(u"FNHELP190", FN_HelpWnd, false);
    const int height = gui::theme::usual_font()->height() + 2 * help_margin;
    return is_known ? CreateWindowExW(0, u"FNHELP190", u"", WS_CHILD | WS_VISIBLE | WS_CLIPSIBLINGS, 0, 0, 0,
                                      height, frame, nullptr, nullptr, nullptr)
                    : nullptr;
}

FN_CTLDATA* frame_around(HWND window) {
    for (; window; window = GetAncestor(window, GA_PARENT)) {
        FN_CTLDATA* const record = app::record_of(window);
        if (record && record->as_window && !record->as_window->is_sheet())
            return record->as_window->is_frame() ? record : nullptr;
    }
    return nullptr;
}

// Returns the object for the sheets' area, if the frame declares one.
FN_CTLDATA* sheet_area_object(const FN_CTLDATA& frame) {
    for (FN_CTLDATA* each : frame.parts)
        if (each->class_id() == system_type::mdiclient::id) return each;
    return nullptr;
}

HWND help_line_of(const FN_CTLDATA* frame) {
    const auto* const state = frame ? frame->attached.find<frame_state>() : nullptr;
    return state ? state->help : nullptr;
}

constexpr std::size_t longest_help = 128;

std::u16string usual_help(COB_THIS* session) {
    const std::u16string own =
        app::text_of_application(session, system_type::application::field::defaultmicrohelp);
    return own.empty() ? gui::word_or_nothing(win::find_string(error::ready)) : own;
}

}  // namespace

// Passes mouse messages on to the frame.
LRESULT FN_HelpWnd(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    constexpr std::uint32_t last_button = 0x209;
    constexpr int lower_right_corner = 17;  // the frame's corner, as an answer to WM_NCHITTEST
    if (message >= WM_MOUSEMOVE && message <= last_button) {
        POINT place{static_cast<std::int16_t>(lparam), static_cast<std::int16_t>(lparam >> 16)};
        MapWindowPoints(window, GetParent(window), &place, 1);
        return SendMessageW(GetParent(window), message, wparam,
                            static_cast<LPARAM>((place.x & 0xFFFF) | (place.y & 0xFFFF) << 16));
    }
    switch (message) {
        case WM_NCHITTEST: {
            POINT place{static_cast<std::int16_t>(lparam), static_cast<std::int16_t>(lparam >> 16)};
            ScreenToClient(window, &place);
            if (grip_of(window).contains(draw::point{place.x, place.y})) return lower_right_corner;
            return DefWindowProcW(window, message, wparam, lparam);
        }
        case WM_NCLBUTTONDOWN: return SendMessageW(GetParent(window), message, wparam, lparam);
        case WM_ERASEBKGND: return 1;
        case WM_PAINT: paint_help(window); return 0;
        default: return DefWindowProcW(window, message, wparam, lparam);
    }
}

HWND windows::sheet_area_of(HWND frame) { return GetDlgItem(frame, client_number); }
const char16_t* windows::sheet_area_class(const FN_CTLDATA& frame) {
    return frame.as_window && frame.as_window->kind == window_kind::docking_frame ? u"dockarea"
                                                                                  : u"mdiclient";
}

FN_CTLDATA* windows::active_sheet(const FN_CTLDATA& frame) {
    const HWND client = windows::sheet_area_of(frame.window);
    return client ? app::record_of(reinterpret_cast<HWND>(SendMessageW(client, WM_MDIGETACTIVE, 0, 0)))
                  : nullptr;
}

bool windows::make_frame_parts(FN_CTLDATA& frame) {
    const HWND window = frame.window;
    const kept_control kept(&frame);
    if (!windows::sheet_area_of(window))
        CreateWindowExW(0, windows::sheet_area_class(frame), u"", WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN, 0,
                        0, 0, 0, window, reinterpret_cast<void*>(std::intptr_t{client_number}), nullptr,
                        nullptr);
    const window_type type = frame.as_window->type;
    if (type == window_type::frame_with_help || type == window_type::docking_frame_with_help) {
        const HWND help = make_help_line(window);
        if (!kept) return false;
        frame.attached.get<frame_state>().help = help;
        if (const FN_CTLDATA* const area = sheet_area_object(frame))
            visible_fields(*area).set(attribute::microhelpheight,
                                      FN_ConvertUnits(windows::help_line_height(frame), y_pixels_to_units));
        windows::set_help_line(window, {});
        controls::tell_new_size(frame);  // a status bar is placed above the help line
    }
    if (kept) windows::update_frame(frame);
    return static_cast<bool>(kept);
}

void windows::update_frame(FN_CTLDATA& record) {
    const kept_control frame(&record);
    if (!windows::sheet_area_of(record.window)) return;  // the frame is still being made
    FN_CTLDATA* target = windows::active_sheet(record);
    if (!frame) return;
    if (!target) target = &record;
    const std::int32_t list = target->attached.get<place_of_sheet_list>().place;
    const auto own = menus::menu_of(*target), of_program = own ? own : menus::menu_of(record);
    const auto [menu, sheets] =
        menus::with_work(*target, {of_program, of_program ? list_in(*of_program, list) : nullptr});
    frame_state& state = record.attached.get<frame_state>();
    const HWND now = target->window, before = std::exchange(state.shown, now);
    const bool is_elsewhere = std::exchange(state.sheets, sheets).lock() != sheets;
    const bool is_new =
        std::exchange(state.menu, menu).lock() != menu || (menu && gui::menu_bar_of(record.window) != menu);
    if (is_new || is_elsewhere) show_menu(frame, menu, sheets);
    if (frame && before != now)
        if (FN_CTLDATA* const shown = app::record_of(now)) toolbars::show_those_of(*shown);
    if (FN_CTLDATA* const shown = frame ? app::record_of(now) : nullptr) windows::show_work(*frame, *shown);
    if (frame) lay_out(frame);
}

void windows::clear_help_line(HWND window, std::u16string_view shown) {
    const HWND help = help_line_of(frame_around(window));
    if (help && win::text_of(help) == shown.substr(0, longest_help)) windows::set_help_line(window, {});
}

int windows::help_line_height(const FN_CTLDATA& frame) {
    if (const HWND help = help_line_of(&frame)) return gui::area_of(help).height();
    const FN_CTLDATA* const area = sheet_area_object(frame);
    return area ? FN_ConvertUnits(visible_fields(*area).number(attribute::microhelpheight), y_units_to_pixels)
                : 0;
}

bool windows::has_help_line(HWND window) { return help_line_of(frame_around(window)); }

void windows::set_help_line(HWND window, std::u16string_view text) {
    const FN_CTLDATA* const frame = frame_around(window);
    const HWND help = help_line_of(frame);
    if (!help) return;
    const std::u16string shown(text.empty() ? usual_help(frame->session) : std::u16string(text), 0,
                               longest_help);
    if (shown == win::text_of(help)) return;
    SetWindowTextW(help, shown.c_str());
    InvalidateRect(help, nullptr, true);
}
