// The runtime as an in-process server of components.
#pragma once

#include <cstdint>

#include "export.h"
#include "hostwindows.h"

struct GUID;

// Gives the factory of a class of the runtime, such as "Orvant.Application", or of a class whose entry in the
// registry names its libraries. `interface` is that of IUnknown or IClassFactory.
OV_EXPORT_RESULT std::int32_t DllGetClassObject(const GUID& id, const GUID& interface, void** factory);
// Returns 0 when no object or lock of this server is left; otherwise 1, and always 1 after a runtime has run.
OV_EXPORT std::int32_t DllCanUnloadNow();

// Add a lock of the server, or an object made by its factories, if `is_new`, else subtract one. Return 0.
OV_EXPORT std::uint32_t OVROI_LockServer(std::int32_t is_new);
OV_EXPORT std::uint32_t OVROI_CountFactoryObject(std::int32_t is_new);

// The window procedure of the property page that "CLSID_PropertyPage" makes. Returns 0.
OV_EXPORT std::intptr_t OVOLE_PainterPropertyPageProc(HWND page, std::uint32_t message, std::uintptr_t first,
                                                      std::intptr_t second);

// Registers "Orvant.Application" or, with `for_reports`, the documents of the report edition. `tools` and
// `runtime` are the folders of the development tools and of the runtime; for a null one the folder of its
// module is taken. Returns -1 when there is neither.
OV_EXPORT std::int32_t OVROI_OLEUpdateRegistry(const char16_t* tools, const char16_t* runtime,
                                               HMODULE tools_module, HMODULE runtime_module,
                                               std::uint32_t for_reports);
