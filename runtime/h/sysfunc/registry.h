// Values of the registry by paths that begin with the name of a root, as scripts write them.
#pragma once

#include "win/registry.h"

namespace sysfunc {

std::optional<win::registry_value> get_registry_value(std::u16string_view path, std::u16string_view name);
// Makes the keys that are missing, even without a value.
bool set_registry_value(std::u16string_view path, std::u16string_view name,
                        const std::optional<win::registry_value>& value);

}  // namespace sysfunc
