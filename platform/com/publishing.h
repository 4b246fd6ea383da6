// Classes of the registry, made known to the bus: it starts a server for them at their first call.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace com {

// What a class is called there: its ProgID without a version, each part as the bus allows
// (`com::name_on_bus`). One without a dot belongs to `org.orvant`.
std::u16string bus_name_of(std::u16string_view prog_id);

// Writes a file for each programmable class that has none yet, takes away those of classes that are gone, and
// tells the bus. Answers the names that belong to programs of others, which keep them.
std::vector<std::u16string> publish_classes();

}  // namespace com
