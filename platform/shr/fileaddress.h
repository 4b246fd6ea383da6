// Files as addresses, `file:///home/ann/some%20folder`.
#pragma once

#include <string>
#include <string_view>

namespace shr {

// As a part of an address.
std::string escaped_in_address(std::string_view text);
std::string without_escapes(std::string_view text, char mark = '%');  // %41 is A
// Of a whole path, as the system's own calls take it.
std::string file_address(std::string_view path);
// The path that such an address names; empty for others, and for files of other machines.
std::string file_at(std::string_view address);

}  // namespace shr
