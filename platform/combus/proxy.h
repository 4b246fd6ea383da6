// Objects of other programs, as the components of this one see them.
#pragma once

#include <optional>
#include <string>

#include "com/unknown.h"
#include "com/variant.h"
#include "combus/calls.h"

namespace combus {

com::reference<IDispatch> proxy_for(place object);

// Makes the object for a path in an answer; null for `/`. Doesn't ask the service whether it exists.
com::variant object_at(place object);
// The path that a proxy stands for; nothing when the object is no proxy.
std::optional<std::string> path_of(IUnknown& object);

}  // namespace combus
