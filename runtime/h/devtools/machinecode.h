#pragma once

#include "objmgr/linker.h"

// Reports an error and returns 0, since the compiler library can't make code for this machine.
ob_flag ob_generate_machine_code(COB_THIS* session, OB_BUILD_REQUEST* request);
