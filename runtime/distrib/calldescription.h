// The caller's half of a call: writes the request, and reads the reply.
#pragma once

#include "objmgr/marshaling.h"

namespace distrib {

class peer_session;

// Null when memory runs out.
OB_IMARSHALING* make_call_description(peer_session& target);

}  // namespace distrib
