#include "windows/messageloop.h"
#include "controls/controls.h"
#include "gui/control.h"
#include "gui/controls/dropped.h"
#include "gui/controls/writtentext.h"
#include "gui/docking.h"
#include "gui/keys.h"
#include "gui/loops.h"
#include "objmgr/rtdata.h"
#include "objmgr/sessionwindows.h"
#include "win/cause.h"
#include "win/sync.h"
#include "windows/frames.h"
#include "windows/shortcuts.h"
#include "windows/windows.h"
#include "windows/work.h"

namespace {

void note_activity(COB_THIS* session, const MSG& message) {
    constexpr std::uint32_t first_key = 0x100, last_key = 0x109, mouse_move = 0x200, last_mouse = 0x20E;
    bool key = message.message >= first_key && message.message <= last_key;
    bool mouse = message.message >= mouse_move && message.message <= last_mouse;
    if (!message.hwnd || !(key || mouse)) return;
    if (message.message == mouse_move && !windows::pointer_has_moved(session, &message)) return;
    if (FN_RTDATA* data = session->rtdata; data && data->idle_armed) data->last_activity = GetTickCount();
}

bool ask_for_shortcut(FN_CTLDATA& shown, const MSG& message) {
    const kept_control kept(&shown);
    if (shown.family.takes_shortcut(shown, message) || !kept) return true;
    const std::vector<kept_control> parts(shown.parts.begin(), shown.parts.end());
    return std::ranges::any_of(
        parts, [&](const kept_control& each) { return each && ask_for_shortcut(*each, message); });
}

// Whether the message is a key that moves between sheets, which is then handled.
bool steers_sheets(const MSG& message) {
    if (message.message != WM_KEYDOWN && message.message != WM_SYSKEYDOWN) return false;
    const HWND top = gui::docking::frame_around(message.hwnd);
    const FN_CTLDATA* const frame = app::record_of(top);
    return frame && frame->as_window && frame->as_window->is_frame() &&
           TranslateMDISysAccel(windows::sheet_area_of(top), &message);
}

// Whether Escape cancels a drag. An open list also captures the pointer, but closes by itself.
bool ends_drag(const MSG& message) {
    if (message.message != WM_KEYDOWN || message.wParam != VK_ESCAPE) return false;
    const HWND holder = GetCapture();
    if (!holder || gui::control_of<gui::dropped_window>(holder)) return false;
    SendMessageW(holder, WM_CANCELMODE, 0, 0);
    return true;
}

void handle_message(const MSG& message) {
    const win::brought_about scope(win::cause_of(message));
    if (app::take_shortcut(message) || steers_sheets(message)) return;
    TranslateMessage(&message);
    DispatchMessageW(&message);
}

const bool is_known = (gui::handle_message = handle_message) != nullptr;

}  // namespace

// The shortcuts of a frame also work in its sheets.
bool app::take_shortcut(const MSG& message) {
    if (message.message != WM_KEYDOWN && message.message != WM_SYSKEYDOWN) return false;
    if (ends_drag(message) || windows::take_work_key(message)) return true;
    // Keys that write in a web page or an embedded document are no shortcuts. For the controls of
    // platform/gui, gui::shortcut_of() checks that later.
    const FN_CTLDATA* const field = gui::is_for_writing(message) ? app::record_of(message.hwnd) : nullptr;
    if (field && !gui::control_of(message.hwnd) && field->family.takes_text(*field)) return false;
    const HWND frame = gui::docking::frame_around(message.hwnd);
    HWND within = message.hwnd;
    while (within && within != frame) {
        FN_CTLDATA* const around = app::record_of(within);
        if (around && around->as_window && ask_for_shortcut(*around, message)) return true;
        within = GetParent(within);
    }
    FN_CTLDATA* const outermost = app::record_of(frame);
    return outermost && ask_for_shortcut(*outermost, message);
}

ob_status RT_StandardDispatchHandler::dispatchMessage(std::uint32_t* message_taken, std::uint32_t* exit) {
    COB_THIS* session = session_;
    *exit = 0;
    MSG message;
    *message_taken = PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE);
    if (*message_taken) {
        note_activity(session, message);
        bool to_thread = !message.hwnd;
        if (message.message == WM_QUIT || (ends_on_user_message_ && to_thread && message.message == WM_USER))
            *exit = 1;
        else if (!(to_thread && message.message == posted_call_message))
            handle_message(message);
    }
    if (window_ && (session->stop_requested || !IsWindow(window_))) *exit = 1;
    return status::ok;
}

void windows::run_messages(COB_THIS* session, HWND window) {
    FN_RTDATA* data = session->rtdata;
    if (data) ++data->loop_depth;
    const win::waiting_for_user waits;
    RT_StandardDispatchHandler handler(false, window);
    OB_DISPATCH_HANDLER* previous = ob_set_windows_dispatch_handler(session, &handler);
    ob_run_dispatch_loop(session, 0, 0);
    ob_set_windows_dispatch_handler(session, previous);
    // The outer loop checks its window only after a message, and this loop may have taken the last one.
    if (data && --data->loop_depth) PostThreadMessageW(GetCurrentThreadId(), posted_call_message, 0, 0);
}

std::uint16_t FN_RunMessageLoop(COB_THIS* session) {
    windows::run_messages(session, nullptr);
    return 0;
}

bool windows::pointer_has_moved(COB_THIS* session, const MSG* message) {
    session_windows* windows = windows_of(session);
    if (!windows || message->wParam) return true;
    const POINT before = std::exchange(windows->last_move, message->pt);
    return before.x != message->pt.x || before.y != message->pt.y;
}
