#include "objmgr/requestqueue.h"

#include "engine/waitingscript.h"
#include "notifywindow.h"
#include "objmgr/dispatch.h"
#include "objmgr/session.h"
#include "objmgr/tracecategories.h"
#include "win/error.h"
#include "win/message.h"
#include "win/wakeups.h"

namespace {

void trace_failed_wait(COB_THIS* session, const char* format) {
    if (!trace_active(session)) return;
    std::uint32_t error = GetLastError();
    std::u16string text = win::error_text(error);
    trace_line(session, trace::dispatch, format, error, text.c_str());
}

}  // namespace

// Shared by the thread that waits in shutdown and the one that ends the wait, since the queue may go as soon
// as the signal is given.
struct OB_REQUEST_QUEUE::done_event {
    HANDLE handle = CreateEventW(false, false);
    done_event() = default;
    ~done_event() { CloseHandle(handle); }
    done_event(const done_event&) = delete;
    done_event& operator=(const done_event&) = delete;
};

OB_REQUEST_QUEUE::OB_REQUEST_QUEUE(COB_THIS* session)
    : session_(session), request_event_(CreateEventW(false, false)) {
    InitializeCriticalSection(&section_);
    (void)OVUtil_NewOVIID(&queue_id_);  // the system never runs out of random numbers
    current_call_id_ = queue_id_;
}

void OB_REQUEST_QUEUE::close() {
    {
        win::section_lock lock(section_);
        shut_down_ = true;
    }
    cancelAllRequests();
}

OB_REQUEST_QUEUE::~OB_REQUEST_QUEUE() {
    close();
    if (notify_window_) objmgr::destroy_notify_window(notify_window_);
    CloseHandle(request_event_);
    DeleteCriticalSection(&section_);
}

void OB_REQUEST_QUEUE::trace(const char* format, const OB_REQUEST* request) const {
    trace_line(session_, trace::dispatch, format, trace_address(this), trace_address(request));
}

void OB_REQUEST_QUEUE::setCurrentCallId(const OVIID* id) {
    win::section_lock lock(section_);
    current_call_id_ = *id;
    // Sorts the requests again: a caller that has got its answer may have sent its next request before the id
    // of the served call was cleared.
    std::deque<OB_REQUEST*>&own = lists_[nested], &others = lists_[synchronous];
    others.insert(others.end(), own.begin(), own.end());
    const auto first = std::stable_partition(others.begin(), others.end(),
                                             [this](OB_REQUEST* each) { return !is_nested(each); });
    own.assign(first, others.end());
    others.erase(first, others.end());
}

void OB_REQUEST_QUEUE::getCurrentCallId(OVIID* id) {
    win::section_lock lock(section_);
    *id = current_call_id_;
}

bool OB_REQUEST_QUEUE::can_keep_books() const {
    const std::deque<OB_REQUEST*>& sent = lists_[remote_async];
    return !sent.empty() && sent.front()->keepsBooks();
}

std::uint32_t OB_REQUEST_QUEUE::hasRequests(std::uint32_t mode) {
    win::section_lock lock(section_);
    if (mode > queue_nested) return false;
    if (!lists_[nested].empty()) return true;
    if (mode == queue_nested) return can_keep_books();
    if (!lists_[local_async].empty()) return true;
    return mode == queue_all && !(lists_[synchronous].empty() && lists_[remote_async].empty());
}

std::size_t OB_REQUEST_QUEUE::waiting() {
    win::section_lock lock(section_);
    std::size_t count = 0;
    for (const auto& list : lists_) count += list.size();
    return count;
}

std::uint32_t OB_REQUEST_QUEUE::isBusy() {
    if (hasRequests(queue_all)) return true;
    objmgr::session_lock lock(session_);
    return session_->nesting_depth != 0;
}

std::uint32_t OB_REQUEST_QUEUE::isExitingOrShutDown() {
    win::section_lock lock(section_);
    return exit_requested_ || shut_down_;
}

std::uint32_t OB_REQUEST_QUEUE::waitForRequest(std::uint32_t mode) {
    if (hasRequests(mode)) return 1;
    {
        win::section_lock lock(section_);
        if (exit_requested_) return 0;
    }
    const std::shared_ptr<win::waiting_reader> reader = reader_.lock();
    const win::reading_scope reading(reader.get());
    if (mode == queue_nested) {
        constexpr std::uint32_t pause = 200;
        const std::uint32_t waited = WaitForSingleObject(request_event_, pause);
        if (waited == WAIT_TIMEOUT) engine::paint_while_waiting(session_);
        if (waited != WAIT_FAILED) return 1;
        trace_failed_wait(session_, "WaitForSingleObject WAIT_FAILED - GetLastError() returned: %d, %s");
        return 0;
    }
    // Without a handler, messages that are there already are not taken: only a new one counts.
    MSG message;
    if (PeekMessageW(&message, nullptr, 0, 0, PM_NOREMOVE) && session_->dispatch_handler) return 1;
    constexpr std::uint32_t any_input = 0x5FF;
    if (MsgWaitForMultipleObjects(1, &request_event_, false, INFINITE, any_input) != WAIT_FAILED) return 1;
    trace_failed_wait(session_, "MsgWaitForMultipleObjects WAIT_FAILED - GetLastError() returned: %d, %s");
    return 0;
}

void OB_REQUEST_QUEUE::append(list_kind list, OB_REQUEST* request) {
    lists_[list].push_back(request);
    request->AddRef();
}

bool OB_REQUEST_QUEUE::is_nested(OB_REQUEST* synchronous) const {
    OVIID call_id;
    synchronous->getCallId(&call_id);
    return call_id == current_call_id_;
}

bool OB_REQUEST_QUEUE::file(OB_REQUEST* request) {
    if (request->isSynchronous()) {
        if (is_nested(request)) {
            append(nested, request);
            trace("Queue(%08X) Add NESTED Request: (%08X)\n", request);
            return true;
        }
        trace("Queue(%08X) Add SYNC Request: (%08X)\n", request);
        // Requests that this thread reads from connections while it waits come from other programs.
        if (!win::is_reading_in_wait() && ob_is_owner_thread(session_)) return false;
        append(synchronous, request);
    } else if (request->isLocalAsync()) {
        append(local_async, request);
        trace("Queue(%08X) Add Local ASYNC Request: (%08X)\n", request);
    } else {
        append(remote_async, request);
        trace("Queue(%08X) Add Remote ASYNC Request: (%08X)\n", request);
    }
    return true;
}

ob_status OB_REQUEST_QUEUE::deliver_reply(OB_REQUEST* reply) {
    std::uint32_t sequence = reply->getSequenceNo();
    trace_line(session_, trace::dispatch, "Queue(%08X) Got Reply: (%08X) sequenceNo(%ld)\n",
               trace_address(this), trace_address(reply), sequence);
    auto frame = std::find_if(frames_.rbegin(), frames_.rend(), [sequence](const reply_frame& waiting) {
        return waiting.sequence == sequence;
    });
    if (frame == frames_.rend()) return status::unexpected_reply;
    frame->reply = slots::counted<OB_REQUEST>(reply);
    frame->aborted = false;
    return status::ok;
}

ob_status OB_REQUEST_QUEUE::addRequest(OB_REQUEST* request) {
    {
        win::late_wake_up wake_up;
        win::section_lock lock(section_);
        if (shut_down_) {
            trace("Queue(%08X) Ignoring Request: (%08X)\n", request);
            return status::fail;
        }
        ob_status result = status::ok;
        bool filed = true;
        if (request->isReply())
            result = deliver_reply(request);
        else
            filed = file(request);
        wake_owner();
        if (filed) return result;
    }
    return request->execute(session_);
}

void OB_REQUEST_QUEUE::wake_owner() {
    SetEvent(request_event_);
    if (dispatch_state_ == 0 && !notify_posted_ && notify_window_)
        notify_posted_ = objmgr::post_notify_message(notify_window_);
}

void OB_REQUEST_QUEUE::markQueuedObjects() {
    win::section_lock lock(section_);
    for (OB_REQUEST* request : lists_[local_async]) request->markObjects(session_);
}

ob_status OB_REQUEST_QUEUE::nextRequest(std::uint32_t mode, OB_REQUEST** request) {
    static constexpr const char* lines[list_count] = {"Queue(%08X) Returning NESTED request: (%08X)\n",
                                                      "Queue(%08X) Returning SYNC request: (%08X)\n",
                                                      "Queue(%08X) Returning Local ASYNC request: (%08X)\n",
                                                      "Queue(%08X) Returning Remote ASYNC request: (%08X)\n"};
    win::section_lock lock(section_);
    *request = nullptr;
    for (int list = nested; list < list_count; ++list) {
        if (mode == queue_nested && list != nested && !(list == remote_async && can_keep_books())) continue;
        if (mode == queue_nested_and_local && (list == synchronous || list == remote_async)) continue;
        if (lists_[list].empty()) continue;
        *request = lists_[list].front();
        lists_[list].pop_front();
        trace(lines[list], *request);
        break;
    }
    return status::ok;
}

void OB_REQUEST_QUEUE::pushReplyFrame(std::uint32_t sequence) {
    win::section_lock lock(section_);
    frames_.push_back({sequence, {}, false});
}

bool OB_REQUEST_QUEUE::awaits(std::uint32_t sequence) {
    win::section_lock lock(section_);
    return std::ranges::any_of(frames_, [sequence](const reply_frame& frame) {
        return frame.sequence == sequence && !frame.reply && !frame.aborted;
    });
}

std::uint32_t OB_REQUEST_QUEUE::isReplyReady() {
    win::section_lock lock(section_);
    return !frames_.empty() && (frames_.back().reply || frames_.back().aborted);
}

ob_status OB_REQUEST_QUEUE::popReply(OB_REQUEST** reply) {
    *reply = nullptr;
    reply_frame frame{};
    win::section_lock lock(section_);
    if (!isReplyReady()) return status::fail;
    frame = std::move(frames_.back());
    frames_.pop_back();
    if (frame.aborted) return status::no_reply;
    *reply = frame.reply.release();
    return status::ok;
}

void OB_REQUEST_QUEUE::dropReplyFrame() {
    reply_frame dropped{};
    win::section_lock lock(section_);
    if (frames_.empty()) return;
    dropped = std::move(frames_.back());
    frames_.pop_back();
}

void OB_REQUEST_QUEUE::abortReplyWaits() {
    win::section_lock lock(section_);
    for (reply_frame& frame : frames_) frame.aborted = true;
    wake_owner();
}

ob_status OB_REQUEST_QUEUE::shutdown() {
    bool unowned;
    return stop(&unowned);
}

ob_status OB_REQUEST_QUEUE::stop(bool* unowned) {
    std::shared_ptr<done_event> done;
    {
        win::section_lock lock(section_);
        trace_line(session_, trace::dispatch, "Queue(%08X) Shutting Down...\n", trace_address(this));
        shut_down_ = true;
        if (exit_requested_) return status::fail;
        exit_requested_ = true;
        objmgr::session_lock session(session_);
        *unowned = session_->thread->owner == no_thread;
        if (!ob_is_owner_thread(session_)) done = shutdown_done_ = std::make_shared<done_event>();
        wake_owner();
    }
    // The session's thread may destroy the queue from here on.
    if (done) WaitForSingleObject(done->handle, INFINITE);
    return status::ok;
}

void OB_REQUEST_QUEUE::signal() {
    std::shared_ptr<done_event> done;
    {
        win::section_lock lock(section_);
        done = shutdown_done_;
    }
    if (done) SetEvent(done->handle);
}

bool OB_REQUEST_QUEUE::release_owner() {
    std::shared_ptr<done_event> done;
    bool destroy_runtime;
    {
        // The owner leaves and the event is taken under one lock, or shutdown could find an owner that never
        // signals.
        win::section_lock lock(section_);
        objmgr::session_lock session(session_);
        session_->thread->owner = no_thread;
        session_->thread->is_active = 0;
        // A thread that stops the session after this finds it without an owner, and destroys the runtime
        // itself.
        destroy_runtime = exit_requested_ && session_->thread->deletes_session;
        done = shutdown_done_;
    }
    if (done) SetEvent(done->handle);
    return destroy_runtime;
}

void OB_REQUEST_QUEUE::cancelAllRequests() {
    for (;;) {
        OB_REQUEST* request;
        if (nextRequest(queue_all, &request) < 0 || !request) return;
        trace("Queue(%08X) Cancel Request: (%08X)\n", request);
        request->cancel(session_);
        request->Release();
    }
}

std::uint32_t OB_REQUEST_QUEUE::setDispatchState(std::uint32_t state) {
    win::section_lock lock(section_);
    std::uint32_t previous = std::exchange(dispatch_state_, state);
    // The host has not been told of requests that came after the loop's last look.
    if (state == 0 && hasRequests(queue_all)) wake_owner();
    return previous;
}

void OB_REQUEST_QUEUE::drainOnOwnerThread() {
    if (!ob_is_owner_thread(session_)) return;
    {
        // Cleared first, or a request that comes at the end of the loop would wake no thread.
        win::section_lock lock(section_);
        notify_posted_ = false;
    }
    ob_run_dispatch_loop(session_, 0, 1);
}

void OB_REQUEST_QUEUE::setExternalMessageLoop(std::uint32_t flag) {
    if (!flag || !ob_is_owner_thread(session_)) return;
    win::section_lock lock(section_);
    if (!notify_window_) notify_window_ = objmgr::create_notify_window(this);
}

ob_status ob_add_request(COB_THIS* session, OB_REQUEST* request) {
    return session->request_queue->addRequest(request);
}

void ob_push_reply_frame(COB_THIS* session, std::uint32_t sequence) {
    session->request_queue->pushReplyFrame(sequence);
}

std::uint32_t ob_get_current_call_id(COB_THIS* session, OVIID* id) {
    session->request_queue->getCurrentCallId(id);
    return 0;
}

void ob_set_external_message_loop(COB_THIS* session, std::uint32_t flag) {
    session->request_queue->setExternalMessageLoop(flag);
}

std::uint32_t ob_abort_reply_waits(COB_THIS* session) {
    session->request_queue->abortReplyWaits();
    return 0;
}

std::uint32_t ob_is_owner_thread(COB_THIS* session) {
    objmgr::session_lock lock(session);
    return session->thread->owner == no_thread || session->thread->owner == GetCurrentThreadId();
}
