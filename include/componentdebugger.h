// What a development environment provides that debugs components: the library `ovmir190.dll` with these two
// functions. A server with `debug=true` calls them on the thread that does the work, whose session is
// current.
#pragma once

#include <cstdint>

struct COB_THIS;

// "DebugNotify": an instance is about to do something. The component is `package/name`.
using notify_debugger = void(const char16_t* package, const char16_t* name, COB_THIS* session,
                             std::uint32_t instance);
// "DebugNotifyEvent": it has done it, or, with 1, has ended.
using notify_debugger_of_end = void(COB_THIS* session, std::uint32_t instance, std::uint32_t is_over);
