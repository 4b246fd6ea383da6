// Groups in memory that get another name, another library or other contents.
#include "objmgr/editing.h"

#include "groups.h"
#include "groupusers.h"
#include "objmgr/classes.h"
#include "objmgr/companions.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/sourcetexts.h"
#include "objmgr/tracecategories.h"
#include "sessiongroups.h"

using namespace objmgr;

namespace {

// Whether the main class of group has that of other as an ancestor. If either group lacks a main
// class, the answer is false.
bool descends_from(COB_THIS* session, ob_group* group, ob_group* other) {
    ob_class_id main = main_class(session, group), ancestor = main_class(session, other);
    std::uint32_t status;
    return main != no_class && ancestor != no_class &&
           ob_is_an_ancestor(session, group, main, other, ancestor, &status);
}

ob_flag compile(COB_THIS* session, std::uint16_t group_id, ob_group* group) {
    stored_place place = place_of_entry(session, group);
    // Starts as a failure, so a compilation that ends without setting the status is not taken for
    // a success.
    std::uint32_t status = group_not_opened;
    std::uint32_t result =
        ob_compile_entry_ok(session, place.library.c_str(), place.entry.c_str(), group, &status);
    // Without a result the group keeps the source texts that it has.
    if (result) session->group_table[group_id].compile_result = result;
    // Stored on success too, so last_status tells of this compilation and not of an earlier one.
    // Success is judged by the status, not by the result.
    session->last_status = status;
    return status == 0;
}

// Drops the group's runtime classes: their ancestors may have gone while the group was set aside.
void forget_runtime_classes(ob_group* group) {
    for (ob_class_entry* record : *group->types->descriptors) record->runtime_class = nullptr;
}

}  // namespace

// Makes room for group under the given library and entry. A free place, or one that the group
// itself has, needs nothing. Another group there is cleared from the table, unless group descends
// from it: clearing it would take away an ancestor that group still needs, so the answer is false
// and nothing has changed.
bool objmgr::clear_place(COB_THIS* session, ob_group* group, const char16_t* library, const char16_t* entry) {
    ob_index there = ob_find_group_id_in_lib(session, library, entry);
    if (there == no_index || there == group->id) return true;
    if (descends_from(session, group, find_group(session, there))) return false;
    ob_clear_group_slot(session, session->group_table, there);
    return true;
}

// The name is held in three places, which must agree: the reference, the group and the slot. The
// group's text is allocated in the group's own subpool, the slot's in that of the session's list,
// so neither depends on the other's memory.
void objmgr::rename_entry(COB_THIS* session, ob_group* group, const char16_t* entry) {
    ob_group_slot& slot = session->group_table[group->id];
    slot.reference->rename(entry);
    group->entry_name = shr_heap_strdup(session->heap, entry, group->subpool);
    if (group_users* users = users_kept_by(session)) {
        users->has_left(group->id);
        users->has_changed(group->id);
    }
    session_lock lock(session);
    // The new text is in the slot before the old one is freed, so the slot at no time points to
    // freed memory.
    shr_heap_free(session->heap, std::exchange(slot.entry_name,
                                               shr_heap_strdup(session->heap, entry, session->list_subpool)));
}

ob_flag ob_move_group(COB_THIS* session, std::uint16_t group_id, const char16_t* library) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_move_group");
    trace_line(session, trace::groups, "Group ID: %d  TO: %s\n", std::uint32_t{group_id}, library);
    ob_group_slot* slot = slot_of(session, group_id);
    if (!slot || !slot->entry_name) return 0;
    // A move to the library where the group already is succeeds without touching anything.
    if (slot->library && shr_text_same_name(slot->library->name, library)) return 1;
    // A slot whose group is not in memory can be moved as well; then there is no group to make
    // room for.
    if (ob_group* group = find_group(session, group_id)) {
        if (!clear_place(session, group, library, slot->entry_name)) return 0;
        keep_place_of_entry(session, group, group);
    }
    // Fetched anew, because clear_place may have changed the table since the first look.
    slot = slot_of(session, group_id);
    if (slot->reference) session->group_loader->moveGroup(*slot->reference, library);
    // The old library's list has to lose the id while the slot still points to that library; only
    // then is the pointer cleared and the slot named for the new one.
    if (slot->library) ob_liblist_remove_group_id(session, slot->library, group_id);
    slot->library = nullptr;
    // Success means that the slot has a library again.
    return name_slot(session, group_id, slot->entry_name, library)->library != nullptr;
}

ob_flag ob_rename_group(COB_THIS* session, std::uint16_t group_id, const char16_t* new_name) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_rename_group");
    ob_group* group = find_group(session, group_id);
    if (!group) return 0;
    trace_line(session, trace::groups, "Old Group : %s, New Group : %s\n", group->name(), new_name);
    const ob_group_slot& slot = session->group_table[group_id];
    std::u16string entry = renamed_entry(slot.entry_name, new_name);
    // The order matters: name_group changes the group, so it runs only once the place is known to
    // be free. Either failure is reported as group_not_created.
    if (!clear_place(session, group, slot.library->name, entry.c_str()) ||
        !name_group(session, group, new_name)) {
        session->last_status = group_not_created;
        return 0;
    }
    // Called while the slot still has the old entry name, which rename_entry replaces.
    keep_place_of_entry(session, group, group);
    rename_entry(session, group, entry.c_str());
    return 1;
}

ob_flag ob_replace_group(COB_THIS* session, std::uint16_t group_id, ob_group* group) {
    shr::trace_scope trace(session->trace, trace::general, "ob_replace_group");
    const ob_group_slot* slot = slot_of(session, group_id);
    // A group that already has holders is refused, as is an id whose slot has no reference to put
    // the new group in place of.
    if (!slot || !slot->reference || group->holders) return 0;
    // Copies, so that the names given to registerGroup stay valid whatever it does to the slot.
    // Lock state and compile result are carried over to the new group.
    std::u16string entry = slot->entry_name, library = slot->library->name;
    return session->group_loader->registerGroup(
               session, group,
               {library.c_str(), entry.c_str(), slot->lock_state, load_full, slot->compile_result}) >= 0;
}

// Takes the group out of the session and keeps it aside, unchanged even if other sessions use it.
void ob_save_working_group(COB_THIS* session, std::uint16_t group_id) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_save_working_group");
    ob_group* group = find_group(session, group_id);
    if (!group) return;
    trace_line(session, trace::groups, "Group : %s\n", group->name());
    // Only one group is kept aside at a time; an earlier one is let go to make room.
    if (session->groups->working) let_go(session, session->groups->working);
    // This hold must be counted before ob_remove_group below, so that the group outlives its
    // removal from the session.
    ++group->holders;
    session->groups->working = group;
    session->group_table[group_id].reference->retention = lock_none;
    ob_remove_group(session, group);
}

void ob_delete_working_group(COB_THIS* session) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_delete_working_group");
    // The field is emptied before the group is let go, so the session does not keep a pointer to a
    // group it no longer holds. With nothing set aside, nothing happens.
    if (ob_group* group = std::exchange(session->groups->working, nullptr)) {
        trace_line(session, trace::groups, "Group : %s\n", group->name());
        let_go(session, group);
    }
}

void ob_restore_working_group(COB_THIS* session, std::uint16_t group_id) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_restore_working_group");
    ob_group* group = session->groups->working;
    ob_group_slot* slot = slot_of(session, group_id);
    // Without a named slot in a library there is no place to go back to; the group then stays
    // aside.
    if (!group || !slot || !slot->entry_name || !slot->library) return;
    trace_line(session, trace::groups, "Group : %s\n", group->name());
    std::u16string entry = slot->entry_name, library = slot->library->name;
    // A count of 1 is the hold taken when the group was set aside. With more, others still use the
    // group, and its runtime classes are left alone.
    if (group->holders == 1) forget_runtime_classes(group);
    if (session->group_loader->registerGroup(
            session, group,
            {library.c_str(), entry.c_str(), slot->lock_state, load_full, has_source_texts(group)}) < 0)
        return;
    // Otherwise the edits would be lost when the last session leaves the group.
    session->group_table[group_id].reference->retention = lock_kept;
    // Reached only after registration has succeeded, so a failed attempt leaves the group aside
    // for another try. The hold from saving is given up last and thus covers the whole
    // registration.
    session->groups->working = nullptr;
    let_go(session, group);
}

ob_flag ob_load_group_source(COB_THIS* session, std::uint16_t group_id) {
    ob_group* group = find_group(session, group_id);
    if (!group) return 0;
    // A compile result other than 0 is taken as source already loaded, and nothing is compiled
    // again. ob_recompile_group_scripts compiles regardless of it.
    return session->group_table[group_id].compile_result || compile(session, group_id, group);
}

ob_flag ob_recompile_group_scripts(COB_THIS* session, std::uint16_t group_id) {
    ob_group* group = find_group(session, group_id);
    // A group that is not in memory counts as success here, whereas ob_load_group_source returns 0
    // for it.
    return !group || compile(session, group_id, group);
}
