#pragma once

#include "gui/ribbon.h"
#include "objmgr/objects.h"

namespace ribbon {

// That of a ribbon bar's object, with or without a window; null when it has none. Whoever goes on after an
// event holds it.
std::shared_ptr<gui::ribbon::bar> bar_of(COB_THIS* session, OB_OBJECT* object);
// Of which bar of the session an item is; null for a handle that nobody has.
gui::ribbon::items* items_with(COB_THIS* session, int handle);

}  // namespace ribbon
