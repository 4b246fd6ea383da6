// What the proxies of other sessions' objects and those of extensions have in common.
#pragma once

#include "objects.h"

namespace objmgr {

// The kinds of the activity trace's records, and the flags that ask for them.
struct traced_event {
    std::uint32_t kind, flag;
};
inline constexpr traced_event traced_creation{5, 0x20}, traced_destruction{6, 0x40};
void trace_proxy_event(traced_event event, std::uint32_t phase, OB_OBJECT* proxy);

// Whether a proxy may pass the object on as an argument.
bool may_travel(COB_THIS* session, OB_OBJECT* object);

}  // namespace objmgr
