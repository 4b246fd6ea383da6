// What requests and responses carry, as arguments of scripts: a blob, or a text in an encoding.
#pragma once

#include <optional>
#include <string>

#include "shr/http.h"
#include "sysfunc/arguments.h"

namespace services {

// The next argument, if there is one. Nothing for a number that is no encoding.
std::optional<shr::encoding> read_encoding(sysfunc::arguments& given, shr::encoding usual);

// The bytes of a blob, which are lent, or of a text in the encoding behind it, without one in UTF-8; these
// lie in `room`. Nothing for a text that the encoding can't hold.
std::optional<std::string_view> read_body(sysfunc::arguments& given, std::string& room);

// Puts the bytes into the variable that is the next argument. One for a text may have an encoding behind it,
// else the bytes tell it, or the headers of the client that has got them. Without any it becomes empty, and
// the result is -1.
std::uint32_t give_body(COB_THIS* session, sysfunc::arguments& given, std::optional<std::string_view> bytes,
                        shr::http::client* from = nullptr);

}  // namespace services
