// Which table a variable stands in.
#pragma once

#include "groups/groups.h"
#include "objmgr/calls.h"
#include "objmgr/loader.h"

namespace objmgr {

// Variables of the current routine; null when there is none.
inline ob_looksym* local_table(const COB_THIS* session) {
    const ob_routine_instance* routine = session->current_routine_instance;
    return routine ? &routine->locals->locals : nullptr;
}

// Returns the session's own table of a group's variables, or the group's before the session has entered it.
inline ob_looksym* shared_table(COB_THIS* session, ob_group* group) {
    const ob_group_slot* slot = slot_of(session, group->id);
    bool is_entered = slot && slot->shared_variables && slot->reference && slot->reference->group == group;
    return is_entered ? slot->shared_variables : &group->shared_variables;
}

inline ob_looksym* local_or_shared_table(COB_THIS* session, ob_group* group) {
    ob_looksym* locals = local_table(session);
    return locals ? locals : shared_table(session, group);
}

// Returns the value of a variable, or null. Values of the current routine's variables lie on the stack.
inline value_record* value_in(const COB_THIS* session, ob_looksym* table, std::uint16_t index) {
    ob_lookup_entry* entry = table ? table->entry(index) : nullptr;
    if (!entry) return nullptr;
    return table == local_table(session) ? session->current_routine_instance->variable(index) : &entry->value;
}

}  // namespace objmgr
