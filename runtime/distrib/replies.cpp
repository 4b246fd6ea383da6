#include "replies.h"

namespace distrib {

failure read_reply(const message& reply, reply_kind wanted, message_reader& body) {
    body = reply.body();
    // A program that encodes messages in another way sends a reply without a body that could be read here.
    if (!body.size_left()) return fail(failures::other_encoding);
    const session_header header = read_session_header(body);
    if (header.status < 0) return fail(header.status, {0u});
    if (header.kind == static_cast<std::uint8_t>(reply_kind::error)) return read_error(body);
    return header.kind == static_cast<std::uint8_t>(wanted) ? failure() : fail(failures::internal);
}

failure read_plain_reply(const message& reply) {
    message_reader body{{}};
    return read_reply(reply, reply_kind::done, body);
}

}  // namespace distrib
