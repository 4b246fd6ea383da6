// The JSON package of scripts: an object whose members are read and written by their keys.
#pragma once

#include "objmgr/objects.h"
#include "shr/json.h"

namespace services {

// Returns the document of a package, whose root is always an object; null for other objects.
shr::json::document* package_of(COB_THIS* session, OB_OBJECT* object);

}  // namespace services
