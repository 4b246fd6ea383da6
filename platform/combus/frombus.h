// Turns the values of a message into VARIANTs.
#pragma once

#include <systemd/sd-bus.h>

#include <functional>
#include <string>
#include <vector>

#include "com/variant.h"

namespace combus {

using object_maker = std::function<com::variant(std::string path)>;

// Reads all values of the message. False when it is damaged, or nested too deeply.
[[nodiscard]] bool read_all(sd_bus_message* message, const object_maker& make_object,
                            std::vector<com::variant>& values);

}  // namespace combus
