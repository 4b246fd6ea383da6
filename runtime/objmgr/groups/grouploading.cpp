// Loads groups into a loader, and enters them in sessions.
#include <algorithm>

#include "groups.h"
#include "objmgr/classes.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/tracecategories.h"
#include "objmgr/variables.h"

using stage = OB_GroupReference::stage;

// Makes this thread the one that links. When its outermost group is linked, the shared variables of all
// groups that were loaded meanwhile get their values, which may run scripts.
struct OB_GroupLoader::linking_scope {
    linking_scope(OB_GroupLoader& loader, COB_THIS* linking_session)
        : owner(loader), session(linking_session), lock(loader.linking_) {
        outermost = owner.linker_ != std::this_thread::get_id();
        if (outermost) owner.linker_ = std::this_thread::get_id();
    }
    ~linking_scope() {
        if (!outermost) return;
        std::vector<std::uint16_t> groups = std::move(owner.uninitialised_);
        owner.uninitialised_.clear();
        owner.linker_ = std::thread::id();
        lock.unlock();
        for (std::uint16_t id : groups)
            if (ob_group* group = find_group(session, id)) ob_init_group_vars(session, group);
    }

    OB_GroupLoader& owner;
    COB_THIS* session;
    std::unique_lock<std::recursive_mutex> lock;
    bool outermost;
};

void OB_GroupLoader::share_variables(COB_THIS* session, ob_group* group) {
    bool linking = linker_ == std::this_thread::get_id();
    if (ob_copy_shared_symbols(session, group, !linking) && linking) uninitialised_.push_back(group->id);
}

// Loads the system classes before anything is linked, since classes of every group descend from them.
void OB_GroupLoader::open_system_classes(COB_THIS* session) {
    if (session->system_typedef_group || no_system_classes_) return;
    objmgr::held_group held = hold(session, typedef_group_id);
    if (load(session, *held, lock_kept, true) != group_ok) no_system_classes_ = true;
}

void OB_GroupLoader::share_system_classes(COB_THIS* session, ob_group* group) {
    objmgr::held_group held = hold(session, typedef_group_id);
    {
        std::lock_guard lock(lock_);
        if (held->progress == stage::absent) {
            ++group->holders;
            held->group = group;
            held->state = load_full;
            held->progress = stage::ready;
        }
    }
    load(session, *held, lock_kept, true);
}

std::uint32_t OB_GroupLoader::read(COB_THIS* session, OB_GroupReference& wanted, bool symbols_only,
                                   stage* reached) {
    trace_line(session, trace::loader, "Loading Group: Loader: 0x%08x ObThis: 0x%08x  Group ID: %d\n",
               trace_address(this), trace_address(session), std::uint32_t{wanted.id});
    const char16_t* library = wanted.library->name.c_str();
    ob_group* group = nullptr;
    std::uint32_t failure = group_ok;
    *reached = stage::read;
    objmgr::library_aside aside(session);
    if (wanted.id == typedef_group_id &&
        (group = OB_GroupLoaderFactory::getInstance().find_system_classes(wanted.library->name)))
        *reached = stage::ready;
    else if (symbols_only)
        group = ob_read_group_glbsym_from_lib(session, library, wanted.entry_name, &failure);
    else
        group = ob_read_group_from_lib(session, library, wanted.entry_name, wanted.id, &failure);
    if (!group) return failure ? failure : group_damaged;

    if (*reached == stage::read) {
        group->holders = 1;
        group->id = wanted.id;
        group->entry_name = shr_heap_strdup(objmgr::group_heap(), wanted.entry_name, group->subpool);
    }
    wanted.group = group;
    wanted.state = symbols_only                   ? load_symbols_only
                   : group->is_development_only() ? load_development_only
                                                  : load_full;
    wanted.source_value = 0;
    return group_ok;
}

// Keeps the groups of all ancestors loaded, since class descriptors point to those of their ancestors.
void OB_GroupLoader::keep_ancestors(COB_THIS* session, ob_group* descendant) {
    OB_GroupReference* reference = descendant->id == no_index ? nullptr : getReference(descendant->id);
    if (!reference || reference->group != descendant) return;
    for (const ob_class_entry* record : *descendant->types->descriptors) {
        if (!record->header->is_in_use() || !record->ext || is_system_class(record->ext->ancestor)) continue;
        ob_group* group = descendant;
        ob_class_id ancestor = record->ext->ancestor;
        if (ancestor == no_class || ob_class_indirect(session, &group, &ancestor) != 1) continue;
        if (group->id == typedef_group_id || group == descendant) continue;
        std::lock_guard lock(lock_);
        OB_GroupReference* kept = reference_at(group->id);
        std::vector<OB_GroupReference*>& ancestors = reference->ancestors;
        if (!kept || std::find(ancestors.begin(), ancestors.end(), kept) != ancestors.end()) continue;
        ++kept->count;
        ancestors.push_back(kept);
    }
}

// Returns true when this thread is linking the group already, and needs it for its own classes.
bool OB_GroupLoader::link(COB_THIS* session, OB_GroupReference& wanted, std::uint32_t lock_state) {
    linking_scope linking(*this, session);
    {
        std::lock_guard lock(lock_);
        if (wanted.progress == stage::linking) return true;
        if (wanted.progress != stage::read) return false;
        wanted.progress = stage::linking;
    }
    ob_enter_group_in_session(session, &wanted, lock_state, false);
    ob_group* group = wanted.group;
    bool usable = ob_complete_loaded_group(session, group, wanted.entry_name, wanted.library->name.c_str(),
                                           wanted.state);
    if (usable && wanted.id == typedef_group_id)
        OB_GroupLoaderFactory::getInstance().share_system_classes(wanted.library->name, group);
    if (!usable)
        objmgr::leave_group(session, wanted.id);
    else if (wanted.state != load_symbols_only)
        keep_ancestors(session, group);
    {
        std::lock_guard lock(lock_);
        wanted.progress = usable ? stage::ready : stage::absent;
        if (!usable) {
            wanted.group = nullptr;
            wanted.state = load_none;
        }
    }
    progress_.notify_all();
    if (!usable) objmgr::let_go(session, group);
    return false;
}

// Reads and links the group as far as the session needs it, and enters it there. The caller holds the
// reference. When a group was read but can't be used, the result is group_ok all the same, and the reference
// has no group.
std::uint32_t OB_GroupLoader::load(COB_THIS* session, OB_GroupReference& wanted, std::uint32_t lock_state,
                                   bool full) {
    bool symbols_only = session->run_mode == mode_symbols && !full;
    std::unique_lock lock(lock_);
    for (bool tried = false;; tried = true) {
        if (wanted.progress == stage::ready && wanted.state == load_symbols_only && !symbols_only) {
            replaced_.push_back(wanted.group);
            wanted.progress = stage::absent;
        }
        if (wanted.progress == stage::ready) break;
        if (wanted.progress == stage::reading) {
            progress_.wait(lock);
        } else if (wanted.progress == stage::absent) {
            // A thread that has waited for another one's attempt shares its failure.
            if (tried) return wanted.failure;
            wanted.progress = stage::reading;
            lock.unlock();
            stage reached;
            std::uint32_t failure = read(session, wanted, symbols_only, &reached);
            lock.lock();
            wanted.failure = failure;
            wanted.progress = failure ? stage::absent : reached;
            progress_.notify_all();
            if (failure) return failure;
        } else {
            lock.unlock();
            if (link(session, wanted, lock_state)) return group_ok;
            lock.lock();
        }
    }
    if (wanted.state == load_development_only && !objmgr::takes_development_groups(session))
        return group_development_only;
    lock.unlock();
    ob_enter_group_in_session(session, &wanted, lock_state, false);
    if (wanted.state != load_symbols_only) share_variables(session, wanted.group);
    return group_ok;
}

// Finds the library of an entry, from the session's slot or else its library list.
bool OB_GroupLoader::place(COB_THIS* session, std::uint16_t id) {
    std::u16string entry;
    const char16_t* library = nullptr;
    if (ob_group_slot* slot = objmgr::slot_of(session, id); slot && slot->entry_name) {
        entry = slot->entry_name;
        if (slot->library) library = slot->library->name;
    }
    if (entry.empty()) {
        std::lock_guard lock(lock_);
        if (OB_GroupReference* reference = reference_at(id); reference && reference->id != no_index)
            entry = reference->entry_name;
    }
    if (entry.empty()) return false;
    if (!library) library = ob_grp_srch_in_appl(session, entry.c_str());
    if (!library) return false;
    std::lock_guard lock(lock_);
    ob_loader_library* found = add_library(library);
    OB_GroupReference* reference = reference_at(id);
    if (!reference || reference->id == no_index) return make_reference(id, found, entry.c_str()) != nullptr;
    if (!reference->library) place(*reference, found);
    return true;
}

objmgr::held_group OB_GroupLoader::hold(COB_THIS* session, std::uint16_t id) {
    std::lock_guard lock(lock_);
    OB_GroupReference* reference = reference_at(id);
    if (!reference || !reference->library) return {};
    ++reference->count;
    return {session, reference};
}

ob_group* OB_GroupLoader::loadGroupById(COB_THIS* session, std::uint16_t id, bool require_full) {
    if (id != typedef_group_id) open_system_classes(session);
    objmgr::held_group held = hold(session, id);
    if (!held && place(session, id)) held = hold(session, id);
    session->last_status =
        held ? load(session, *held, id == typedef_group_id ? lock_kept : lock_none, require_full)
             : std::uint32_t{group_absent};
    return session->last_status == group_ok ? held->group.load() : nullptr;
}

ob_group* OB_GroupLoader::loadGroupByName(COB_THIS* session, const char16_t* library, const char16_t* entry,
                                          std::uint32_t lock_state, bool create) {
    ob_loader_library* place = findOrAddLibrary(library, create);
    if (!place) return nullptr;
    objmgr::held_group held = reserve(session, place, entry, no_index);
    if (!held) {
        session->last_status = group_not_created;
        return nullptr;
    }
    if (held->id != typedef_group_id)
        open_system_classes(session);
    else
        no_system_classes_ = false;
    if (lock_state == lock_kept) {
        std::lock_guard lock(lock_);
        held->retention = lock_kept;
    }

    ob_group* group = nullptr;
    std::uint32_t result = load(session, *held, lock_state, lock_state == lock_kept);
    if (result == group_absent && create) {
        group = createGroup(session, library, entry, lock_state, load_full);
        result = group ? group_ok : group_not_created;
    } else if (result == group_ok) {
        group = held->group;
    } else if (result == group_not_compiled) {
        // The id stays in use, for callers that list what the library holds.
        ob_enter_group_in_session(session, held.get(), lock_none, false);
        if (ob_group_slot* slot = objmgr::slot_of(session, held->id))
            objmgr::free_shared_variables(session, *slot);
    }
    session->last_status = result;
    if (result != group_ok && result != group_not_compiled) give_back(std::move(held));
    return group;
}

void OB_GroupLoader::replace(COB_THIS* session, OB_GroupReference& reference, ob_group* group,
                             std::uint32_t load_state, stage reached) {
    ++group->holders;
    group->id = reference.id;
    group->entry_name = shr_heap_strdup(objmgr::group_heap(), reference.entry_name, group->subpool);
    ob_group* former;
    {
        std::lock_guard lock(lock_);
        former = reference.group.exchange(group);
        reference.state = load_state;
        reference.links.clear();
        reference.progress = reached;
        // Other sessions may still use the former group.
        if (former && reference.count > 1) replaced_.push_back(std::exchange(former, nullptr));
    }
    if (former) objmgr::let_go(session, former);
}

ob_status OB_GroupLoader::registerGroup(COB_THIS* session, ob_group* group,
                                        const ob_group_registration& how) {
    objmgr::held_group held = reserve(session, findOrAddLibrary(how.library, true), how.entry, how.wanted_id);
    if (!held) return status::fail;
    if (group && held->group != group) {
        if (held->group) ob_remove_group(session, held->group);
        replace(session, *held, group, how.load_state, stage::ready);
        held->retention = how.lock_state;
    }
    held->source_value = how.source_value;
    ob_enter_group_in_session(session, held.get(), how.lock_state, true);
    if (group) keep_ancestors(session, group);
    return status::ok;
}

ob_status OB_GroupLoader::takeGroup(COB_THIS* session, ob_group* group, const char16_t* library,
                                    const char16_t* entry, std::uint32_t lock_state,
                                    std::uint32_t source_value) {
    open_system_classes(session);
    objmgr::held_group held = reserve(session, findOrAddLibrary(library, true), entry, no_index);
    if (!held) {
        ob_del_group_structure(session, group);
        return status::fail;
    }
    if (held->group) ob_remove_group(session, held->group);
    replace(session, *held, group, load_full, stage::read);
    held->source_value = source_value;
    std::uint32_t result = load(session, *held, lock_state, true);
    return result == group_ok && held->group == group ? status::ok : status::fail;
}
