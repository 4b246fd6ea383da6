// The layer of controls, as the window layer sees it.
#pragma once

#include "objmgr/session.h"
#include "win/message.h"

// True when a control took the message.
bool FN_OlePreTranslateMessage(COB_THIS* session, const MSG* message);
