// Ended objects that are used again.
//
// Most objects of a program are structures that soon end. A plain one waits then, with its cells, for the
// next one of its class: to be made takes no more than to be assigned to. It stays in its group's list, where
// it is an object that has ended. Each class has a place in the session's table; where two meet in one, only
// objects of the first are kept.
#pragma once

#include "objectsbeingmade.h"
#include "objmgr/lifetimes.h"
#include "objmgr/objects.h"

namespace objmgr {

inline ob_spare_objects& place_of_spares(COB_THIS* session, const OB_RUNTIME_CLASS* its_class) {
    constexpr std::size_t distance = 64;  // between the records of classes, at least
    auto& all = session->lifetimes->spares;
    return all[reinterpret_cast<std::uintptr_t>(its_class) / distance % std::size(all)];
}

// Null when there is none. Its fields have what they had at its end.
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

// Keeps an object that nothing names any more, and whose end runs no script, to be used again. False when it
// is to be freed.
bool keep_spare(OB_OBJECT_LOCAL* object);

// The same without a look at whether it may be used again. Only so many fields have been written.
void free_object(OB_OBJECT_LOCAL* object, std::uint32_t written_fields);

// A plain copy in place of a new object that would get the values. Null when a script might notice, or when
// it takes more than that.
OB_OBJECT* copy_unseen(const OB_OBJECT_LOCAL& object);

// Frees the spare objects before a list is made of those that a group has.
void free_spares(COB_THIS* session);

}  // namespace objmgr
