// The Gridlets of controls, data stores and children. Their engine is loaded when a program first uses one.
#pragma once

#include "gridlet.h"
#include "objmgr/objects.h"
#include "win/types.h"

// Returns the window of a control; null for other objects.
OV_EXPORT HWND FN_GTGetHandle(COB_THIS* session, OB_OBJECT* object);

namespace gridlets {
// Returns null when the engine's library can't be loaded; the next call tries again.
gridlet::external_functions* load_engine();
// Returns the Gridlet of an object, or null. Controls and data stores get one when it is first asked for.
// When the engine can't be loaded, that is a runtime error.
std::shared_ptr<gridlet::semantic_functions> find(COB_THIS* session, OB_OBJECT* object);
// Returns the number of the object's Gridlet in the engine, or 0.
gridlet::number find_number(COB_THIS* session, OB_OBJECT* object);

// Makes the session's Gridlets forget a connection that ends.
void connection_ends(COB_THIS* session, const shr::db::connection& ended);

// Replaces the answer of the event that runs for the object. Returns false when none runs.
[[nodiscard]] bool set_action_code(COB_THIS* session, OB_OBJECT* object, std::int32_t code);
}  // namespace gridlets
