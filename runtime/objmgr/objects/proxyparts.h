// What the proxies of other sessions' objects and those of extensions have in common.
#pragma once

#include "objmgr/objects.h"

namespace objmgr {

// Whether a proxy may pass the object on as an argument.
bool may_travel(COB_THIS* session, OB_OBJECT* object);

}  // namespace objmgr
