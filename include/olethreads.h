// The use that a thread makes of OLE, for native libraries.
//
// A status is 0, or has a code in its upper half: a negative one with -99 below it for a failure.
#pragma once

#include <cstdint>

#include "export.h"
#include "hostwindows.h"

// Begins the use on the calling thread, or counts one more user. Each needs its OVROI_Term.
OV_EXPORT_RESULT std::uint32_t OVROI_Init();
// The code is the number of users that are left, with 99 below it.
OV_EXPORT std::uint32_t OVROI_Term();
// Objects of other components that the thread holds, and storages.
OV_EXPORT std::uint32_t OVROI_GetActiveObjectCount();

// Shows the text of a status over the window, unless nobody is there to read it. 1 for a failure.
OV_EXPORT std::uint32_t OVROI_ErrorMessage(HWND owner, std::uint32_t status);
// Whether a server has loaded the runtime, where nobody could answer a dialog.
OV_EXPORT std::uint32_t OVROI_IsNonInteractiveHost();
