// Addresses of objects.
#pragma once

#include <omniORB4/CORBA.h>

#include "orb/orb.h"

namespace orb {

// Completes an address for the ORB; empty when it is none. `own` returns HOST:PORT of this process.
std::string full_address(std::string_view address, const initial_references& names,
                         const std::function<std::string(bool ssl)>& own);
// HOST:PORT in the reference of an own object.
std::string address_in(CORBA::Object_ptr object, bool ssl);

}  // namespace orb
