// What ties sessions of the process together: exported objects, and connections with their proxies.
#include "objmgr/objects.h"
#include "sessionobject.h"
#include "shr/bytes.h"

using namespace objmgr;

namespace {

// Ignores a refusal: the target is ending then, and with it all that it knows of other sessions.
template <typename Request, typename Argument>
void send(OB_ISESSION* target, Argument argument) {
    // The local count keeps the request alive until addRequest() has returned. When there is no
    // memory for a request, nothing is sent and the sender doesn't learn of it.
    slots::counted<OB_REQUEST> request(slots::make<Request>(argument));
    if (request) (void)target->addRequest(request.get());
}

}  // namespace

// ---- exports

OB_REMOTE_REFERENCE::OB_REMOTE_REFERENCE(OB_LOCAL_SESSION* owner, OB_OBJECT* object)
    : id_(shr_new_sequence_number()), owner_(owner), object_(object), known_(object) {
    // Registers object_ with the object, so that it doesn't outlive the object as a stale pointer.
    // known_ keeps the address for unlist().
    ob_insert_instance_ref(object->session, object, &object_);
}

OVRESULT OB_REMOTE_REFERENCE::QueryInterface(const OVIID&, void** object) {
    *object = nullptr;
    return status::no_interface;
}

std::uint32_t OB_REMOTE_REFERENCE::Release() {
    // Counts above one are given up here, on whatever thread this is. The last one is left in
    // place for release_export(), which runs on the owner's thread and takes it away under the
    // lock. The result is 0 in either case and tells nothing about the count.
    for (std::uint32_t count = count_; count > 1;)
        if (count_.compare_exchange_weak(count, count - 1)) return 0;
    if (owner_->is_own_thread())
        owner_->release_export(this);
    else
        send<OB_SHAREDDESTROY_REQUEST>(owner_, this);
    return 0;
}

void OB_REMOTE_REFERENCE::setId(std::uint32_t id) {
    // An id that is already taken leaves the reference as it was. A reference that is no longer
    // listed gets the new id but isn't listed again.
    std::scoped_lock lock(owner_->exports_lock_);
    if (owner_->exports_.contains(id)) return;
    if (owner_->exports_.erase(id_)) owner_->exports_.emplace(id, this);
    id_ = id;
}

void OB_REMOTE_REFERENCE::destroyObject() {
    if (object_) (void)object_->destroy(0, 0);  // an exception in its destructor stays pending
}

OB_LOCAL_SESSION::~OB_LOCAL_SESSION() {
    // Doesn't go through release_export(), which would erase entries from exports_ while this loop
    // walks it.
    for (auto [id, reference] : exports_) slots::destroy(reference, slots::free_memory);
}

bool OB_LOCAL_SESSION::is_in_use() {
    std::scoped_lock lock(exports_lock_);
    // Even without a count of its own, the session is in use while it has exports or is connected
    // in either direction.
    return count_ || !exports_.empty() || !connections_.empty() || !incoming_.empty();
}

ob_status OB_LOCAL_SESSION::getExportedReference(std::uint32_t id, OB_IREMOTE_REFERENCE** reference) {
    std::scoped_lock lock(exports_lock_);
    auto found = exports_.find(id);
    *reference = found == exports_.end() ? nullptr : found->second;
    // The count is raised under the same lock as the lookup. So release_export() either sees the
    // new count and keeps the reference, or has unlisted it before and nothing is found here.
    if (!*reference) return status::no_exported_object;
    (*reference)->AddRef();
    return status::ok;
}

// An object has one listed reference at a time. Exporting it again returns the same one with
// another count, so each call needs its own Release().
ob_status OB_LOCAL_SESSION::exportObject(OB_OBJECT* object, OB_IREMOTE_REFERENCE** reference) {
    bind_to_this_thread(context_);
    std::scoped_lock lock(exports_lock_);
    // The export of an object that was destroyed may be listed under the same address.
    auto found = exported_objects_.find(object);
    if (found != exported_objects_.end() && found->second->object_ == object) {
        *reference = found->second;
        found->second->AddRef();
        return status::ok;
    }
    // A new reference is handed out without AddRef(): it starts with one count, which is the
    // caller's.
    auto* made = slots::make<OB_REMOTE_REFERENCE>(this, object);
    *reference = made;
    if (!made) return status::out_of_memory;
    // 0 names no object, and the numbers start again after the last.
    while (!made->id_ || !exports_.emplace(made->id_, made).second) made->id_ = shr_new_sequence_number();
    // Replaces the entry that a destroyed object may have left under this address. unlist()
    // compares the reference, so the former one can't remove this entry later.
    exported_objects_[object] = made;
    return status::ok;
}

// The caller must hold exports_lock_. The object is looked up by known_, because object_ may be
// empty by now.
void OB_LOCAL_SESSION::unlist(OB_REMOTE_REFERENCE* reference) {
    exports_.erase(reference->id_);
    auto found = exported_objects_.find(reference->known_);
    if (found != exported_objects_.end() && found->second == reference) exported_objects_.erase(found);
}

// Only stops others from finding the reference; it is freed when its last count goes.
void OB_LOCAL_SESSION::removeExport(OB_IREMOTE_REFERENCE* reference) {
    std::scoped_lock lock(exports_lock_);
    unlist(static_cast<OB_REMOTE_REFERENCE*>(reference));
}

void OB_LOCAL_SESSION::release_export(OB_REMOTE_REFERENCE* reference) {
    {
        // Another thread may have got a new count meanwhile.
        std::scoped_lock lock(exports_lock_);
        if (--reference->count_) return;
        unlist(reference);
    }
    // By now nobody can find the reference, and the lock is free again, so whatever follows from
    // clearing it doesn't run under the lock.
    ob_clear_instance_ref(context_, &reference->object_);
    slots::destroy(reference, slots::free_memory);
}

// ---- connections

OB_REMOTE_SESSION::OB_REMOTE_SESSION(OB_LOCAL_SESSION* local, OB_ISESSION* target)
    : local_(local), target_(target) {
    send<OB_INPROCCONNECT_REQUEST>(target, local);
}

std::uint32_t OB_REMOTE_SESSION::Release() {
    if (--count_) return 0;
    // Has to come before destroy(), since connections_ holds a plain pointer to this connection.
    close();
    destroy(slots::free_memory);
    return 0;
}

std::uint32_t OB_REMOTE_SESSION::getSessionId() { return trace_address(this); }

void OB_REMOTE_SESSION::close() {
    // Emptying local_ first makes a second call do nothing. target_ stays set, because
    // removeConnection() still asks for the target to find the entry.
    if (OB_LOCAL_SESSION* local = std::exchange(local_, nullptr)) {
        send<OB_INPROCDISCONNECT_REQUEST>(target_.get(), local);
        local->removeConnection(this);
    }
}

void OB_REMOTE_SESSION::destroyProxies() {
    // The proxies may give up the last other count on this connection while they are destroyed,
    // which would free proxies_ in the middle of the call.
    slots::counted<OB_REMOTE_SESSION> kept(this);
    proxies_.destroy_all();
}

// Sessions share one connection for each target. Its entry in connections_ has no count, or
// Release() could never reach zero; the count added at the end belongs to the caller.
ob_status OB_LOCAL_SESSION::connect(OB_ISESSION* target, OB_IREMOTE_SESSION** connection) {
    *connection = nullptr;
    auto other = ask_for<OB_ILOCAL_SESSION>(target, IID_OB_ILOCAL_SESSION);
    if (!other) return status::no_interface;
    if (state_ != session_open) return status::fail;
    auto found = connections_.find(other.get());
    if (found != connections_.end()) {
        *connection = found->second;
    } else {
        bind_to_this_thread(context_);
        *connection = slots::make<OB_REMOTE_SESSION>(this, other.get());
        if (!*connection) return status::out_of_memory;
        connections_.emplace(other.get(), *connection);
    }
    (*connection)->AddRef();
    return status::ok;
}

void OB_LOCAL_SESSION::removeConnection(OB_IREMOTE_SESSION* connection) {
    connections_.erase(connection->getTarget());
}

// The session listed here keeps this one in use, see is_in_use(), until it is removed.
void OB_LOCAL_SESSION::addIncoming(OB_ILOCAL_SESSION* session) { incoming_.insert(session); }

void OB_LOCAL_SESSION::removeIncoming(OB_ILOCAL_SESSION* session) { incoming_.erase(session); }

// The connections are handled on the session's own thread, so a call from another thread is passed
// on as a task.
void OB_LOCAL_SESSION::destroyProxies() {
    if (is_own_thread())
        destroy_proxies();
    else
        send_task(&OB_LOCAL_SESSION::destroy_proxies, false);
}

void OB_LOCAL_SESSION::destroy_proxies() {
    // Collects counted pointers first: a connection that ends meanwhile erases itself from
    // connections_, which would break a loop over the map.
    std::vector<slots::counted<OB_IREMOTE_SESSION>> all;
    for (auto [target, connection] : connections_) all.emplace_back(connection);
    for (auto& connection : all) connection->destroyProxies();
}
