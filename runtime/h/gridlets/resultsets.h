// Tabular results behind objects of the class resultset.
#pragma once

#include "objmgr/objects.h"
#include "resultset.h"

// Null for none; it stays the object's.
IOV_ResultSet* ob_result_set_of(COB_THIS* session, OB_OBJECT* object);
// A new object that holds the result. Null when it can't be made.
OB_OBJECT* ob_make_result_set(COB_THIS* session, IOV_ResultSet* result);
