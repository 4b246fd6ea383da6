// The components of a server that has let somebody in.
#pragma once

#include "session.h"

namespace appserver {

// The properties tell the application, and last longer. Null when there is no memory.
std::unique_ptr<distrib::other_server> make_component_server(COB_THIS* session, held_reference log_in,
                                                             std::weak_ptr<distrib::failure_handler> handler,
                                                             const distrib::connect_properties& properties);

}  // namespace appserver
