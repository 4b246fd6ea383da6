#include "definition.h"

#include "group.h"
#include "lifetimes.h"
#include "objects.h"
#include "reflection.h"

reflection_session OVSession::of(COB_THIS* caller) {
    OVSession*& kept = caller->lifetimes->reflection;
    if (!kept) {
        kept = new OVSession(caller);
        kept->AddRef();
    }
    return reflection_session(kept);
}

std::uint32_t OVSession::Release() {
    std::uint32_t count = --count_;
    if (count == 0) delete this;
    return count;
}

void ob_free_reflection_caches(COB_THIS*) {}

void ob_free_reflection_sessions(COB_THIS* session) {
    OVSession* kept = std::exchange(session->lifetimes->reflection, nullptr);
    if (!kept) return;
    kept->close();
    kept->Release();
}

// A script object of a run that has ended has gone with it.
OVLocalDef::~OVLocalDef() {
    if (runtime() && script_object_) OVLocalDef::setScriptObject(script_object_->session, nullptr);
    script_object_ = nullptr;
}

void OVLocalDef::setScriptObject(COB_THIS* session, OB_OBJECT* object) {
    OB_OBJECT* old = std::exchange(script_object_, object);
    if (object == old) return;
    if (old && fromInstance(session, old) == this) bindInstance(session, old, nullptr);
    if (object) bindInstance(session, object, this);
}

bool OVLocalDef::can_lock() const {
    return owner_group_ != no_index && runtime() && owner_group_ != runtime()->system_typedef_group_id;
}

std::uint32_t OVLocalDef::AddRef() {
    std::uint32_t count = ++count_;
    if (count == 2 && can_lock()) is_locked_ = ob_lock_group_readwrite(runtime(), owner_group_) == 1;
    return count;
}

std::uint32_t OVLocalDef::Release() {
    std::uint32_t count = --count_;
    if (count == 1 && std::exchange(is_locked_, false) && runtime())
        ob_unlock_group_readlock(runtime(), owner_group_);
    if (count == 0) destroy(slots::free_memory);
    return count;
}
