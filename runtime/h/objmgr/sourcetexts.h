// The source texts of a group lie with its types. Reading and writing a source entry walk the types in the
// same way.
#pragma once

#include "objmgr/group.h"

namespace objmgr {

// Calls `visit` for each type that the group declares, in the order of their names, until it returns false.
template <typename Visit>
bool for_each_declared_type(const ob_group* group, Visit visit) {
    const ob_looksym& names = group->types->type_names;
    const ob_type_descript* types = group->types->descriptors;
    for (std::uint32_t i = 0; const ob_lookup_entry* entry = names.entry(i); ++i) {
        auto record = static_cast<std::uint16_t>(entry->value.bits);
        if (!entry->is_declared() || entry->reference_kind() == 1 || record >= types->used) continue;
        if (!visit(*types->records[record])) return false;
    }
    return true;
}

// Calls `visit` for each routine that the class itself declares, in the order of their names, until it
// returns false. The second argument is null for a prototype without a routine.
template <typename Visit>
bool for_each_own_routine(ob_class_entry& record, Visit visit) {
    constexpr std::uint16_t routine_kind_bits = 0x3E;
    for (std::uint32_t i = 0; const ob_lookup_entry* entry = record.prototype_names.entry(i); ++i) {
        auto index = static_cast<std::uint16_t>(entry->value.bits);
        if (!entry->is_declared() || (entry->value.flags & routine_kind_bits) || !record.ext ||
            index >= record.ext->prototype_count)
            continue;
        const ob_prototype& prototype = record.prototypes[index];
        std::uint32_t inherited;
        if (!visit(prototype, ob_fetch_routine(&record, prototype.routine_id, &inherited))) return false;
    }
    return true;
}

// Whether the group holds any text of its source.
bool has_source_texts(const ob_group* group);
// Returns 2 when the text begins as the script of the routine does, 1 when only the name is the same, else 0.
std::uint32_t likeness_of_script(COB_THIS* session, ob_group* group, const ob_prototype& prototype,
                                 const char16_t* text);
bool is_structure(const ob_group* group, const ob_class_entry& record);

}  // namespace objmgr
