// Messages of the session service, service 0. Their body begins with 12 bytes: the length 12, "SESNSRVC", the
// version of what follows, which is 0, and the kind of the request or reply.
#pragma once

#include "distrib/failures.h"
#include "message.h"

namespace distrib {

inline constexpr std::uint8_t session_service_number = 0;

enum class request_kind : std::uint8_t {
#define REQUEST_KIND(name, number, text) name = number,
#include "requestkinds.def"
#undef REQUEST_KIND
};
std::u16string_view name_of(request_kind kind);

enum class reply_kind : std::uint8_t {
    done = 128,
    error = 129,
    session = 130,     // number of the session, privilege
    instance = 131,    // number of the instance
    result = 132,      // the result, then the arguments by reference
    connections = 133  // version, count, records
};

message session_request(request_kind kind, std::uint32_t sequence = 0);
// reply_kind::error clears the flag "succeeded" in the header.
message session_reply(reply_kind kind, std::uint32_t sequence);
// Makes an error reply, from which the other end raises a runtime error.
message session_error_reply(const failure& why, std::uint32_t sequence);

struct session_header {
    ob_status status = failures::wrong_format;  // after a failure the kind and the version are 255
    std::uint8_t kind = 255, version = 255;
};
// Reads the header at the start of a body.
session_header read_session_header(message_reader& reader);
// Reads the rest of an error reply. Returns failures::message_cut when that is malformed.
failure read_error(message_reader& reader);
// Reads the header of a reply, and leaves `body` positioned behind it. Returns the failure in an error reply.
failure read_reply(const message& reply, reply_kind wanted, message_reader& body);
// Reads a reply that has no result.
failure read_plain_reply(const message& reply);

}  // namespace distrib
