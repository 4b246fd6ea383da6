// Components of an application server, as the class `connection` reaches them.
#pragma once

#include <memory>

#include "distrib/servers.h"

namespace appserver {

// Whether the driver's name stands for an application server.
bool is_driver(std::u16string_view name);
// Returns null after a failure. The handler gets the failures of later calls.
std::unique_ptr<distrib::other_server> log_in(COB_THIS* session,
                                              std::weak_ptr<distrib::failure_handler> handler,
                                              const distrib::connect_properties& properties,
                                              distrib::failure& error);

}  // namespace appserver
