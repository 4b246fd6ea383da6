// What the bus itself knows of the programs on it.
#pragma once

#include <string>
#include <vector>

#include "com/transport.h"
#include "combus/calls.h"

namespace combus {

inline constexpr const char* bus_name = "org.freedesktop.DBus";
// Calls the bus itself. Returns an empty value unless the answer is a single one.
com::variant ask_bus(const std::shared_ptr<connection>& bus, const char* member,
                     std::vector<value> arguments = {});

// Looks for a name without starting its program. All names are unknown when the bus has gone.
com::transport::presence find_name(const std::shared_ptr<connection>& bus, const std::string& name);
bool is_running(const std::shared_ptr<connection>& bus, const std::string& name);
// All names that are running or startable, without those of single connections.
std::vector<std::u16string> names_on(const std::shared_ptr<connection>& bus);
// The connection that has the name now, such as `:1.23`; empty when there is none.
std::string owner_of(const std::shared_ptr<connection>& bus, const std::string& name);

}  // namespace combus
