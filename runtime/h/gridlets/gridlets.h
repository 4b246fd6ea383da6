// Gridlets as scripts have them: controls, data stores and children. The engine does their work; its library
// is loaded when a program first uses one.
#pragma once

#include "gridlet.h"
#include "objmgr/objects.h"
#include "win/types.h"

// The window of a control; null for none.
OV_EXPORT HWND FN_GTGetHandle(COB_THIS* session, OB_OBJECT* object);

namespace gridlets {
// Returns the Gridlet engine. Null when its library can't be loaded; the next call tries again.
gridlet::external_functions* load_engine();
// Returns the object's Gridlet; null when there is none, and for objects of other classes. Controls and data
// stores get one when it is first asked for; without the engine that is a runtime error.
std::shared_ptr<gridlet::semantic_functions> find(COB_THIS* session, OB_OBJECT* object);
// The number of the object's Gridlet in the engine; 0 for none.
gridlet::number find_number(COB_THIS* session, OB_OBJECT* object);

// The session's Gridlets let go of a connection that ends.
void connection_ends(COB_THIS* session, const shr::db::connection& ended);

// Sets the answer of the event that runs in the Gridlet, whatever its script returns. False when none runs.
[[nodiscard]] bool set_action_code(COB_THIS* session, OB_OBJECT* object, std::int32_t code);
}  // namespace gridlets
