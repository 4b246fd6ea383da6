// Reads replies of the session service. An error reply is returned as a failure.
#pragma once

#include "distrib/failures.h"
#include "sessionmessage.h"

namespace distrib {

// Leaves `body` positioned behind the header.
failure read_reply(const message& reply, reply_kind wanted, message_reader& body);
// Reads a reply that has no result.
failure read_plain_reply(const message& reply);

}  // namespace distrib
