// Pointers by name, waiting requests, and the state of the application.
#include "extensionsession.h"
#include "objmgr/dispatch.h"
#include "objmgr/rtdata.h"
#include "objmgr/sessionwindows.h"

// Setting a known name replaces its pointer. The map has bare pointers, so replacing or removing
// one frees nothing that it points to.
void COV_Session::SetProp(text name, void* pointer) {
    if (name) properties_[name] = pointer;
}
void* COV_Session::GetProp(text name) {
    // A null name is treated like an unknown one.
    const auto found = name ? properties_.find(name) : properties_.end();
    return found == properties_.end() ? nullptr : found->second;
}
void COV_Session::RemoveProp(text name) {
    if (name) properties_.erase(name);
}

OVBool COV_Session::ProcessMessage() {
    // An empty queue returns at once, without trying to execute anything.
    if (!session->request_queue->hasRequests(queue_all)) return 0;
    std::uint32_t more = 0;
    // Whatever status but nothing_done counts as a message processed, so a request that failed
    // does too.
    return ob_execute_single_message(session, 0, 0, &more) != status::nothing_done;
}

OVBool COV_Session::HasRunState() { return session->rtdata && session->rtdata->restart; }
// Without application data or windows the answer is no.
OVBool COV_Session::HasOpenWindows() {
    return session->rtdata && windows_of(session) && windows_of(session)->controls.seen();
}

void* COV_Session::GetHandleData(const value_record* handle) {
    return handle ? handle->pointer<void>() : nullptr;
}

void COV_Session::Reserved270() {}
void COV_Session::Reserved282() {}
void COV_Session::Reserved283() {}
void COV_Session::Reserved284() {}
void COV_Session::Reserved285() {}
void COV_Session::Reserved286() {}
void COV_Session::Reserved287() {}
void COV_Session::Reserved288() {}
void COV_Session::Reserved289() {}
void COV_Session::Reserved290() {}
