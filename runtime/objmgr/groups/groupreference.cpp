#include "groups.h"
#include "objmgr/loader.h"
#include "shr/heap.h"

namespace objmgr {

void let_go(COB_THIS* session, ob_group* group) {
    if (--group->holders == 0) ob_del_group_structure(session, group);
}

}  // namespace objmgr

OB_GroupReference::~OB_GroupReference() { shr_delete(entry_name); }

OVRESULT OB_GroupReference::QueryInterface(const OVIID&, void** object) {
    *object = nullptr;
    return status::no_interface;
}

std::uint32_t OB_GroupReference::AddRef() {
    // Counted under the lock, so that a release that has just reached zero sees the new count.
    std::lock_guard lock(loader->lock_);
    return ++count;
}

void OB_GroupReference::releaseGroup(COB_THIS* session) {
    // Once the count is down, another thread may free this reference, with the id of an entry that it could
    // not load.
    OB_GroupLoader& owner = *loader;
    std::uint16_t own_id = id;
    if (--count) return;
    ob_group* unused = nullptr;
    std::vector<OB_GroupReference*> released;
    {
        std::lock_guard lock(owner.lock_);
        if (owner.reference_at(own_id) != this) return;
        if (count || retention == lock_kept || progress != stage::ready) return;
        unused = group.exchange(nullptr);
        state = load_none;
        links.clear();
        released = std::exchange(ancestors, {});
        progress = stage::absent;
    }
    if (unused) objmgr::let_go(session, unused);
    for (OB_GroupReference* ancestor : released) ancestor->releaseGroup(session);
}

void OB_GroupReference::rename(const char16_t* entry) {
    std::lock_guard lock(loader->lock_);
    ob_loader_library& place = library ? *library : loader->unplaced_;
    if (entry_name) place.remove(entry_name, this);
    shr_delete(entry_name);
    entry_name = shr_strdup(entry);
    if (entry_name) place.references.insert_or_assign(entry_name, this);
}

void OB_GroupReference::reset() {
    std::lock_guard lock(loader->lock_);
    if (count) return;
    if (entry_name) (library ? *library : loader->unplaced_).remove(entry_name, this);
    shr_delete(std::exchange(entry_name, nullptr));
    id = no_index;
    retention = lock_none;
    library = nullptr;
    source_value = 0;
}
