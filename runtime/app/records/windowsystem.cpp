// Functions on all windows of a session, for the rest of the runtime and for hosts.
#include "app/records/controldata.h"
#include "app/records/families.h"
#include "engine/engine.h"
#include "gui/window.h"
#include "objmgr/rtdata.h"
#include "objmgr/sessionwindows.h"

std::uint32_t FN_RtActive(COB_THIS* session) {
    return windows_of(session) && windows_of(session)->application_is_active;
}
HWND FN_RtActiveWnd(COB_THIS* session) {
    return windows_of(session) && windows_of(session)->controls.seen() ? windows_of(session)->active
                                                                       : nullptr;
}

// Asks all windows to close, the last one first, since an earlier one may have opened it. With a `state`
// other than 0 the session is suspended, and no script runs.
void FN_RtTerminate(COB_THIS* session, std::uint32_t state) {
    if (!windows_of(session) || !windows_of(session)->controls.seen()) return;
    session->stop_requested = 1;
    windows_of(session)->suspended = state;
    windows_of(session)->all_close = true;
    const std::vector<HWND> windows = app::list_windows(session);
    for (auto each = windows.rbegin(); each != windows.rend(); ++each) PostMessageW(*each, WM_CLOSE, 0, 0);
}

void app::close_windows(COB_THIS* session) {
    if (!windows_of(session)) return;
    const std::uint32_t suspended = std::exchange(windows_of(session)->suspended, 1);
    const std::vector<HWND> windows = app::list_windows(session);
    for (auto each = windows.rbegin(); each != windows.rend(); ++each)
        if (app::record_of(*each)) DestroyWindow(*each);
    windows_of(session)->suspended = suspended;
    windows_of(session)->had_windows = windows_of(session)->all_close = false;
}

void FN_RtBroadcast(COB_THIS* session, std::uint16_t class_id, std::uint32_t message, std::uintptr_t first,
                    std::intptr_t second) {
    if (!windows_of(session)) return;
    windows_of(session)->controls.for_each([&](const FN_CTLDATA& each) {
        if (each.class_id() == class_id && each.window) SendMessageW(each.window, message, first, second);
    });
}
