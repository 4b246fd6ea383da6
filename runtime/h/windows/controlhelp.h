// Help for a control, as the window layer shows it.
#pragma once

#include "objmgr/session.h"

// Pops up the topic of a help file beside the control; a text that names no such file is shown itself. False
// when the object has no window, or none of the session is the active one.
bool FN_ShowControlHelp(COB_THIS* session, OB_OBJECT* control, const char16_t* file, std::int32_t context);
