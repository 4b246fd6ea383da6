// Operations whose subsystems are not built yet. Each answers as it does when it fails or finds nothing.

#include "app/app.h"
#include "app/rtdata.h"
#include "engine/engine.h"
#include "objmgr/calls.h"
#include "objmgr/loader.h"
#include "objmgr/objects.h"
#include "ole/ole.h"
#include "values/assign.h"
#include "windows/windows.h"

// app.h
void FN_MailSetState(std::uint32_t) {}

// ole.h
bool FN_OlePreTranslateMessage(COB_THIS*, const MSG*) { return false; }
