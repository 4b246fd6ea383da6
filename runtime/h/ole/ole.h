// The layer of controls and automation, as the engine and the window layer see it.
#pragma once

#include "objmgr/session.h"
#include "win/message.h"

// The text of an automation object's default property, a new cell; null, and a negative answer, without one.
std::int32_t OVOLE_GetDefaultValueString(COB_THIS* session, OB_OBJECT* object, char16_t** text);
// True when a control took the message.
bool FN_OlePreTranslateMessage(COB_THIS* session, const MSG* message);
