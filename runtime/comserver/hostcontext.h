// What GetContextService tells scripts about their host, in sessions that serve components.
#pragma once

#include "objmgr/context.h"
#include "objmgr/slots.h"

namespace comserver {

slots::counted<OB_ICONTEXT> make_host_context();

}  // namespace comserver
