// The objects of a group in one session: an array in the group's slot, with free elements chained through it.
#pragma once

#include "objects.h"

namespace objmgr {

// False when memory runs out. An object of a group that no loader holds has no list.
bool join_instance_list(COB_THIS* session, OB_OBJECT_WITH_FIELDS* object);
void leave_instance_list(COB_THIS* session, OB_OBJECT_WITH_FIELDS* object);

}  // namespace objmgr
