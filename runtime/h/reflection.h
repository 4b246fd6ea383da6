// What reflection keeps in a session.
#pragma once

#include "session.h"

void ob_free_reflection_sessions(COB_THIS* session);
