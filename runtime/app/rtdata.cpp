#include "app/rtdata.h"

#include "app/app.h"
#include "app/sessionwindows.h"
#include "engine/engine.h"
#include "win/sync.h"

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
    return data;
}

void FN_Uninit(COB_THIS* session) {
    FN_RtCloseWindows(session);
    FN_AppReleaseResources(session);  // the last objects may have taken some as they ended
    FN_RTDATA* data = std::exchange(session->rtdata, nullptr);
    if (!data) return;
    shr_heap_free(data->heap, data->command_line);
    delete data->windows;
    shr_heap_free(data->heap, data);
}

HMODULE FN_GetExeInstance(COB_THIS* session) {
    return session->rtdata ? session->rtdata->host_module : nullptr;
}
