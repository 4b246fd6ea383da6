// Certificates of connections.
#pragma once

#include "orb/orb.h"

namespace orb {

// To be called before the ORB starts, which has no SSL otherwise.
void prepare_ssl();
// To be called after the ORB has started.
void check_ssl_hosts();
outcome apply_ssl(const ssl_settings& wanted);

}  // namespace orb
