// The layer of controls and automation, as the engine and the window layer see it.
#pragma once

#include "session.h"
#include "win/message.h"

std::uint32_t OVROI_ProcessAttach(HMODULE module);
void OVROI_ProcessDetach();
// True when a control took the message.
bool FN_OlePreTranslateMessage(COB_THIS* session, const MSG* message);
