/*
 * Moves a session from its present loader to another while the group ids it uses keep their
 * meaning. Either fits accepts an existing loader whose entries match the session's table, or
 * prepare fills a new loader with the ids of the old one. Both gather counted references in
 * taken_, and finish puts these into the table and releases the old ones. On the way, share hands
 * group records to the other loader and notes them in shared_, whose links prepare and finish
 * adjust at their end. So finish must come last, on the loader that fits or prepare has worked on.
 */
#include "loadermove.h"

#include "engine/engine.h"
#include "groups.h"
#include "objmgr/librarylist.h"

namespace objmgr {

using stage = OB_GroupReference::stage;

// System classes are the same in every loader with the same first library, even before they are loaded.
bool loader_move::is_same(const OB_GroupLoader& loader, std::uint16_t id) const {
    const ob_group_slot& slot = session_->group_table[id];
    // An id without an entry name isn't in use by the session, so it can't clash.
    if (!slot.entry_name) return true;
    const OB_GroupReference* there = loader.reference_at(id);
    if (!there || !there->library || !slot.library ||
        !shr_text_same_name(there->entry_name, slot.entry_name) ||
        !shr_text_same_name(there->library->name.c_str(), slot.library->name))
        return false;
    if (!slot.reference) return true;
    // A group the session has loaded must be the same record there, not merely one of the same
    // name. The typedef group may also be absent, as share can then give it.
    return there->progress == stage::ready ? there->group == slot.reference->group
                                           : id == typedef_group_id && there->progress == stage::absent;
}

bool loader_move::fits(OB_GroupLoader& loader) {
    if (&loader == old_) return true;
    std::lock_guard lock(loader.lock_);
    // All ids are checked before the first count is taken, so a refusal leaves taken_ and the
    // counts as they were.
    for (std::uint32_t id = 0; id < session_->group_table_size; ++id)
        if (!is_same(loader, static_cast<std::uint16_t>(id))) return false;
    for (std::uint32_t id = 0; id < session_->group_table_size; ++id) {
        if (!session_->group_table[id].reference) continue;
        OB_GroupReference& mine = share(loader, *session_->group_table[id].reference);
        ++mine.count;
        taken_.push_back(&mine);
    }
    return true;
}

OB_GroupReference& loader_move::share(OB_GroupLoader& loader, const OB_GroupReference& theirs) {
    OB_GroupReference& mine = *loader.reference_at(theirs.id);
    // This also ends the recursion for an ancestor reached twice, so holders grows once per
    // loader.
    if (mine.progress != stage::absent || !theirs.group) return mine;
    ob_group* group = theirs.group;
    ++group->holders;
    mine.group = group;
    mine.state = theirs.state.load();
    mine.retention = theirs.retention;
    mine.source_value = theirs.source_value;
    mine.progress = stage::ready;
    if (mine.id == typedef_group_id) return mine;
    shared_.push_back(&mine);
    // Empty links mean that the group's own symbol table holds them. Two loaders can resolve the
    // same symbol differently, so a shared group needs a copy per loader.
    if (theirs.links.empty())
        mine.links.assign(group->symbols->entries, group->symbols->entries + group->symbols->count);
    else
        mine.links = theirs.links;
    for (const OB_GroupReference* ancestor : theirs.ancestors) {
        mine.ancestors.push_back(&share(loader, *ancestor));
        ++mine.ancestors.back()->count;
    }
    return mine;
}

// Unsets links into libraries that are no longer listed, so that they are searched again.
void loader_move::look_anew(const OB_GroupLoader& loader, OB_GroupReference& reference) {
    for (ob_glbsym_entry& link : reference.links) {
        if (link.is_declaration() || !link.is_resolved()) continue;
        const OB_GroupReference* target = loader.reference_at(link.group_id);
        if (!target || !target->library) link.set_resolved(false);
    }
}

void loader_move::prepare(OB_GroupLoader& loader) {
    if (!old_) return;
    ob_group_slot* table = session_->group_table;
    std::uint32_t size = session_->group_table_size;
    std::lock_guard lock(old_->lock_);
    // If the table names nothing but the typedef group, there are no ids to preserve.
    if (std::any_of(table, table + size, [table](const ob_group_slot& slot) {
            return slot.entry_name && &slot != table + typedef_group_id;
        })) {
        for (const auto& each : old_->references_) {
            if (!each || each->id == typedef_group_id) continue;
            // Stays null for a library that is no longer listed; the reference is made
            // nevertheless, so its id remains taken.
            ob_loader_library* library = nullptr;
            if (each->library &&
                ob_liblist_find_library(session_, each->library->name.c_str(), session_->liblist))
                library = loader.add_library(each->library->name.c_str());
            loader.make_reference(each->id, library, each->entry_name);
        }
        loader.next_id_ = old_->next_id_;
        for (const auto& each : old_->libraries_)
            if (ob_loader_library* library = loader.find_library(each->name.c_str()))
                library->kept = each->kept;
    }
    // Must follow the making of the references, because share dereferences what reference_at
    // returns.
    for (std::uint32_t id = 0; id < size; ++id) {
        if (!table[id].reference) continue;
        taken_.push_back(&share(loader, *table[id].reference));
        ++taken_.back()->count;
    }
    for (OB_GroupReference* each : shared_) look_anew(loader, *each);
}

void loader_move::finish(OB_GroupLoader& loader) {
    if (&loader == old_) return;
    engine::forget_code(session_);
    loader.AddRef();
    session_->group_loader = &loader;
    // The new reference is in the table before the old one is released. The old loader owns the
    // old references, so it is released after this loop.
    for (OB_GroupReference* each : taken_)
        std::exchange(session_->group_table[each->id].reference, each)->releaseGroup(session_);
    if (old_) old_->Release();

    // A group that is no longer shared with another loader keeps its links itself again.
    std::lock_guard lock(loader.lock_);
    for (OB_GroupReference* each : shared_) {
        ob_group* group = each->group;
        if (!group || each->count != 1 || group->holders != 1) continue;
        std::copy(each->links.begin(), each->links.end(), group->symbols->entries);
        // Empty links tell share to look in the group's symbol table again.
        each->links.clear();
    }
}

}  // namespace objmgr
