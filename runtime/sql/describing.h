// What passes between a description area and the database.
#pragma once

#include "command.h"

// The area's input values, which stay its own. A value that it lacks is null.
std::vector<value_record> rtdb_build_descriptor_inputs(COB_THIS* session, OB_OBJECT* area);
namespace sql {
// Takes a row into the area's outputs, each column in the type that the database tells. Runs no script.
shr::db::outcome fetch_described(COB_THIS* session, OB_OBJECT* area, shr::db::statement& from,
                                 std::vector<shr::db::value>& row, shr::db::direction where);
}  // namespace sql
