// The requests of the HTTP client of scripts, whose bodies can be sent and read in pieces.
#include "bodies.h"
#include "systemtypes/services.h"
#include "webclient.h"

using namespace sysfunc;
using namespace services;

OV_EXPORT std::uint32_t fnSendRequest(COB_THIS* session, std::uint32_t count) {
    web_client* const own = own_client(session);
    if (!own) return give_null(session, type_int);
    if (!has_selector(session)) return 0;
    arguments given(session, count);
    const std::u16string_view method = given.text(), url = given.text();
    std::string room;
    const bool has_body = given.has_more();
    const std::optional<std::string_view> body = has_body ? read_body(given, room) : std::string_view();
    if (given.has_null()) return give_null(session, type_int);
    const shr::http::content sent(body.value_or(""));
    const shr::http::request wanted{method, url, {}, has_body ? &sent : nullptr};
    return give_success(session, body && send(session, *own, wanted));
}

OV_EXPORT std::uint32_t fnPostDataStart(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view url = given.text();
    web_client* const own = own_client(session);
    if (!own || given.has_null()) return give_null(session, type_int);
    if (!has_selector(session)) return 0;
    own->posted = {std::u16string(url), {}};
    return give_int(session, 1);
}

// Adds `size` characters of a text, or bytes of a blob, at most.
OV_EXPORT std::uint32_t fnPostData(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const bool is_blob = given.next_type() == type_blob;
    const std::u16string_view text = is_blob ? u"" : given.text();
    const std::span<const std::byte> blob = is_blob ? given.blob() : std::span<const std::byte>();
    const std::size_t size = given.ulong_number();
    web_client* const own = own_client(session);
    if (!own || given.has_null()) return give_null(session, type_int);
    std::string encoded;
    const bool is_encoded = shr::encode(shr::encoding::utf8, text.substr(0, size), encoded);
    const std::string_view piece =
        is_blob ? std::string_view(reinterpret_cast<const char*>(blob.data()), std::min(size, blob.size()))
                : encoded;
    return give_success(session, is_encoded && own->posted && own->posted->body.append(piece));
}

OV_EXPORT std::uint32_t fnPostDataEnd(COB_THIS* session, std::uint32_t) {
    web_client* const own = own_client(session);
    if (!own) return give_null(session, type_int);
    const std::optional<web_client::posting> posted = std::exchange(own->posted, std::nullopt);
    if (!posted) return give_int(session, -1);
    return give_success(session, send(session, *own, {u"POST", posted->url, {}, &posted->body}));
}

// Reads the next bytes of the last response's body. Gives 1, 0 when there are no more, or -1 after a failure.
OV_EXPORT std::uint32_t fnReadData(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const variable target = given.reference();
    const std::int32_t size = given.long_number();
    web_client* const own = own_client(session);
    if (!own || given.has_null()) return give_null(session, type_int);
    if (size <= 0) return give_int(session, -1);
    const shr::http::content& body = own->http.response().body;
    const std::uint64_t left = body.size() - own->read;
    std::string bytes(std::min<std::uint64_t>(left, static_cast<std::uint32_t>(size)), '\0');
    const bool is_read = body.read(own->read, bytes) == bytes.size();
    if (!is_read) bytes.clear();
    own->read += bytes.size();
    target.set_blob(std::as_bytes(std::span(bytes)));
    return give_int(session, !is_read || !own->http.response().status ? -1 : !bytes.empty());
}
