// Reading replies of the session service. An error that the other end tells is the failure.
#pragma once

#include "distrib/failures.h"
#include "sessionmessage.h"

namespace distrib {

// The body stands behind the header then.
failure read_reply(const message& reply, reply_kind wanted, message_reader& body);
// One that says no more than that all went well.
failure read_plain_reply(const message& reply);

}  // namespace distrib
