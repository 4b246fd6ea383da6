// The record of a session's window system, and what running scripts ask of it.
#include "objmgr/rtdata.h"

#include <mutex>

#include "engine/engine.h"
#include "objmgr/sessionwindows.h"
#include "win/sync.h"

namespace {

// Sessions that have a window system, in the whole process.
struct {
    std::mutex lock;
    std::size_t count = 0;
} window_systems;

}  // namespace

FN_RTDATA* FN_Init(COB_THIS* session, shr_heap* heap, HMODULE host, std::uint32_t minimal) {
    void* block = shr_heap_alloc(heap, sizeof(FN_RTDATA), 0);
    if (!block) return nullptr;
    auto* data = new (block) FN_RTDATA();
    data->show_command = -1;
    data->minimal = minimal;
    data->start_tick = GetTickCount();
    data->heap = heap;
    data->runtime_module = vmGetInstance();
    data->host_module = host;
    session->rtdata = data;
    data->windows = new session_windows;
    const std::lock_guard guard(window_systems.lock);
    ++window_systems.count;
    return data;
}

bool objmgr::leave_window_systems(void (*as_last)()) {
    const std::lock_guard guard(window_systems.lock);
    if (--window_systems.count) return false;
    as_last();
    return true;
}

HMODULE FN_GetExeInstance(COB_THIS* session) {
    return session->rtdata ? session->rtdata->host_module : nullptr;
}

std::uint32_t FN_RtSuspended(COB_THIS* session) {
    return windows_of(session) ? windows_of(session)->suspended : 0;
}
void FN_RtSuspend(COB_THIS* session, std::uint32_t flag) {
    if (windows_of(session)) windows_of(session)->suspended = flag;
}
std::uint32_t FN_RtRespCnt(COB_THIS* session) {
    return windows_of(session) ? windows_of(session)->response_windows : 0;
}
