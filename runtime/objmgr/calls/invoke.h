// Calls of an object's routines for other libraries. Each calls the object's operation of the same name.
#pragma once

#include "objmgr/objects.h"

// A null runtime_class means the object's own class. A negative status has already gone through
// the object's error report, so the caller need not raise it again.
OV_EXPORT ob_status ob_invoke_dynamic(COB_THIS* session, OB_OBJECT* object, OB_RUNTIME_CLASS* runtime_class,
                                      std::uint32_t mode, const char16_t* name, std::uint32_t count,
                                      value_record* arguments, value_record* result);
// `result` may be null if nobody wants it. Otherwise it holds a null any until a routine delivers
// a value.
OV_EXPORT ob_status ob_invoke_static(COB_THIS* session, OB_OBJECT* object, OB_RUNTIME_CLASS* runtime_class,
                                     std::uint16_t routine_id, std::uint32_t count, value_record* arguments,
                                     value_record* result);
// Success means that the call was queued, or that an optional event was missing. The routine's
// result never reaches the caller.
OV_EXPORT ob_status ob_invoke_dynamicAsync(COB_THIS* session, OB_OBJECT* object,
                                           OB_RUNTIME_CLASS* runtime_class, std::uint32_t mode,
                                           const char16_t* name, std::uint32_t count,
                                           value_record* arguments);
// Arguments are copied or taken over before this returns.
OV_EXPORT ob_status ob_invoke_staticAsync(COB_THIS* session, OB_OBJECT* object,
                                          OB_RUNTIME_CLASS* runtime_class, std::uint16_t routine_id,
                                          std::uint32_t count, value_record* arguments);
