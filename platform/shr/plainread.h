// Reads files without a lock, also those that other programs have open.
#pragma once

#include <optional>
#include <string>

namespace shr {

// Returns the whole file; nothing when it can't be read.
std::optional<std::string> read_unlocked(const std::string& path);
// Reads a file with settings of the product or of the machine. One that exists and can't be read counts as
// missing, with a message on standard error.
std::string read_settings(const std::string& path);

}  // namespace shr
