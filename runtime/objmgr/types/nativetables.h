// The functions of machine-code applications.
#pragma once

#include "objmgr/group.h"

namespace objmgr {

// Gives the classes of a group their functions, when the session runs a machine-code application. A library
// or entry point that is missing raises a runtime error; the classes then have none.
void bind_native_tables(COB_THIS* session, ob_group* group, const char16_t* entry, const char16_t* library);

}  // namespace objmgr
