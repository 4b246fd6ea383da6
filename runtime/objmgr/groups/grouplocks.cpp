// Locks on the groups of a session. The development tools lock what they work on: groups that are not locked
// may be unloaded at any time.
#include "groups.h"
#include "groupusers.h"
#include "objmgr/attachments.h"
#include "objmgr/classes.h"
#include "objmgr/editing.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/tracecategories.h"
#include "objmgr/variables.h"
#include "systemtypes/base.h"

namespace {

void trace_id(COB_THIS* session, std::uint16_t group_id) {
    trace_line(session, trace::groups, "Group ID : %d\n", std::uint32_t{group_id});
}

bool is_locked(const ob_group_slot& slot) {
    return slot.lock_state == lock_read || slot.lock_state == lock_write;
}

ob_flag in_state(COB_THIS* session, std::uint16_t group_id, const char* line, bool (*test)(std::uint32_t)) {
    trace_line(session, trace::general, line, std::uint32_t{group_id});
    const ob_group_slot* slot = objmgr::slot_of(session, group_id);
    return slot && slot->entry_name && test(slot->lock_state);
}

ob_flag lock_for_reading(ob_group_slot* slot, bool also_written) {
    if (!slot) return 0;
    if (slot->lock_state == lock_none) {
        slot->lock_state = lock_read;
        slot->lock_count = 1;
        return 1;
    }
    if (slot->lock_state != lock_read && !(also_written && slot->lock_state == lock_write)) return 0;
    ++slot->lock_count;
    return 1;
}

ob_flag unlock_reading(ob_group_slot& slot) {
    if (--slot.lock_count == 0) slot.lock_state = lock_none;
    return 1;
}

// Looks for a locked group whose main class is an ancestor of the given group's, or descends from it.
ob_flag is_relative_locked(COB_THIS* session, std::uint16_t group_id, std::uint32_t mode, bool ancestors) {
    ob_group* given = find_group(session, group_id);
    ob_class_id given_class = objmgr::main_class(session, given);
    if (given_class == no_class) return 0;
    std::uint32_t wanted = mode == u'R' ? lock_read : lock_write;
    for (std::uint32_t id = 0; id < session->group_table_size; ++id) {
        const ob_group_slot& slot = session->group_table[id];
        if (!slot.reference || slot.lock_state != wanted || id == group_id) continue;
        ob_group* other = find_group(session, static_cast<std::uint16_t>(id));
        ob_class_id other_class = objmgr::main_class(session, other);
        if (other_class == no_class) continue;
        std::uint32_t status = 0;
        if (ancestors ? ob_is_an_ancestor(session, given, given_class, other, other_class, &status)
                      : ob_is_an_ancestor(session, other, other_class, given, given_class, &status))
            return 1;
    }
    return 0;
}

}  // namespace

ob_flag ob_lock_group(COB_THIS* session, std::uint16_t group_id, std::uint32_t write) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_lock_group");
    trace_id(session, group_id);
    ob_group_slot* slot = objmgr::slot_of(session, group_id);
    if (!write) return lock_for_reading(slot, false);
    if (!slot || slot->lock_state != lock_none) return 0;
    slot->lock_state = lock_write;
    return 1;
}

ob_flag ob_lock_group_readwrite(COB_THIS* session, std::uint16_t group_id) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_lock_group_readwrite");
    trace_id(session, group_id);
    return lock_for_reading(objmgr::slot_of(session, group_id), true);
}

ob_flag ob_unlock_group(COB_THIS* session, std::uint16_t group_id) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_unlock_group");
    trace_id(session, group_id);
    ob_group_slot* slot = objmgr::slot_of(session, group_id);
    if (!slot || !is_locked(*slot)) return 0;
    if (slot->lock_state == lock_read) return unlock_reading(*slot);
    // Read locks that were taken meanwhile stay.
    slot->lock_state = slot->lock_count ? lock_read : lock_none;
    return slot->lock_count == 0;
}

ob_flag ob_unlock_group_readlock(COB_THIS* session, std::uint16_t group_id) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_unlock_group_readlock");
    trace_id(session, group_id);
    ob_group_slot* slot = objmgr::slot_of(session, group_id);
    if (!slot || !is_locked(*slot) || !slot->lock_count) return 0;
    if (slot->lock_state == lock_read) return unlock_reading(*slot);
    --slot->lock_count;
    return 1;
}

ob_flag ob_is_group_locked(COB_THIS* session, std::uint16_t group_id) {
    return in_state(session, group_id, "In ob_is_group_locked, ID : %d\n",
                    [](std::uint32_t state) { return state == lock_read || state == lock_write; });
}

ob_flag ob_is_group_write_locked(COB_THIS* session, std::uint16_t group_id) {
    return in_state(session, group_id, "In ob_is_group_write_locked, ID : %d\n",
                    [](std::uint32_t state) { return state == lock_write; });
}

ob_flag ob_is_group_unlocked(COB_THIS* session, std::uint16_t group_id) {
    return in_state(session, group_id, "In ob_is_group_unlocked, ID : %d\n",
                    [](std::uint32_t state) { return state == lock_none; });
}

std::uint32_t ob_get_group_lock_count(COB_THIS* session) {
    trace_line(session, trace::general, "In ob_get_group_lock_count\n");
    return static_cast<std::uint32_t>(
        std::count_if(session->group_table, session->group_table + session->group_table_size,
                      [](const ob_group_slot& slot) { return slot.reference && is_locked(slot); }));
}

ob_flag ob_is_any_group_locked(COB_THIS* session) {
    trace_line(session, trace::general, "In ob_is_any_group_locked\n");
    return std::any_of(session->group_table, session->group_table + session->group_table_size,
                       [](const ob_group_slot& slot) { return slot.reference && is_locked(slot); });
}

ob_flag ob_is_ancestor_locked(COB_THIS* session, std::uint16_t group_id, std::uint32_t mode) {
    trace_line(session, trace::general, "In ob_is_ancestor_locked\n");
    return is_relative_locked(session, group_id, mode, true);
}

ob_flag ob_is_descendent_locked(COB_THIS* session, std::uint16_t group_id, std::uint32_t mode) {
    trace_line(session, trace::general, "In ob_is_descendent_locked\n");
    return is_relative_locked(session, group_id, mode, false);
}

namespace {

// The unlocked groups of which the session holds a reference or shared variables.
std::vector<std::uint16_t> unlocked_groups(COB_THIS* session) {
    std::vector<std::uint16_t> unlocked;
    objmgr::session_lock lock(session);
    for (std::uint32_t id = 0; id < session->group_table_size; ++id) {
        const ob_group_slot& slot = session->group_table[id];
        if (slot.lock_state == lock_none && (slot.reference || slot.shared_variables))
            unlocked.push_back(static_cast<std::uint16_t>(id));
    }
    return unlocked;
}

// No lock is held meanwhile, since the destructors of the groups' objects may run scripts.
void clear(COB_THIS* session, const std::vector<std::uint16_t>& groups) {
    for (std::uint16_t id : groups) {
        ob_group_slot& slot = session->group_table[id];
        if (slot.reference && slot.reference->group)
            ob_remove_group(session, slot.reference->group);
        else
            objmgr::free_shared_variables(session, slot);
    }
}

}  // namespace

void ob_clear_unlocked_groups(COB_THIS* session) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_clear_unlocked_groups");
    objmgr::destroy_instances(session, false);
    clear(session, unlocked_groups(session));
    if (objmgr::group_users* users = objmgr::users_kept_by(session)) users->forget();
}

void objmgr::clear_users_of(COB_THIS* session, const char16_t* entry) {
    if (system_type_of(entry) == system_type::application::id) return ob_clear_unlocked_groups(session);
    clear(session, session->attached->get<group_users>().find(session, name_part(entry)));
}

void ob_clear_all_other_unlocked_groups(COB_THIS* session, std::uint16_t group_id) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_clear_all_other_unlocked_groups");
    trace_id(session, group_id);
    bool locked_here = ob_is_group_unlocked(session, group_id) && ob_lock_group(session, group_id, 0);
    ob_clear_unlocked_groups(session);
    if (locked_here) ob_unlock_group(session, group_id);
}

namespace {

// Gives the group's variables the values that they had when it was loaded.
void restore_variables(COB_THIS* session, std::uint16_t group_id) {
    ob_group_slot& slot = session->group_table[group_id];
    ob_group* group = slot.reference ? slot.reference->group.load() : nullptr;
    if (!group || !group->copied || !is_locked(slot)) return;
    objmgr::free_shared_variables(session, slot);
    ob_copy_shared_symbols(session, group, false);
}

void clear_entry_points(ob_group* group) {
    for (const ob_class_entry* record : *group->types->descriptors) {
        if (!record->header->is_in_use() || !record->ext || !record->prototype_slots) continue;
        for (std::uint32_t each = 0; each < record->ext->prototype_count; ++each)
            record->prototype_slots[each].entry_point = nullptr;
    }
    engine::release_bound_entries(group);
}

}  // namespace

void ob_reset_locked_groups(COB_THIS* session) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_reset_locked_groups");
    objmgr::destroy_instances(session, true);
    for (std::uint32_t id = session->group_table_size; id-- > 0;) {
        OB_GroupReference* reference = session->group_table[id].reference;
        if (!reference || !reference->group) continue;
        ob_destroy_group_instances(session, reference->group);
        restore_variables(session, static_cast<std::uint16_t>(id));
    }
    // Native libraries may be rebuilt between runs. Groups that other sessions use keep their entry points.
    for (std::uint32_t id = 0; session->development_env && id < session->group_table_size; ++id) {
        OB_GroupReference* reference = session->group_table[id].reference;
        ob_group* group = reference && reference->count == 1 ? reference->group.load() : nullptr;
        if (group && group->holders == 1) clear_entry_points(group);
    }
}

ob_flag ob_init_locked_groups(COB_THIS* session) {
    shr::trace_scope trace(session->trace, trace::groups, "ob_init_locked_groups");
    bool initialise = session->run_mode != mode_build && session->run_mode != mode_import &&
                      session->run_mode != mode_symbols && session->runtime_flag == 1;
    for (std::uint32_t id = 0; initialise && id < session->group_table_size; ++id) {
        const ob_group_slot& slot = session->group_table[id];
        if (slot.reference && is_locked(slot) && slot.reference->group)
            ob_init_group_vars(session, slot.reference->group);
    }
    return 1;
}
