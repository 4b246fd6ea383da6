// How the object of a session is made, takes requests and ends.
#include "sessionobject.h"

#include "app/app.h"
#include "objmgr/currentsession.h"
#include "objmgr/dispatch.h"
#include "objmgr/librarylist.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/objects.h"
#include "objmgr/processmanager.h"
#include "objmgr/prototypes.h"
#include "objmgr/requestqueue.h"
#include "sessionwaits.h"
#include "sql/transactions.h"

using namespace objmgr;

namespace {

// Calls a member of the session's object, which lasts as long as the queue. No caller waits for it: it is
// synchronous only to overtake others.
class task_request : public OB_LOCAL_REQUEST {
  public:
    task_request(OB_LOCAL_SESSION* session, void (OB_LOCAL_SESSION::*task)(), bool overtakes)
        : session_(session), task_(task), overtakes_(overtakes) {}

    ob_status execute(COB_THIS*) override {
        (session_->*task_)();
        return status::ok;
    }
    std::uint32_t isSynchronous() override { return overtakes_; }

  private:
    OB_LOCAL_SESSION* session_;
    void (OB_LOCAL_SESSION::*task_)();
    bool overtakes_;
};

// Gives a new runtime, with its heap, to the object of its session.
ob_status hand_over(COB_THIS* context, OB_ILOCAL_SESSION** made) {
    OB_LOCAL_SESSION* session = local_session_of(context);
    *made = session;
    if (session) {
        session->own_runtime();
        return status::ok;
    }
    shr_heap* heap = context->heap;
    FN_RuntimeDestroy(context);
    shr_heap_destroy(heap);
    return status::out_of_memory;
}

}  // namespace

OVRESULT OB_LOCAL_SESSION::QueryInterface(const OVIID& id, void** object) {
    *object = id == IID_OB_ILOCAL_SESSION        ? static_cast<void*>(this)
              : id == IID_OB_IMARSHALING_FACTORY ? &factory_
                                                 : nullptr;
    if (!*object) return status::no_interface;
    AddRef();
    return status::ok;
}

std::uint32_t OB_LOCAL_SESSION::AddRef() {
    ++holds_;
    return ++count_;
}

std::uint32_t OB_LOCAL_SESSION::Release() {
    if (--count_ == 0 && owns_runtime_) close();
    drop_hold();
    return 0;
}

void OB_LOCAL_SESSION::drop_hold() {
    if (--holds_ == 0) destroy(slots::free_memory);
}

std::uint32_t OB_LOCAL_SESSION::getSessionId() { return trace_address(this); }

std::uint32_t OB_LOCAL_SESSION::isBusy() {
    std::shared_lock lock(context_lock_);
    return context_ && getObThis()->request_queue->isBusy();
}

bool OB_LOCAL_SESSION::is_own_thread() {
    std::shared_lock lock(context_lock_);
    if (!context_) return false;
    session_lock owner(context_);
    // A thread that has left its loop to destroy the runtime does not own it any more, nor does any other.
    return getObThis()->thread->owner == no_thread ? !is_activated_
                                                   : getObThis()->thread->owner == GetCurrentThreadId();
}

ob_status OB_LOCAL_SESSION::addRequest(OB_REQUEST* request) {
    std::shared_lock lock(context_lock_);
    if (!context_ || (state_ != session_open && !request->isReply())) return status::fail;
    return ob_add_request(context_, request);
}

void OB_LOCAL_SESSION::send_task(void (OB_LOCAL_SESSION::*task)(), bool overtakes) {
    slots::counted<OB_REQUEST> request(slots::make<task_request>(this, task, overtakes));
    std::shared_lock lock(context_lock_);
    if (request && context_) (void)ob_add_request(context_, request.get());  // refused by a session that ends
}

void OB_LOCAL_SESSION::pushReplyFrame(std::uint32_t sequence) { ob_push_reply_frame(context_, sequence); }

ob_status OB_LOCAL_SESSION::waitForReply(OB_REQUEST** reply) { return ob_wait_for_reply(context_, reply); }

void OB_LOCAL_SESSION::abortReplyWaits() {
    std::shared_lock lock(context_lock_);
    if (context_) ob_abort_reply_waits(context_);
}

ob_status OB_LOCAL_SESSION::createObject(const char16_t* class_name, OB_OBJECT** object) {
    value_record made{};
    ob_status result = context_ ? ob_create_object_using(context_, &made, nullptr, class_name) : status::fail;
    *object = result < 0 ? nullptr : made.pointer<OB_OBJECT>();
    return result;
}

OB_RUNTIME_CLASS* OB_LOCAL_SESSION::getRuntimeClass(const char16_t* class_name) {
    COB_THIS* context = context_;
    std::uint16_t group_id = no_index;
    ob_class_id class_id = context ? ob_global_class_search(context, class_name, &group_id) : no_class;
    return class_id == no_class ? nullptr
                                : ob_get_runtime_class(context, find_group(context, group_id), class_id);
}

void OB_LOCAL_SESSION::own_runtime() {
    owns_runtime_ = true;
    // The application's constructors may have bound the session to the thread that made it.
    session_lock lock(context_);
    getObThis()->thread->owner = no_thread;
}

ob_status OB_LOCAL_SESSION::activate() {
    std::scoped_lock lock(start_lock_);
    if (is_told_to_end_ || is_activated_.exchange(true)) return status::fail;
    ob_status result = ob_activate_session(context_);
    if (result < 0) is_activated_ = false;
    return result;
}

void OB_LOCAL_SESSION::close() {
    {
        std::scoped_lock lock(start_lock_);
        if (is_told_to_end_.exchange(true) || !context_) return;
    }
    if (!owns_runtime_) {
        if (is_own_thread())
            withdraw();
        else
            send_task(&OB_LOCAL_SESSION::withdraw, false);
    } else if (is_activated_) {
        send_task(&OB_LOCAL_SESSION::finish, false);
    } else {
        kept_current_session current;
        FN_RuntimeDestroy(context_);
    }
}

// The lock waits for threads that are adding a request.
void OB_LOCAL_SESSION::refuse_requests() {
    std::unique_lock lock(context_lock_);
    state_ = session_closed;
}

void OB_LOCAL_SESSION::withdraw() {
    is_told_to_end_ = true;
    refuse_requests();
    getObThis()->request_queue->cancelAllRequests();
    destroy_proxies();
}

void OB_LOCAL_SESSION::finish() {
    COB_THIS* context = context_;
    // A script that yields is told to stop, in the middle of its work.
    if (context->nesting_depth) {
        context->stop_requested = 1;
        sql::end_all(context, sql::ending::rollback);
    }
    (void)ob_deactivate_session(context, 1);  // refused when the session is ending already
    withdraw();
}

void OB_LOCAL_SESSION::interrupt() {
    if (!is_activated_) return;
    send_task(&OB_LOCAL_SESSION::finish, true);
    refuse_requests();
    abortReplyWaits();
}

void OB_LOCAL_SESSION::detach() {
    COB_THIS* context;
    {
        std::unique_lock lock(context_lock_);
        context = context_.exchange(nullptr);
        state_ = session_deletion_pending;
    }
    if (owns_runtime_) shr_heap_destroy(context->heap);
    if (OB_IPROCESS * manager; ob_get_process_mgr(&manager) >= 0) manager->removeSession(this);
    drop_hold();
}

void objmgr::bind_to_this_thread(COB_THIS* session) {
    session_lock lock(session);
    if (session->thread->owner == no_thread) session->thread->owner = GetCurrentThreadId();
}

void objmgr::end_own_runtime(COB_THIS* session) {
    auto* local = static_cast<OB_LOCAL_SESSION*>(session->local_session);
    if (local && local->owns_runtime()) local->finish();
}

ob_status objmgr::send_and_wait(COB_THIS* session, OB_ISESSION* target, OB_REQUEST* request,
                                slots::counted<OB_REQUEST>& reply, bool& was_sent) {
    OVIID call_id;
    ob_get_current_call_id(session, &call_id);
    request->setCallId(&call_id);
    ob_push_reply_frame(session, request->getSequenceNo());
    // Asked after the frame was pushed: if the session is closed later, that ends this wait, too.
    bool is_open = !session->local_session || session->local_session->getCloseState() == session_open;
    const session_wait wait(session, target, request);
    ob_status result = !is_open ? status::fail : wait.may_end() ? target->addRequest(request) : endless_wait;
    // A request that ran at once has answered, even if it failed.
    was_sent = result >= 0 || session->request_queue->isReplyReady();
    if (!was_sent) {
        session->request_queue->dropReplyFrame();
        return result;
    }
    OB_REQUEST* answer;
    result = ob_wait_for_reply(session, &answer);
    reply = slots::counted<OB_REQUEST>::adopt(answer);
    return result;
}

session_settings session_settings::of(COB_THIS* session) {
    return {FN_GetExeInstance(session), application_name(session), libraries_of(session),
            session->native_code_app};
}

ob_status session_settings::create(OB_ILOCAL_SESSION* parent, OB_ILOCAL_SESSION** made) const {
    std::vector<const char16_t*> names;
    for (const std::u16string& library : libraries) names.push_back(library.c_str());
    return ob_create_local_session(host, application.c_str(), names.data(),
                                   static_cast<std::uint32_t>(names.size()), flags, parent, made);
}

OB_ILOCAL_SESSION* ob_get_local_session(COB_THIS* session) {
    if (!session->local_session) session->local_session = slots::make<OB_LOCAL_SESSION>(session);
    return session->local_session;
}

ob_status ob_new_local_session(COB_THIS* session, OB_ILOCAL_SESSION** made) {
    *made = nullptr;
    if (auto* old = static_cast<OB_LOCAL_SESSION*>(session->local_session)) {
        // The exports of the old session object, and the sessions that depend on it, could not go on without
        // it.
        if (old->owns_runtime() || old->is_in_use()) return status::fail;
        session->local_session = nullptr;
        old->detach();
    }
    *made = ob_get_local_session(session);
    return *made ? status::ok : status::out_of_memory;
}

ob_status ob_create_local_session(HMODULE host, const char16_t* application, const char16_t* const* libraries,
                                  std::uint32_t count, std::uint32_t flags, OB_ILOCAL_SESSION* parent,
                                  OB_ILOCAL_SESSION** made) {
    constexpr std::size_t heap_of_child = 16384;
    *made = nullptr;
    kept_current_session current;
    shr_heap* heap = shr_heap_create(parent ? heap_of_child : 0);
    if (!heap) return status::fail;
    std::uint32_t started;
    COB_THIS* context = FN_RuntimeCreate(host, application, libraries, count, heap, flags,
                                         parent ? parent->getObThis() : nullptr, &started);
    if (context) return hand_over(context, made);
    shr_heap_destroy(heap);
    return status::fail;
}

ob_status ob_create_local_session_like(OB_ILOCAL_SESSION* parent, OB_ILOCAL_SESSION** made) {
    *made = nullptr;
    return parent ? session_settings::of(parent->getObThis()).create(parent, made) : status::fail;
}

ob_status ob_local_session_init_for_thread(OB_ILOCAL_SESSION* parent, OB_ILOCAL_SESSION** made) {
    *made = nullptr;
    if (!parent) return status::fail;
    kept_current_session current;
    COB_THIS* context;
    ob_status result = FN_RuntimeCreateForThread(parent->getObThis(), &context);
    return result < 0 ? result : hand_over(context, made);
}
