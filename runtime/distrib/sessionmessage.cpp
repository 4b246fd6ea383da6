#include "sessionmessage.h"

namespace distrib {

static constexpr std::string_view magic = "SESNSRVC";
static constexpr std::uint16_t header_size = 12;

std::u16string_view name_of(request_kind kind) {
    switch (kind) {
#define REQUEST_KIND(name, number, text) \
    case request_kind::name:             \
        return text;
#include "requestkinds.def"
#undef REQUEST_KIND
    }
    return u"####<UNKNOWN>####";
}

static void write_header(message& begun, std::uint8_t kind) {
    begun.write_uint16(header_size);
    begun.write_bytes(magic);
    begun.write_byte(0);
    begun.write_byte(kind);
}

message session_request(request_kind kind, std::uint32_t sequence) {
    message made = message::request(session_service_number, sequence);
    write_header(made, static_cast<std::uint8_t>(kind));
    return made;
}

message session_reply(reply_kind kind, std::uint32_t sequence) {
    message made = message::reply(session_service_number, sequence, kind != reply_kind::error);
    write_header(made, static_cast<std::uint8_t>(kind));
    return made;
}

message session_error_reply(const failure& why, std::uint32_t sequence) {
    message made = session_reply(reply_kind::error, sequence);
    made.write_text(why.text);
    made.write_uint16(why.number);
    made.write_uint16(why.line);
    for (const std::u16string* const name : {&why.group_name, &why.class_name, &why.routine_name})
        made.write_text(*name);
    return made;
}

session_header read_session_header(message_reader& reader) {
    if (reader.read_uint16() != header_size || reader.read_bytes(magic.size()) != magic) return {};
    session_header header;
    header.version = reader.read_byte();
    header.kind = reader.read_byte();
    if (reader.failed()) return {};
    header.status = status::ok;
    return header;
}

failure read_error(message_reader& reader) {
    failure told;
    told.code = status::fail;
    told.text = reader.read_text().value_or(u"");
    told.number = reader.read_uint16();
    told.line = reader.read_uint16();
    for (std::u16string* const name : {&told.group_name, &told.class_name, &told.routine_name})
        *name = reader.read_text().value_or(u"");
    return reader.failed() ? fail(failures::message_cut) : told;
}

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
