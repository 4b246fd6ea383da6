// Makes the proxies that scripts ask for.
#pragma once

#include <string>

#include "session.h"

namespace appserver {

// The proxy's class is the first of the two names that the session knows. Returns null when it knows neither,
// or when that class can't have proxies.
OB_OBJECT* make_proxy_of(component_session& from, held_reference object, const std::u16string& name,
                         const std::u16string& local_class);

}  // namespace appserver
