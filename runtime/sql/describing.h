// Moves values between a description area and the database.
#pragma once

#include "command.h"

// Returns the area's input values, which the area goes on owning. A missing value is null.
std::vector<value_record> rtdb_build_descriptor_inputs(COB_THIS* session, OB_OBJECT* area);
namespace sql {
// Fetches a row into the area's outputs, each column in the type that the database names. Runs no script.
shr::db::outcome fetch_described(COB_THIS* session, OB_OBJECT* area, shr::db::statement& from,
                                 std::vector<shr::db::value>& row, shr::db::direction where);
}  // namespace sql
