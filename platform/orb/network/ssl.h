// Certificates of connections.
#pragma once

#include "orb/orb.h"

namespace orb {

// Before the ORB starts, which else has no SSL.
void prepare_ssl();
// After that.
void check_ssl_hosts();
outcome apply_ssl(const ssl_settings& wanted);

}  // namespace orb
