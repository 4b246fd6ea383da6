// Ended objects that are used again.
//
// Most objects of a program are structures that soon end. A plain one is then kept with its cells, and the
// next object of its class is made by assigning to it. A spare object stays in its group's list as one that
// has ended. Each class has a place in the session's table; where two share one, only objects of the first
// are kept.
#pragma once

#include "objectsbeingmade.h"
#include "objmgr/lifetimes.h"
#include "objmgr/objects.h"

namespace objmgr {

inline ob_spare_objects& place_of_spares(COB_THIS* session, const OB_RUNTIME_CLASS* its_class) {
    constexpr std::size_t distance = 64;  // bytes between the records of two classes, at least
    auto& all = session->lifetimes->spares;
    return all[reinterpret_cast<std::uintptr_t>(its_class) / distance % std::size(all)];
}

// Returns a spare object, whose fields have their last values; null when there is none.
inline OB_OBJECT_LOCAL* take_spare(COB_THIS* session, const OB_RUNTIME_CLASS* its_class) {
    ob_spare_objects& spares = place_of_spares(session, its_class);
    OB_OBJECT_LOCAL* taken = spares.last;
    if (!taken || spares.its_class != its_class) return nullptr;
    spares.last = taken->next_ending;
    --spares.count;
    taken->phase = OB_OBJECT_LOCAL::life::alive;
    taken->used = session->gc_running == collection_sweeps;
    return taken;
}

// Keeps an object that has no holders, and whose end runs no script, to be used again. Returns false when it
// must be freed.
bool keep_spare(OB_OBJECT_LOCAL* object);

// Frees an object of which only the first fields have been written.
void free_object(OB_OBJECT_LOCAL* object, std::uint32_t written_fields);

// Returns a plain copy of the object. Null when a script might notice, or when plain copying can't do it.
OB_OBJECT* copy_unseen(const OB_OBJECT_LOCAL& object);

// Frees the spare objects. Call it before the objects of a group are listed.
void free_spares(COB_THIS* session);

}  // namespace objmgr
