// The objects of a group in one session: an array in the group's slot, with free elements chained through it.
#pragma once

#include "objmgr/objects.h"

namespace objmgr {

// False when memory runs out. An object of a group that no loader holds has no list.
bool join_instance_list(COB_THIS* session, OB_OBJECT* object, const ob_group* group,
                        std::uint32_t& list_slot);
void leave_instance_list(COB_THIS* session, OB_OBJECT* object, const ob_group* group,
                         std::uint32_t& list_slot);

inline bool join_instance_list(COB_THIS* session, OB_OBJECT_WITH_FIELDS* object) {
    return join_instance_list(session, object, object->runtime_class->group, object->list_slot);
}
inline void leave_instance_list(COB_THIS* session, OB_OBJECT_WITH_FIELDS* object) {
    leave_instance_list(session, object, object->runtime_class->group, object->list_slot);
}

}  // namespace objmgr
