// The life of the sessions that extensions see, and what they keep: references and frames.
#include "calls.h"
#include "extensionsession.h"
#include "localsession.h"
#include "objects.h"

COV_Session* ob_get_extension_session(COB_THIS* session) {
    if (!session->extension_session) session->extension_session = new COV_Session(session);
    return session->extension_session;
}

void ob_free_extension_sessions(COB_THIS* session) {
    delete std::exchange(session->extension_session, nullptr);
}

void ob_mark_extension_session_references(COB_THIS* session) { session->extension_session->mark(); }

COV_Session::COV_Session(COB_THIS* its_session) : session(its_session), global_(its_session) {
    calls_.emplace_back(session);
}

// What goes may run scripts, which find the session without calls of extensions.
COV_Session::~COV_Session() = default;

void COV_Session::mark() {
    for (extension::native_call& each : calls_) each.mark();
}

value_record* COV_Session::own(value_record value) {
    if (extension::frame* frame = call().innermost()) return frame->own(value);
    ot_free_out_node(session, &value);
    return nullptr;
}

OB_OBJECT* COV_Session::own(OB_OBJECT* object) {
    extension::frame* frame = call().innermost();
    if (frame && object) return frame->hold(object), object;
    if (object) ob_destroy_obinst(session, object);
    return nullptr;
}

IOV_Value* COV_Session::show(const extension::place& place) {
    extension::frame* frame = call().innermost();
    return frame ? frame->show(place, texts_are_wide) : nullptr;
}

// The local session may end with the last use of it, and this session with it.
std::uint32_t COV_Session::Release() {
    call().renew_frame();
    OB_ILOCAL_SESSION* local = ob_get_local_session(session);
    return local ? local->Release() : 0;
}

void COV_Session::AddLocalRef(OVObject object) { call().local.add(object); }
void COV_Session::RemoveLocalRef(OVObject object) { call().local.remove(object); }
void COV_Session::AddGlobalRef(OVObject object) { global_.add(object); }
void COV_Session::RemoveGlobalRef(OVObject object) { global_.remove(object); }
void COV_Session::PushLocalFrame() { call().push_frame(); }
void COV_Session::PopLocalFrame() { call().pop_frame(); }
