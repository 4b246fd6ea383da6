#pragma once

#include "objmgr/linker.h"

// Asks the compiler library, which has none for this machine: that is listed as an error, and the
// answer is 0.
ob_flag ob_generate_machine_code(COB_THIS* session, OB_BUILD_REQUEST* request);
