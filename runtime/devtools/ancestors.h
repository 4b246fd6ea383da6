// The ancestors, by name, that the classes of a group have in other entries.
#pragma once

#include <vector>

#include "objmgr/group.h"

namespace devtools {

// Returns null for an ancestor in the group itself and for a system class.
inline const char16_t* foreign_ancestor(const ob_group* group, const ob_class_entry& record) {
    constexpr unsigned of_other_group = 1;
    if (!record.header->is_in_use() || !record.ext || !is_group_class(record.ext->ancestor)) return nullptr;
    const ob_lookup_entry* named = group->type_entry(record.ext->ancestor);
    if (!named || named->reference_kind() != of_other_group) return nullptr;
    return group->pool->text(group->symbols->entries[named->value.as_uint()].name_offset);
}

inline std::vector<const char16_t*> foreign_ancestors(const ob_group* group) {
    std::vector<const char16_t*> names;
    for (const ob_class_entry* record : *group->types->descriptors)
        if (const char16_t* name = foreign_ancestor(group, *record)) names.push_back(name);
    return names;
}

}  // namespace devtools
