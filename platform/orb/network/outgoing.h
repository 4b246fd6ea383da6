// Calls to objects, wherever they are.
#pragma once

#include "orb/network/references.h"

namespace orb {

outcome invoke(CORBA::Object_ptr target, const request& call, references& objects);

}  // namespace orb
