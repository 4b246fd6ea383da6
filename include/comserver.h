// The runtime as a server of components in the process that has loaded it.
#pragma once

#include <cstdint>

#include "export.h"
#include "hostwindows.h"

struct GUID;

// Factories of "Orvant.Application", and of the classes that the registry has with their libraries. The
// interface is that of any object, or IClassFactory.
OV_EXPORT_RESULT std::int32_t DllGetClassObject(const GUID& id, const GUID& interface, void** factory);
// 0 when nobody has an object or a lock here; 1 while somebody has, and once a runtime has run.
OV_EXPORT std::int32_t DllCanUnloadNow();

// Counts locks of the server, and objects that its factories have made. Always 0.
OV_EXPORT std::uint32_t OVROI_LockServer(std::int32_t is_new);
OV_EXPORT std::uint32_t OVROI_CountFactoryObject(std::int32_t is_new);

// Gets the messages of a page for the properties of controls, which "CLSID_PropertyPage" makes. Always 0.
OV_EXPORT std::intptr_t OVOLE_PainterPropertyPageProc(HWND page, std::uint32_t message, std::uintptr_t first,
                                                      std::intptr_t second);

// Registers "Orvant.Application" or, with the flag, the documents of the edition for reports. The folders are
// those of the development tools and of the runtime; those of the modules stand for missing ones. -1 without
// folders.
OV_EXPORT std::int32_t OVROI_OLEUpdateRegistry(const char16_t* tools, const char16_t* runtime,
                                               HMODULE tools_module, HMODULE runtime_module,
                                               std::uint32_t for_reports);
