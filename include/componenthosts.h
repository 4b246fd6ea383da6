// What hosts ask of a session directly, on its thread: those that embed it among components.
#pragma once

#include <cstdint>

#include "export.h"

class IDispatch;
class OB_OBJECT;
struct COB_THIS;
struct VARIANT;
struct rt_error_record;
struct value_record;

// Calls of the object's functions or events. The arguments are an array of VARIANTs, of which so many count;
// each gets back what the routine leaves in it. 0 whatever comes of the call; 0x80020009 for other arguments.
OV_EXPORT std::int32_t OVOLE_InvokeOVFunction(COB_THIS* session, OB_OBJECT* object, std::uint32_t unused,
                                              std::uint32_t is_event, const char16_t* name,
                                              std::uint32_t count, VARIANT* arguments, VARIANT* result);
// Sets one flag for each argument, as they stand in a call: whether it is an array of bytes for a parameter
// that is a blob.
OV_EXPORT std::uint32_t OVOLE_CheckFuncConvertToBlob(COB_THIS* session, OB_OBJECT* object,
                                                     const char16_t* name, const VARIANT* arguments,
                                                     std::uint32_t count, std::uint32_t* flags);
// Sends a window the event "timer" every so many seconds. 1 or -1.
OV_EXPORT std::int32_t OVOLE_InvokeOVTimer(COB_THIS* session, OB_OBJECT* window, std::uint32_t unused,
                                           std::int32_t seconds);
// Whether the library has an application of one of these names.
OV_EXPORT std::uint32_t OVOLE_ObGlobalRefInLib(COB_THIS* session, const char16_t* library,
                                               const char16_t* const* names, std::uint32_t count);

// Fills an object that tells of the host.
OV_EXPORT std::uint32_t OVOLE_InitContextInfo(COB_THIS* session, std::uint32_t unused, OB_OBJECT** object,
                                              std::uint16_t second, std::uint32_t first);
// There are none: 0x80004005.
OV_EXPORT std::int32_t OVOLE_InitContextKeyword();
OV_EXPORT std::int32_t OVOLE_InitContextInet();

// Told of errors that no script handled. Without the flag the present one is answered.
using ole_error_hook = void (*)(const rt_error_record* error, std::uint32_t* answer, std::uint32_t* action);
OV_EXPORT ole_error_hook OVOLE_AccessErrCallBack(COB_THIS* session, ole_error_hook hook, std::uint32_t sets);
// What secured sessions may not do fails with a runtime error. Answers the flags.
OV_EXPORT std::uint32_t OVOLE_SetSecureMode(COB_THIS* session, std::uint32_t is_secured);
// A new oleobject that is connected to the host's object.
OV_EXPORT std::int32_t OVOLE_CreateHostObject(COB_THIS* session, OB_OBJECT** object, IDispatch* host);
