// Values of a message, as automation has them.
#pragma once

#include <systemd/sd-bus.h>

#include <functional>
#include <string>
#include <vector>

#include "com/variant.h"

namespace combus {

// Makes the object of a path.
using object_maker = std::function<com::variant(std::string path)>;

// All that the message holds. False when it is damaged, or too deep.
[[nodiscard]] bool read_all(sd_bus_message* message, const object_maker& make_object,
                            std::vector<com::variant>& values);

}  // namespace combus
