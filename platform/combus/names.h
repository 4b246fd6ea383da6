// What the bus itself knows of the programs on it.
#pragma once

#include <string>
#include <vector>

#include "com/transport.h"
#include "combus/calls.h"

namespace combus {

// Starts nothing. A bus that has gone knows no names.
com::transport::presence find_name(const std::shared_ptr<connection>& bus, const std::string& name);
bool is_running(const std::shared_ptr<connection>& bus, const std::string& name);
// All that are running or startable, without those of single connections.
std::vector<std::u16string> names_on(const std::shared_ptr<connection>& bus);
// The connection that has the name now; empty when nobody does.
std::string owner_of(const std::shared_ptr<connection>& bus, const std::string& name);

}  // namespace combus
