// The bodies of requests and responses as arguments of scripts: a blob, or a text in an encoding.
#pragma once

#include <optional>
#include <string>

#include "shr/http.h"
#include "sysfunc/arguments.h"

namespace services {

// Reads the next argument if it is an encoding, else returns `usual`. Returns nothing for an unknown number.
std::optional<shr::encoding> read_encoding(sysfunc::arguments& given, shr::encoding usual);

// Returns the bytes of a blob, which stay the argument's, or a text encoded into `room`: as the argument
// behind it says, else in UTF-8. Returns nothing for an unknown encoding, and for one that can't hold the
// text.
std::optional<std::string_view> read_body(sysfunc::arguments& given, std::string& room);

// Stores the bytes in the variable that is the next argument. The argument behind it may tell a text's
// encoding, else the bytes do, or the headers that `from` has received. Without bytes the variable becomes
// empty, and the result is -1.
std::uint32_t give_body(COB_THIS* session, sysfunc::arguments& given, std::optional<std::string_view> bytes,
                        shr::http::client* from = nullptr);

}  // namespace services
