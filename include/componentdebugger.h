// The interface to a debugger of components, which a development environment brings as the library
// `ovmir190.dll`. A server with `debug=true` calls these two functions of it on the thread that does the
// component's work; the session is current there.
#pragma once

#include <cstdint>

struct COB_THIS;

// "DebugNotify": a component's instance begins work. `package` and `name` are the component's.
using notify_debugger = void(const char16_t* package, const char16_t* name, COB_THIS* session,
                             std::uint32_t instance);
// "DebugNotifyEvent": the instance has done that work or, when `is_over` is 1, has ended.
using notify_debugger_of_end = void(COB_THIS* session, std::uint32_t instance, std::uint32_t is_over);
