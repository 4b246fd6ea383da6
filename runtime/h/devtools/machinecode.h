#pragma once

#include "objmgr/linker.h"

// The compiler library has no machine code for this machine: adds an error to the request and returns 0.
ob_flag ob_generate_machine_code(COB_THIS* session, OB_BUILD_REQUEST* request);
