// Classes of the registry, made known to the bus: it starts a server for them at their first call.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace com {

// Returns a class's name on the bus: its ProgID without a version, each part as the bus allows
// (`com::name_on_bus`). A name without a dot gets `org.orvant.` in front.
std::u16string bus_name_of(std::u16string_view prog_id);

// Writes a D-Bus service file for each new programmable class, removes those of classes that are gone, and
// tells the bus. Returns the names that are left out, since other programs have files for them.
std::vector<std::u16string> publish_classes();

}  // namespace com
