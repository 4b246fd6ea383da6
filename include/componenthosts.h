// Functions for hosts that embed a session among components. They call them on the session's thread.
#pragma once

#include <cstdint>

#include "export.h"

class IDispatch;
class OB_OBJECT;
struct COB_THIS;
struct EXCEPINFO;
struct VARIANT;
struct rt_error_record;
struct value_record;

// Calls a function or an event of the object. `arguments` leads to one VARIANT with an array of VARIANTs, of
// which `count` are passed; each gets back the value that the routine leaves in it. Returns 0 also when the
// call fails, and 0x80020009 when the arguments are not such an array or can't be converted.
OV_EXPORT std::int32_t OVOLE_InvokeOVFunction(COB_THIS* session, OB_OBJECT* object, std::uint32_t unused,
                                              std::uint32_t is_event, const char16_t* name,
                                              std::uint32_t count, VARIANT* arguments, VARIANT* result);
// Sets a flag for each argument, the last one first as in IDispatch::Invoke: whether it is an array of bytes
// for a parameter of the type blob.
OV_EXPORT std::uint32_t OVOLE_CheckFuncConvertToBlob(COB_THIS* session, OB_OBJECT* object,
                                                     const char16_t* name, const VARIANT* arguments,
                                                     std::uint32_t count, std::uint32_t* flags);
// Triggers the event "timer" of a window every `seconds` seconds. Returns 1, or -1 on failure.
OV_EXPORT std::int32_t OVOLE_InvokeOVTimer(COB_THIS* session, OB_OBJECT* window, std::uint32_t unused,
                                           std::int32_t seconds);
// Whether the library has an application object with one of these names.
OV_EXPORT std::uint32_t OVOLE_ObGlobalRefInLib(COB_THIS* session, const char16_t* library,
                                               const char16_t* const* names, std::uint32_t count);

// Stores `first` in field 1 of the object and `second` in field 2. Returns 0.
OV_EXPORT std::uint32_t OVOLE_InitContextInfo(COB_THIS* session, std::uint32_t unused, OB_OBJECT** object,
                                              std::uint16_t second, std::uint32_t first);
// These two always fail with 0x80004005: such objects do not exist.
OV_EXPORT std::int32_t OVOLE_InitContextKeyword();
OV_EXPORT std::int32_t OVOLE_InitContextInet();

// `hook` is called for errors that no script has handled. `sets` sets it; otherwise the present one is
// returned.
using ole_error_hook = void (*)(const rt_error_record* error, std::uint32_t* answer, std::uint32_t* action);
OV_EXPORT ole_error_hook OVOLE_AccessErrCallBack(COB_THIS* session, ole_error_hook hook, std::uint32_t sets);
// Restricts a session: scripts get a runtime error for what is then forbidden. Returns the session's flags.
OV_EXPORT std::uint32_t OVOLE_SetSecureMode(COB_THIS* session, std::uint32_t is_secured);
// Makes an `oleobject` that is connected to the host's object.
OV_EXPORT std::int32_t OVOLE_CreateHostObject(COB_THIS* session, OB_OBJECT** object, IDispatch* host);

// Convert values, such as those of OVIValueRuntime, to VARIANTs and back. A value keeps its type unless that
// is any. References are followed. Return 0, or a negative status; the target then stays as it was.
OV_EXPORT std::int32_t OVOLE_ObDataToVariant(COB_THIS* session, const value_record* value, VARIANT* result,
                                             std::uint32_t unused);
OV_EXPORT std::int32_t OVOLE_VariantToObData(COB_THIS* session, const VARIANT* given, value_record* value,
                                             std::uint32_t unused);
// Describes a failed call as the runtime does for its own objects: 6 for a script that has failed, 7 for an
// unknown function, 8 for a value that does not fit. A null `source` stands for the product. Returns what the
// call is to return.
OV_EXPORT std::int32_t OVROI_PopulateOLEException(const void* unused, EXCEPINFO* told, const char16_t* source,
                                                  std::uint32_t failure);
