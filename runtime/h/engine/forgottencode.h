#pragma once

#include "objmgr/session.h"

namespace engine {
// Code that is forgotten (engine::forget_code) while routines run in it is kept until no script runs. A
// script that runs for long calls this to free the code in which no routine runs any more; no other function
// of the engine may be at work.
void drop_forgotten_code(COB_THIS* session);
}  // namespace engine
