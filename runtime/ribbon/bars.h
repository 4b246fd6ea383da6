#pragma once

#include "gui/ribbon.h"
#include "objmgr/objects.h"

namespace ribbon {

// The bar behind a ribbon bar's object, with or without a window; null when it has none. Code that goes on
// after an event holds it.
std::shared_ptr<gui::ribbon::bar> bar_of(COB_THIS* session, OB_OBJECT* object);
// The items of the session's bar to which the handle belongs; null when no item has it.
gui::ribbon::items* items_with(COB_THIS* session, int handle);

}  // namespace ribbon
