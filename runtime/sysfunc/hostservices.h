// The interface that a host has put into a field of the service object whose function runs.
#pragma once

#include "objmgr/objects.h"

namespace sysfunc {

// Returns null without a host.
template <typename Interface>
Interface* host_service(COB_THIS* session, std::uint32_t field) {
    return reinterpret_cast<Interface*>(ob_get_longptr_field(session, session->current_object, field));
}

// The body of the object's event "destroy".
std::uint32_t release_host_service(COB_THIS* session, std::uint32_t field);

}  // namespace sysfunc
