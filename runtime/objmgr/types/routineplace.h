// Prototypes with the texts that their records refer to, and the routines behind the slots of a class.
#pragma once

#include "classplace.h"
#include "objmgr/prototypes.h"
#include "tables/poolindex.h"

namespace objmgr {

// Whether a routine of this kind has an external name.
inline bool names_library(std::uint16_t kind) {
    return kind == routine_external || kind == routine_system || kind == routine_extension;
}
// The routine that implements a slot, by its class and its place there.
struct slot_routine {
    class_place place = no_place;
    ob_class_entry* record = nullptr;
    std::uint16_t index = no_index;

    explicit operator bool() const { return record; }
    ob_prototype& prototype() const { return record->prototypes[index]; }
    ob_prototype_slot* slot() const { return record->prototype_slots + index; }
};

inline slot_routine routine_behind(COB_THIS* session, const ob_vtable_entry& entry) {
    if (entry.is_empty()) return {};
    class_place place{find_group(session, entry.group_id), entry.class_id};
    ob_class_entry* record = place.record();
    if (!record || !record->ext || entry.prototype >= record->ext->prototype_count) return {};
    return {place, record, entry.prototype};
}

// The routine of a resolved class; none when it has no such slot.
inline slot_routine routine_at(COB_THIS* session, const class_place& place, std::uint16_t slot) {
    const ob_class_entry* record = place.record();
    bool has_slot = record && record->ext && record->vtable && slot < record->ext->vtable_count;
    return has_slot ? routine_behind(session, record->vtable[slot]) : slot_routine();
}
// Returns the highest ancestor that has the slot, or the class itself.
class_place introducing_class(COB_THIS* session, const class_place& place, std::uint16_t slot);

// Returns the index of slots by name, which the first call makes. Null when memory runs out, or when the
// class has no virtual table.
const ob_pool_index* slot_names(COB_THIS* session, ob_group* group, ob_class_entry* record);
void forget_slot_names(COB_THIS* session, ob_class_entry* record);

// Calls take() for the routines of that name, functions and events, in the order of their slots, until it
// returns true. The class must live in the group.
template <typename Take>
bool find_routine_named(COB_THIS* session, ob_group* group, ob_class_entry* record, const char16_t* name,
                        Take take) {
    auto takes = [&](std::uint32_t slot) {
        slot_routine routine = routine_behind(session, record->vtable[slot]);
        return routine && same_name(plain_name(routine.place.group, routine.prototype()), name) &&
               take(static_cast<std::uint16_t>(slot), routine);
    };
    if (!record || !record->vtable) return false;
    if (const ob_pool_index* names = slot_names(session, group, record)) {
        const pool_node* node = names->find(hash_name(name));
        while (node && !takes(node->index)) node = names->find_next(node);
        return node;
    }
    std::uint32_t slot = 0;
    while (slot < record->ext->vtable_count && !takes(slot)) ++slot;
    return slot < record->ext->vtable_count;
}

// Finds an event that the class itself declares, with or without a script.
ob_index find_own_event(COB_THIS* session, const ob_group* group, ob_class_entry* record,
                        const char16_t* name);

// Appends to the session's table; null when there is no room.
ob_prototype* add_prototype(COB_THIS* session, const ob_prototype& record);

}  // namespace objmgr
