// Reads files as they are, also those that others have open.
#pragma once

#include <optional>
#include <string>

namespace shr {

// All of the file; nothing when it can't be read.
std::optional<std::string> read_unlocked(const std::string& path);
// A file with settings of the product or of the machine. One that is there and can't be read counts as
// missing, and standard error says so.
std::string read_settings(const std::string& path);

}  // namespace shr
