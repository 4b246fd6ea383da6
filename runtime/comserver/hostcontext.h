// What scripts in sessions that serve components learn of their host, through GetContextService.
#pragma once

#include "objmgr/context.h"
#include "objmgr/slots.h"

namespace comserver {

slots::counted<OB_ICONTEXT> make_host_context();

}  // namespace comserver
