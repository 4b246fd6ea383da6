#pragma once

#include "objmgr/session.h"

namespace engine {
// Code that is forgotten (engine::forget_code) while routines run in it is kept until no script runs. One
// that runs for long lets go of what nobody runs in any more here; no other function of the engine may be at
// work.
void drop_forgotten_code(COB_THIS* session);
}  // namespace engine
