#include "objmgr/dispatch.h"

#include "engine/runstate.h"
#include "objmgr/objects.h"
#include "objmgr/session.h"
#include "objmgr/tracecategories.h"
#include "objmgr/waitingwork.h"
#include "sql/transactions.h"
#include "win/guard.h"

namespace {

void trace_request(COB_THIS* session, const char* format, const OB_REQUEST_QUEUE* queue,
                   const void* request) {
    trace_line(session, trace::dispatch, format, trace_address(queue), trace_address(request));
}

// Has a request that crashed release what it holds. If it crashes in that too, it is freed at once and the
// pointer cleared.
ob_status abort_request(COB_THIS* session, OB_REQUEST_QUEUE* queue, OB_REQUEST*& request) {
    trace_request(session, "Queue(%08X) Request Aborted: (%08X)\n", queue, request);
    ob_status result = status::fail;
    auto failure = win::guard([&] { result = request->abort(session); });
    if (!failure) return result;
    shr_log_exception(&*failure, "executeOneRequest 2");
    trace_request(session, "Queue(%08X) ABORT Aborted: (%08X)\n", queue, request);
    failure = win::guard([&] { request->destroy(slots::free_memory); });
    if (failure) shr_log_exception(&*failure, "executeOneRequest 3");
    request = nullptr;
    return status::fail;
}

ob_status run_request(COB_THIS* session, OB_REQUEST_QUEUE* queue, OB_REQUEST* request) {
    // Asked now: the request may be gone afterwards.
    bool synchronous = request->isSynchronous();
    OVIID outer_call_id;
    if (synchronous) {
        queue->getCurrentCallId(&outer_call_id);
        OVIID call_id;
        request->getCallId(&call_id);
        queue->setCurrentCallId(&call_id);
    }
    std::int32_t depth = session->nesting_depth;
    ob_status result = status::fail;
    if (auto failure = win::guard([&] { result = request->execute(session); })) {
        shr_log_exception(&*failure, "executeOneRequest 1");
        // The calls that the crash cut off can't lower the depth any more.
        session->nesting_depth = depth;
        (void)win::guard([&] { sql::give_up_event(session); });  // the event has failed
        result = abort_request(session, queue, request);
    } else {
        trace_line(session, trace::dispatch, "Queue(%08X) ExecutedRequest: (%08X) result(%08X)\n",
                   trace_address(queue), trace_address(request), result);
    }
    if (request) request->Release();
    if (synchronous) queue->setCurrentCallId(&outer_call_id);
    return result;
}

// Handles one message, or makes the idle call when there is none.
ob_status pump_message(COB_THIS* session, std::uint32_t* taken, std::uint32_t* exit) {
    *taken = 0;
    OB_DISPATCH_HANDLER* handler = session->dispatch_handler;
    if (!handler) return status::nothing_done;
    ob_status result = handler->dispatchMessage(taken, exit);
    if (result >= 0 && !*exit && !*taken) handler->onIdle();
    return *taken ? result : status::nothing_done;
}

// A loop that takes requests and messages, and how far it is.
struct dispatching {
    OB_REQUEST_QUEUE* queue;
    std::uint32_t mode;
    bool takes_messages = true;
    std::uint32_t more = 1;
    std::uint32_t exit = 0;
    ob_status result = status::ok;
};

// Runs one request, or else handles one message. Returns false when the loop can't go on; a failed request
// never ends it.
bool dispatch_step(COB_THIS* session, dispatching& loop) {
    std::uint32_t worked = 0;
    bool failed = false;
    OB_REQUEST* request = nullptr;
    loop.result = loop.queue->nextRequest(loop.mode, &request);
    if (loop.result < 0) {
        loop.exit = 1;
        failed = true;
        trace_line(session, trace::dispatch, "Queue(%08X) NextRequest Failed: (%08X)\n",
                   trace_address(loop.queue), loop.result);
    } else if (request) {
        loop.result = run_request(session, loop.queue, request);
        worked = 1;
        if (session->nesting_depth == 0) ob_run_garbage_collection(session, 0);
    } else if (!loop.exit && loop.mode != queue_nested && loop.takes_messages) {
        loop.result = pump_message(session, &worked, &loop.exit);
        failed = loop.result < 0;
    }
    if (session->local_session && session->local_session->getCloseState() != session_open) loop.exit = 1;
    loop.more = loop.queue->hasRequests(loop.mode) && (loop.exit || worked);
    return !failed;
}

bool may_dispatch(COB_THIS* session) { return session->request_queue && ob_is_owner_thread(session); }

}  // namespace

bool objmgr::take_message(COB_THIS* session) {
    std::uint32_t taken, exit = 0;
    return pump_message(session, &taken, &exit) != status::nothing_done;
}

bool objmgr::is_interrupted(const COB_THIS* session) {
    return session->pending_exception || session->run->current_error || session->stop_requested;
}

bool objmgr::run_waiting_requests(COB_THIS* session, whose_requests which) {
    bool worked = false;
    std::uint32_t more;
    for (std::size_t left = session->request_queue->waiting(); left && !is_interrupted(session); --left)
        worked |= ob_execute_single_message(session, which == whose_requests::own, 0, &more) !=
                  status::nothing_done;
    return worked;
}

OB_DISPATCH_HANDLER* ob_set_windows_dispatch_handler(COB_THIS* session, OB_DISPATCH_HANDLER* handler) {
    OB_DISPATCH_HANDLER* previous = std::exchange(session->dispatch_handler, handler);
    if (previous) previous->setSession(nullptr);
    if (handler) handler->setSession(session);
    return previous;
}

ob_status ob_dispatch_next_request(COB_THIS* session, OB_REQUEST_QUEUE* queue, std::uint32_t mode,
                                   std::uint32_t pump, std::uint32_t* more, std::uint32_t* exit) {
    dispatching one{.queue = queue, .mode = mode, .takes_messages = pump != 0, .exit = *exit};
    dispatch_step(session, one);
    *more = one.more;
    *exit = one.exit;
    return one.result;
}

ob_status ob_execute_single_message(COB_THIS* session, std::uint32_t local_only, std::uint32_t pump,
                                    std::uint32_t* more) {
    std::uint32_t exit = 0;
    return ob_dispatch_next_request(session, session->request_queue,
                                    local_only ? queue_nested_and_local : queue_all, pump, more, &exit);
}

ob_minor_status ob_run_dispatch_loop(COB_THIS* session, std::uint32_t local_only,
                                     std::uint32_t exit_on_idle) {
    OB_REQUEST_QUEUE* queue = session->request_queue;
    if (!may_dispatch(session)) return status::fail;
    trace_line(session, trace::dispatch, "Queue(%08X) ob_run_dispatch_loop: \n", trace_address(queue));
    dispatching loop{queue, local_only ? queue_nested_and_local : queue_all};
    std::uint32_t outer_state = queue->setDispatchState(1);
    std::uint32_t waited = 1;
    for (;;) {
        if (!loop.more) {
            if (loop.exit || exit_on_idle) break;
            waited = queue->waitForRequest(loop.mode);
            if (!waited) break;
        }
        if (!dispatch_step(session, loop)) break;
    }
    trace_line(session, trace::dispatch,
               "Queue(%08X) exiting ob_run_dispatch_loop: bExitLoop(%d), bExitOnIdle(%d), bWaitResult(%d) "
               "result(%08X)\n",
               trace_address(queue), loop.exit, exit_on_idle, waited, loop.result);
    queue->setDispatchState(outer_state);
    return loop.result;
}

ob_status ob_wait_for_reply(COB_THIS* session, OB_REQUEST** reply) {
    *reply = nullptr;
    OB_REQUEST_QUEUE* queue = session->request_queue;
    if (!may_dispatch(session)) return status::fail;
    trace_line(session, trace::dispatch, "Queue(%08X) ob_wait_for_reply: \n", trace_address(queue));
    dispatching loop{queue, queue_nested};
    std::uint32_t waited = 1;
    // The reply is looked for before each wait: a request that ran meanwhile may have used up the wake-up.
    while (!queue->isReplyReady()) {
        if (!loop.more) {
            if (!loop.exit) waited = queue->waitForRequest(queue_nested);
            if (loop.exit || !waited || queue->isReplyReady()) break;
        }
        if (!dispatch_step(session, loop)) break;
    }
    ob_status result = status::no_reply;
    if (queue->isReplyReady()) {
        result = queue->popReply(reply);
    } else {
        queue->dropReplyFrame();
    }
    trace_line(
        session, trace::dispatch,
        "Queue(%08X) exiting ob_wait_for_reply: reply(%08X) bExitLoop(%d), bWaitResult(%d) result(%08X)\n",
        trace_address(queue), trace_address(*reply), loop.exit, waited, result);
    return result;
}
