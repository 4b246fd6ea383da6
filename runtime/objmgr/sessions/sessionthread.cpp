// Threads for sessions that are not served by the thread that made them.
#include "app/app.h"
#include "com/calls.h"
#include "engine/engine.h"
#include "engine/runstate.h"
#include "objmgr/requestqueue.h"
#include "objmgr/tracecategories.h"
#include "sessionobject.h"
#include "win/guard.h"
#include "windows/messageloop.h"

namespace {

struct thread_start {
    COB_THIS* session;
    HANDLE ready;
};

void serve(COB_THIS* session) {
    trace_line(session, trace::dispatch, "Activating Session: obthis(%08X)\n", trace_address(session));
    {
        objmgr::session_lock lock(session);
        session->thread->is_active = 1;
    }
    rt_move_thread(session);
    while (!session->request_queue->isExitingOrShutDown()) FN_RunMessageLoop(session);
    trace_line(session, trace::dispatch, "Dectivating Session: obthis(%08X)\n", trace_address(session));
}

// Resets the state of the loops that a crash has cut off.
void forget_loops(COB_THIS* session) {
    session->dispatch_handler = nullptr;
    session->nesting_depth = 0;
    session->run->is_given_up = true;
    if (session->rtdata) session->rtdata->loop_depth = 0;
    session->request_queue->setDispatchState(0);
}

// Makes the thread leave the session, also after a crash, so that a caller that waits in shutdown goes on.
// From then on the session belongs to that caller, unless this thread was told to destroy it.
void leave(COB_THIS* session) {
    if (!session->request_queue->release_owner()) return;
    trace_line(session, trace::dispatch, "Deferred Delete of session: obthis(%08X)\n",
               trace_address(session));
    FN_RuntimeDestroy(session);
}

std::uint32_t ob_session_thread_main(void* argument) {
    auto* start = static_cast<thread_start*>(argument);
    COB_THIS* session = start->session;
    // The thread that has started this one still waits, so it doesn't use the heap.
    shr_heap_adopt(session->heap);
    SetEvent(start->ready);
    OleInitialize(nullptr);
    if (auto failure = win::guard([session] { serve(session); })) {
        shr_log_exception(&*failure, "ob_start_of_seperate_thread");
        forget_loops(session);
        objmgr::end_own_runtime(session);
    }
    if (auto failure = win::guard([session] { leave(session); }))
        shr_log_exception(&*failure, "ob_start_of_seperate_thread");
    rt_clear_thread();
    OleUninitialize();
    return 0;
}

}  // namespace

ob_status ob_activate_session(COB_THIS* session) {
    objmgr::session_lock lock(session);
    if (session->thread->owner != no_thread) return status::fail;
    thread_start start{session, CreateEventW(false, false)};
    if (!start.ready) return status::fail;
    std::uint32_t thread_id;
    HANDLE thread = CreateThread(0, ob_session_thread_main, &start, &thread_id);
    if (thread) {
        session->thread->owner = thread_id;
        WaitForSingleObject(start.ready, INFINITE);
        CloseHandle(thread);
    }
    CloseHandle(start.ready);
    return thread ? status::ok : status::fail;
}

ob_status ob_deactivate_session(COB_THIS* session, std::uint32_t delete_runtime) {
    {
        objmgr::session_lock lock(session);
        session->thread->deletes_session = delete_runtime;
    }
    bool unowned = false;
    ob_status result = session->request_queue->stop(&unowned);
    if (result < 0) return result;
    if (delete_runtime) {
        // The session's thread has ended already, and can't destroy the runtime any more.
        if (unowned) FN_RuntimeDestroy(session);
    } else if (ob_is_owner_thread(session)) {
        shr_heap_adopt(session->heap);
    }
    return result;
}
