#include "app.h"
#include "ole.h"
#include "win/sync.h"

namespace {

// A posted call to a window. Without a window it only wakes the loop.
constexpr std::uint32_t posted_call_message = 0x808;

void note_activity(FN_RTDATA* data, const MSG& message) {
    constexpr std::uint32_t first_key = 0x100, last_key = 0x109, mouse_move = 0x200, last_mouse = 0x20E;
    bool key = message.message >= first_key && message.message <= last_key;
    bool mouse = message.message >= mouse_move && message.message <= last_mouse;
    if (!message.hwnd || !(key || mouse)) return;
    if (message.message == mouse_move && !FN_MouseMoveChanged(&message)) return;
    if (data && data->idle_armed) data->last_activity = GetTickCount();
}

void handle_message(COB_THIS* session, const MSG& message) {
    FN_RTDATA* data = session->rtdata;
    if (shr_pretranslate_message(&message) || FN_OlePreTranslateMessage(session, &message) ||
        (data && (FN_TranslateAccelerators(data, &message) || FN_TranslateExtraAccelerators(data, &message) ||
                  FN_TranslateSheetAccelerators(data, &message))))
        return;
    TranslateMessage(&message);
    DispatchMessageW(&message);
}

// Whether an exit is due; it is used up.
bool take_loop_exit(FN_RTDATA* data) {
    if (!data) return false;
    if (data->loop_exit_count > 0) {
        --data->loop_exit_count;
        return true;
    }
    return std::exchange(data->loop_exit_flag, 0) != 0;
}

}  // namespace

ob_status RT_StandardDispatchHandler::dispatchMessage(std::uint32_t* message_taken, std::uint32_t* exit) {
    // Handling the message may end the session's use of this handler.
    COB_THIS* session = session_;
    *exit = 0;
    MSG message;
    *message_taken = PeekMessageW(&message, nullptr, 0, 0, PM_REMOVE);
    if (*message_taken) {
        note_activity(session->rtdata, message);
        bool to_thread = !message.hwnd;
        if (message.message == WM_QUIT || (ends_on_user_message_ && to_thread && message.message == WM_USER))
            *exit = 1;
        else if (!(to_thread && message.message == posted_call_message))
            handle_message(session, message);
    }
    if (take_loop_exit(session->rtdata)) *exit = 1;
    return status::ok;
}

std::uint32_t FN_MessageLoop(COB_THIS* session) {
    FN_RTDATA* data = session->rtdata;
    std::int32_t outer_exits = 0;
    if (data) {
        outer_exits = std::exchange(data->loop_exit_count, 0);
        data->loop_exit_flag = 0;
        ++data->loop_depth;
    }
    RT_StandardDispatchHandler handler(false);
    OB_DISPATCH_HANDLER* previous = ob_set_windows_dispatch_handler(session, &handler);
    ob_run_dispatch_loop(session, 0, 0);
    ob_set_windows_dispatch_handler(session, previous);
    if (data) {
        --data->loop_depth;
        data->loop_exit_count += outer_exits;
    }
    return 0;
}

std::uint16_t FN_RunMessageLoop(COB_THIS* session) {
    return static_cast<std::uint16_t>(FN_MessageLoop(session));
}
