// Addresses of files, such as `file:///home/ann/some%20folder`.
#pragma once

#include <string>
#include <string_view>

namespace shr {

// Escapes all for a part of an address but ASCII letters, digits and these signs.
std::string escaped_in_address(std::string_view text, std::string_view plain_signs = "/-._~");
std::string without_escapes(std::string_view text, char mark = '%');  // %41 becomes A
// Returns the address of a file with this absolute, native path.
std::string file_address(std::string_view path);
// Returns the path of a file's address; empty for other addresses, and for files of other machines.
std::string file_at(std::string_view address);

}  // namespace shr
