// Objects of other programs, as the components of this one see them.
#pragma once

#include <optional>
#include <string>

#include "com/unknown.h"
#include "com/variant.h"
#include "combus/calls.h"

namespace combus {

com::reference<IDispatch> proxy_for(place object);

// What a path in an answer means: an object that is not asked for, since many paths have none. `/` is null.
com::variant object_at(place object);
// The path of an object on the bus; nothing for all others.
std::optional<std::string> path_of(IUnknown& object);

}  // namespace combus
