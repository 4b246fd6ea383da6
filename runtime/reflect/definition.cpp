#include "definition.h"

#include "classdefs.h"
#include "objmgr/group.h"
#include "objmgr/lifetimes.h"
#include "objmgr/objects.h"
#include "reflect/reflection.h"

OVSession::OVSession(COB_THIS* runtime, reflection::library_names libraries)
    : runtime_(runtime), libraries_(std::move(libraries)) {}
OVSession::~OVSession() = default;

reflection_session OVSession::of(COB_THIS* caller, const reflection::library_names& libraries) {
    OVSession*& own = caller->lifetimes->reflection;
    if (!own) {
        own = new OVSession(caller, {});
        own->AddRef();
    }
    if (libraries.empty()) return reflection_session(own);
    for (const reflection_session& each : own->others_)
        if (each->libraries_ == libraries) return reflection_session(each.get());
    COB_THIS* runtime = reflection::open_types(caller, libraries);
    if (!runtime) return {};
    own->others_.emplace_back(new OVSession(runtime, libraries));
    return reflection_session(own->others_.back().get());
}

std::uint32_t OVSession::Release() {
    std::uint32_t count = --count_;
    if (count == 0) delete this;
    return count;
}

// The cached definitions go first, since they need the runtime to release their locks.
void OVSession::close() {
    forget_members();
    COB_THIS* runtime = std::exchange(runtime_, nullptr);
    for (const reflection_session& each : others_) each->close();
    others_.clear();
    if (!libraries_.empty() && runtime) reflection::end_with_heap(runtime);
}

reflection::class_members& OVSession::members_of(ob_class_hndl handle) {
    std::unique_ptr<reflection::class_members>& known = members_[handle];
    if (!known) known = std::make_unique<reflection::class_members>();
    return *known;
}

void OVSession::forget_members() {
    std::exchange(members_, {}).clear();
    sources_.clear();
}

void reflection::free_caches(COB_THIS* session) {
    if (OVSession* own = session->lifetimes->reflection) own->forget_members();
}

void ob_free_reflection_sessions(COB_THIS* session) {
    OVSession* own = std::exchange(session->lifetimes->reflection, nullptr);
    if (!own) return;
    own->close();
    own->Release();
}

// When the run has ended, the script object no longer exists.
OVLocalDef::~OVLocalDef() {
    if (!runtime()) script_object_ = nullptr;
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
