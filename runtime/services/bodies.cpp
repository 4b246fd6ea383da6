/*
 * Moves the bodies of requests and responses between script arguments and bytes. `read_body` turns
 * a blob or a text into bytes, and `give_body` stores bytes in a variable. Both use
 * `read_encoding`, which takes an argument only if its type fits and so lets the encoding be left
 * out.
 */
#include "bodies.h"

#include "systemtypes/enumerations.h"

using namespace sysfunc;

namespace services {

std::optional<shr::encoding> read_encoding(arguments& given, shr::encoding usual) {
    if (given.next_type() != system_type::encoding::id) return usual;
    const auto number = static_cast<std::uint16_t>(given.enumerated());
    // The cast to an unsigned type makes -1 into 65535, so this one test also catches negative
    // numbers.
    if (number > static_cast<std::uint32_t>(shr::encoding::utf16be)) return std::nullopt;
    return static_cast<shr::encoding>(number);
}

std::optional<std::string_view> read_body(arguments& given, std::string& room) {
    if (given.next_type() == type_blob) {
        const std::span<const std::byte> blob = given.blob();
        return std::string_view(reinterpret_cast<const char*>(blob.data()), blob.size());
    }
    // The text is read first, since its encoding is the argument behind it.
    const std::u16string_view text = given.text();
    const std::optional<shr::encoding> encoding = read_encoding(given, shr::encoding::utf8);
    if (!encoding || !shr::encode(*encoding, text, room)) return std::nullopt;
    return room;
}

std::uint32_t give_body(COB_THIS* session, arguments& given, std::optional<std::string_view> bytes,
                        shr::http::client* from) {
    const variable target = given.reference();
    std::optional<shr::encoding> encoding;
    if (given.has_more()) {
        encoding = read_encoding(given, shr::encoding::utf8);
        // An unknown encoding counts as a failure, but the code goes on so that the variable is
        // still emptied.
        if (!encoding) bytes.reset();
    }
    if (given.has_null()) return give_null(session, type_int);
    // The type that the variable has now decides whether it gets a blob or a text.
    const bool is_text = target.type() != type_blob;
    // A response that has no text fails for a text variable only; a blob variable takes its bytes.
    if (is_text && from && !from->has_text()) bytes.reset();
    const std::string_view given_bytes = bytes.value_or(std::string_view());
    if (!is_text)
        target.set_blob(std::as_bytes(std::span(given_bytes)));
    else
        target.set_text(shr::http::body_text(given_bytes, encoding, from ? from->response().headers : u""));
    return give_success(session, bytes.has_value());
}

}  // namespace services
