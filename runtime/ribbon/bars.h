#pragma once

#include "gui/ribbon.h"
#include "objmgr/objects.h"

namespace ribbon {

// Returns the bar of a ribbon bar's object, which may have no window; null when the object has no bar. Code
// that uses the bar after an event must keep the pointer.
std::shared_ptr<gui::ribbon::bar> bar_of(COB_THIS* session, OB_OBJECT* object);
// Returns the items of that ribbon bar of the session to which the handle belongs; null when there is none.
gui::ribbon::items* items_with(COB_THIS* session, int handle);

}  // namespace ribbon
