// How a thread begins and ends its use of OLE, for native libraries.
//
// A status is 0, or has a code in its upper 16 bits. After a failure the code is negative, and the lower 16
// bits are -99.
#pragma once

#include <cstdint>

#include "export.h"
#include "hostwindows.h"

// Begins the use on the calling thread, or counts one more user. Call OVROI_Term for each call.
OV_EXPORT_RESULT std::uint32_t OVROI_Init();
// Ends one use. The upper 16 bits of the result are the number of users that are left, the lower ones 99.
OV_EXPORT std::uint32_t OVROI_Term();
// Returns how many storages and objects of other components the thread holds.
OV_EXPORT std::uint32_t OVROI_GetActiveObjectCount();

// Shows the text of a status over the window, unless a server runs without a user. Returns 1 for a failure.
OV_EXPORT std::uint32_t OVROI_ErrorMessage(HWND owner, std::uint32_t status);
// Whether a server has loaded the runtime, so that no user could answer a dialog.
OV_EXPORT std::uint32_t OVROI_IsNonInteractiveHost();
