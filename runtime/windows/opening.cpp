// Opens the window of an object.
//
// The window is created hidden. While it handles WM_CREATE, it gets its record, controls and menu, and its
// events `constructor` and `open` run. Unless a script has closed it, open() then shows it, and for a
// response window waits until it is closed.
#include "opening.h"
#include "app/app.h"
#include "controls/pageholder.h"
#include "controls/taborder.h"
#include "engine/waitingscript.h"
#include "gui/frames.h"
#include "gui/typing.h"
#include "gui/window.h"
#include "menus/menus.h"
#include "objmgr/callscopes.h"
#include "objmgr/linker.h"
#include "objmgr/sessionwindows.h"
#include "shr/heap.h"
#include "systemtypes/events.h"
#include "win/utf8.h"
#include "windows/messageloop.h"
#include "windows/resources/resources.h"
#include "windows/windows.h"

namespace {

constexpr std::int32_t opened = 1, not_opened = -1;

window_kind kind_of(window_type type) {
    switch (type) {
        case window_type::child: return window_kind::child;
        case window_type::popup: return window_kind::popup;
        case window_type::response: return window_kind::response;
        case window_type::main: return window_kind::main;
        case window_type::docking_frame:
        case window_type::docking_frame_with_help: return window_kind::docking_frame;
        default: return window_kind::frame;
    }
}

// Returns the active window for windows that need an opener; others get the host's helper window or null.
HWND choose_opener(const session_windows& windows, window_type type) {
    const bool needs_one =
        type == window_type::child || type == window_type::popup || type == window_type::response;
    if (needs_one && app::record_of(windows.active)) return windows.active;
    return windows.helper;
}

HWND make_window(const kept_control& record, HWND opener) {
    constexpr std::uint32_t caption_and_border = WS_CAPTION | WS_THICKFRAME;
    const visible_fields fields(*record);
    control_styles styles = controls::styles_of(fields, record->family);
    if (record->session->rtdata->plug_in && record->as_window->kind == window_kind::child)
        styles.style = (styles.style & ~caption_and_border) | WS_BORDER;
    const draw::rectangle place = controls::fit_on_screen(*record, controls::place_of(fields));
    windows::window_request request{record.get()};
    const HWND made = CreateWindowExW(
        styles.extended_style, windows::class_of_window(record->as_window->type),
        fields.text(attribute::title).c_str(), styles.style & ~(WS_VISIBLE | WS_MINIMIZE | WS_MAXIMIZE),
        place.left, place.top, place.width(), place.height(), opener, nullptr, nullptr, &request);
    return made && !request.failed ? made : nullptr;
}

// Counts a response window from the moment when a script opens it.
class response_scope {
  public:
    response_scope(session_windows& windows, bool is_response)
        : windows_(is_response ? &windows : nullptr), active_(windows.active) {
        if (!windows_) return;
        for (HWND each : {GetFocus(), GetCapture()})
            if (each) SendMessageW(each, WM_CANCELMODE, 0, 0);
        ++windows_->response_windows;
    }
    ~response_scope() {
        if (!windows_) return;
        --windows_->response_windows;
        if (!windows_->active && IsWindow(active_)) windows_->active = active_;
    }
    response_scope(const response_scope&) = delete;
    response_scope& operator=(const response_scope&) = delete;

  private:
    session_windows* windows_;
    HWND active_;
};

windows::window_request& request_in(const CREATESTRUCTW& creation) {
    void* given = creation.lpCreateParams;
    if (creation.dwExStyle & WS_EX_MDICHILD)
        given = reinterpret_cast<void*>(static_cast<const MDICREATESTRUCTW*>(given)->lParam);
    return *static_cast<windows::window_request*>(given);
}

void show_opened(const kept_control& window) {
    COB_THIS* session = window->session;
    const bool is_response = window->as_window->kind == window_kind::response;
    windows::scroll_if_cut(window);
    if (!window) return;
    if (visible_fields(*window).is_true(attribute::centered)) windows::center(window->window);
    if (is_response && window) gui::wait_for_pause();
    if (is_response && window) gui::set_modal(window->window, true);
    if (window && !std::exchange(windows_of(session)->was_in_front, true))
        SetForegroundWindow(window->window);
    if (window) windows::show(*window);
    if (!window) return;
    window->as_window->opened = true;
    if (window->as_window->kind == window_kind::child) windows::restore_focus(*window);
    if (window) pages::begin(*window);
    if (!is_response || !window) return;
    const engine::waiting_script waits(session);
    windows::run_messages(session, window->window);
}

}  // namespace

// There are two window classes, since other programs find windows by these names.
const char16_t* windows::class_of_window(window_type type) {
    static const bool are_known = [] {
        for (const char16_t* name : {u"FNWND3190", u"FNWNS3190"}) {
            constexpr std::uint32_t double_clicks = 0x0008;
            WNDCLASSEXW described{};
            described.cbSize = sizeof described;
            described.style = CS_GLOBALCLASS | double_clicks;
            described.lpfnWndProc = FN_WindowWnd;
            described.cbWndExtra = 2 * sizeof(std::intptr_t);
            described.lpszClassName = name;
            if (!RegisterClassExW(&described)) return false;
        }
        return true;
    }();
    const bool pops_up = type == window_type::popup || type == window_type::response;
    return are_known && pops_up ? u"FNWNS3190" : u"FNWND3190";
}

void windows::center(HWND window) {
    const draw::size own = gui::area_of(window).area();
    RECT around{0, 0, GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN)};
    if (GetWindowLongPtrW(window, GWL_STYLE) & WS_CHILD) GetClientRect(GetParent(window), &around);
    SetWindowPos(window, nullptr, std::max(0, (around.right - own.width) / 2),
                 std::max(0, (around.bottom - own.height) / 2), 0, 0,
                 SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

// Tells the user once why no window opens.
bool windows::has_screen() {
    if (gui::has_screen()) return true;
    static std::once_flag told;
    std::call_once(told, [] {
        std::fprintf(stderr, "The window can't open. %s\n", win::to_utf8(gui::why_no_screen()).c_str());
    });
    return false;
}

std::int32_t windows::open(COB_THIS* session, OB_OBJECT* object, HWND opener) {
    if (!windows_of(session)) return not_opened;
    if (!windows::has_screen()) {
        if (session->rtdata->has_shown_error) *session->rtdata->has_shown_error = true;
        return not_opened;
    }
    const objmgr::object_in_use held(session, object);
    const kept_control window(app::make_record(session, object));
    if (!window) return not_opened;
    const auto type = static_cast<window_type>(visible_fields(*window).number(attribute::windowtype));
    window->as_window->type = type;
    window->as_window->kind = kind_of(type);
    if (type == window_type::response && engine::is_in_formula(session, u"Open")) {
        windows_of(session)->controls.end(window.get());
        return not_opened;
    }
    if (!opener) opener = choose_opener(*windows_of(session), type);
    const response_scope response(*windows_of(session), type == window_type::response);
    const bool is_allowed = (type != window_type::child || opener) &&
                            (!session->rtdata->plug_in || type == window_type::child ||
                             type == window_type::popup || type == window_type::response);
    window->opener = opener;
    const HWND made = is_allowed ? make_window(window, opener) : nullptr;
    if (!made) {
        windows_of(session)->controls.end(window.get());
        return not_opened;
    }
    show_opened(window);
    windows::give_answer(window);
    return opened;
}

LRESULT windows::create_contents(HWND window, LPARAM creation) {
    constexpr LRESULT refused = -1;
    auto& request = request_in(*reinterpret_cast<const CREATESTRUCTW*>(creation));
    const kept_control record(request.record);
    COB_THIS* session = record->session;
    record->window = window;
    app::list_record(record.get());
    windows_of(session)->had_windows = windows_of(session)->was_seen = true;
    if (record->as_window->kind != window_kind::child && !record->as_window->is_sheet())
        windows_of(session)->active = window;
    controls::set_look(*record);
    const visible_fields fields(*record);
    windows::set_icon(session, window, fields.text(attribute::icon));
    windows::set_pointer(session, window, fields.text(attribute::pointer));
    if (!controls::create_all(*record) || !menus::create_bar(*record) ||
        (record->as_window->is_frame() && !windows::make_frame_parts(*record))) {
        request.failed = true;
        return refused;
    }
    controls::number_radio_buttons(*record);
    const std::vector<HWND>& order = controls::tab_order_of(*record);
    record->as_window->last_focus = order.empty() ? window : order.front();
    record->as_window->constructed = true;
    app::fire_in_all(window, ovm_constructor);
    if (!record) return 0;
    std::optional<engine::event_nesting> nesting;
    if (record->as_window->kind == window_kind::response) nesting.emplace(session);
    record->as_window->runs_open = true;
    app::fire(window, 0, 0, ovm_open);
    if (record) record->as_window->runs_open = false;
    return 0;
}
