// The one factory of the process, with its loaders and the system class groups that they share.
#include <new>

#include "groups.h"
#include "loadermove.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "sessiongroups.h"

namespace {

// Null until getInstance() is first called, and again after destroyInstance().
std::atomic<OB_GroupLoaderFactory*> the_factory;

}  // namespace

// The heap serves the groups of all loaders. Without it the factory cannot work, so the
// constructor throws.
OB_GroupLoaderFactory::OB_GroupLoaderFactory() : heap_(shr_heap_create(0)) {
    if (!heap_) throw std::bad_alloc();
    shr_heap_set_name(heap_, u"Groups");
}

OB_GroupLoaderFactory::~OB_GroupLoaderFactory() {
    // The loaders go before the heap, whatever their reference counts say.
    for (OB_GroupLoader* loader : loaders_) delete loader;
    shr_heap_destroy(heap_);
}

OB_GroupLoaderFactory& OB_GroupLoaderFactory::getInstance() {
    OB_GroupLoaderFactory* factory = the_factory;
    if (factory) return *factory;
    auto* made = new OB_GroupLoaderFactory;
    // Two threads may both get here with a new factory, but only one exchange succeeds. For the
    // other thread the failed exchange puts the winner into factory; it deletes its own and
    // returns the winner.
    if (the_factory.compare_exchange_strong(factory, made)) return *made;
    delete made;
    return *factory;
}

// The pointer is emptied before the factory is deleted, so a later getInstance() makes a new one.
// Loaders obtained earlier must not be used any more.
void OB_GroupLoaderFactory::destroyInstance() { delete the_factory.exchange(nullptr); }

shr_heap* objmgr::group_heap() { return OB_GroupLoaderFactory::getInstance().group_heap(); }

OVRESULT OB_GroupLoaderFactory::QueryInterface(const OVIID&, void** object) {
    *object = nullptr;
    return status::no_interface;
}

// The loader returned carries a reference that the caller must release. Null comes back only when
// the present loader is asked for, there is none, and create is false.
OB_GroupLoader* OB_GroupLoaderFactory::getLoader(COB_THIS* session, const char16_t* const* libraries,
                                                 std::uint32_t count, bool keep_current, bool create,
                                                 bool force_new) {
    OB_GroupLoader* loader = keep_current ? session->group_loader : nullptr;
    if (loader) loader->AddRef();
    if (loader || (keep_current && !create)) return loader;

    const char16_t* first =
        session->groups->vm_library_name ? session->groups->vm_library_name : runtime_library_name;
    objmgr::loader_move move(session);
    {
        std::lock_guard lock(lock_);
        // Loaders are shared between sessions: the first one that has the same libraries and fits
        // this session's move is taken, unless a new one is forced.
        for (OB_GroupLoader* each : loaders_)
            if (!loader && !force_new && each->is_for(first, libraries, count) && move.fits(*each))
                loader = each;
        if (!loader) {
            loader = new OB_GroupLoader(first, libraries, count);
            loaders_.push_back(loader);
            // Still under the lock, so that no other session finds the new loader before it is
            // prepared.
            move.prepare(*loader);
        }
        // Counted before the lock is given up. removeLoader() checks the count under the same
        // lock, so it cannot delete a loader that was just handed out.
        loader->AddRef();
    }
    move.finish(*loader);
    return loader;
}

// Adds no reference, unlike getLoader(), so the pointer is good only while someone else holds the
// loader.
ob_status OB_GroupLoaderFactory::findLoader(COB_THIS*, const char16_t* first_library,
                                            const char16_t* const* libraries, std::uint32_t count,
                                            OB_GroupLoader** loader) {
    std::lock_guard lock(lock_);
    auto found = std::find_if(loaders_.begin(), loaders_.end(), [&](OB_GroupLoader* each) {
        return each->is_for(first_library, libraries, count);
    });
    *loader = found == loaders_.end() ? nullptr : *found;
    return *loader ? status::ok : status::fail;
}

void OB_GroupLoaderFactory::removeLoader(OB_GroupLoader* loader) {
    ob_group* unused = nullptr;
    {
        std::lock_guard lock(lock_);
        // A session may have got the loader again meanwhile, and even have released it.
        auto place = std::find(loaders_.begin(), loaders_.end(), loader);
        if (place == loaders_.end() || loader->count_) return;
        // Once it is out of the list, getLoader() can no longer hand it out, and it can be deleted
        // after the lock is released.
        loaders_.erase(place);
        const std::u16string& first = loader->libraries_.front()->name;
        // System classes are shared by all loaders with the same first library and go with the
        // last of them.
        bool needed = std::any_of(loaders_.begin(), loaders_.end(), [&](OB_GroupLoader* each) {
            return objmgr::name_equal()(each->libraries_.front()->name, first);
        });
        auto classes = system_classes_.find(first);
        if (!needed && classes != system_classes_.end()) {
            unused = classes->second;
            system_classes_.erase(classes);
        }
    }
    delete loader;
    // Gives up the hold that share_system_classes() took, outside the lock.
    if (unused) objmgr::let_go(rt_get_current_this(), unused);
}

ob_status OB_GroupLoaderFactory::setTypedefGroup(COB_THIS* session, const char16_t* library,
                                                 const char16_t* entry, std::uint32_t create) {
    ob_group* group = ob_load_group_by_lib_entry(session, library, entry, lock_kept, create);
    // The entry must hold the system classes; a group with another id is not accepted.
    if (!group || group->id != typedef_group_id) return status::fail;
    ob_add_group_to_session_list(session, group);
    return status::ok;
}

ob_group* OB_GroupLoaderFactory::find_system_classes(const std::u16string& library) {
    std::lock_guard lock(lock_);
    auto found = system_classes_.find(library);
    if (found == system_classes_.end()) return nullptr;
    // Counts the caller as a holder while the lock still keeps the group in the map.
    ++found->second->holders;
    return found->second;
}

void OB_GroupLoaderFactory::share_system_classes(const std::u16string& library, ob_group* group) {
    std::lock_guard lock(lock_);
    // The first group offered for a library stays. A later one is ignored and its count does not
    // change.
    if (system_classes_.try_emplace(library, group).second) ++group->holders;
}
