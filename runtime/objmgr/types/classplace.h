// Where a class lives: its group and its id there. Steps from class to class lead across groups.
#pragma once

#include "objmgr/classes.h"
#include "objmgr/loader.h"
#include "typeslots.h"

namespace objmgr {

struct class_place {
    ob_group* group;
    ob_class_id id;

    bool operator==(const class_place&) const = default;
    explicit operator bool() const { return id != no_class; }
    ob_class_hndl handle() const { return class_handle(group ? group->id : no_index, id); }

    // Returns null when there is no such class. The place must be resolved.
    ob_class_entry* record() const {
        const ob_lookup_entry* entry = group && id != no_class ? group->type_entry(id) : nullptr;
        return entry ? record_of(group->types, *entry) : nullptr;
    }
    // The name by which the group knows the class.
    const char16_t* name() const {
        const ob_lookup_entry* entry = group && id != no_class ? group->type_entry(id) : nullptr;
        return entry ? group->types->type_names.name(*entry) : nullptr;
    }
};

inline constexpr class_place no_place{nullptr, no_class};

inline class_place place_of(COB_THIS* session, ob_class_hndl handle) {
    ob_class_id id = class_of(handle);
    return {find_group(session, is_system_class(id) ? session->system_typedef_group_id : group_of(handle)),
            id};
}

// Changes the place to the group that holds the class's record. Returns 0 if there is no such class.
inline std::uint32_t resolve(COB_THIS* session, class_place& place) {
    if (!place) return 0;
    return ob_class_indirect(session, &place.group, &place.id);
}

inline ob_class_entry* resolved_record(COB_THIS* session, class_place& place) {
    return resolve(session, place) == 1 ? place.record() : nullptr;
}

// The ancestor of a resolved class, resolved too; no_place when there is none or it can't be had.
inline class_place ancestor_of(COB_THIS* session, const class_place& place) {
    const ob_class_entry* record = place.record();
    if (!record || !record->ext || record->ext->ancestor == no_class) return no_place;
    class_place ancestor{place.group, record->ext->ancestor};
    return resolve(session, ancestor) == 1 ? ancestor : no_place;
}

// The main class of the group that the class lives in.
inline class_place primary_of(COB_THIS* session, class_place place) {
    place.id = ob_get_primary_class(session, &place.group, place.id);
    return place;
}

// Returns the first ancestor for which answer() is true. Damaged groups may have circles of ancestors.
template <typename Answer>
class_place find_ancestor(COB_THIS* session, class_place place, Answer answer) {
    for (std::uint32_t level = 0; level < deepest_ancestry; ++level) {
        place = ancestor_of(session, place);
        if (!place || answer(place)) return place;
    }
    return no_place;
}

}  // namespace objmgr
