// Proxies that scripts ask for.
#pragma once

#include <string>

#include "session.h"

namespace appserver {

// The class here is that of the first name that the session knows. Null without one that may stand for
// others.
OB_OBJECT* make_proxy_of(component_session& from, held_reference object, const std::u16string& name,
                         const std::u16string& local_class);

}  // namespace appserver
