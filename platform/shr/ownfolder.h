// Folders that belong to one process. It holds a lock in each, so those of killed processes are free.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace shr {

// Until the number is closed; -1 when another process has the lock. The file is made.
int take_lock(const std::string& file);

// A new one among the temporary ones, for this user alone; empty when there can be none. Its name begins with
// `start`. Those that killed processes have left go: their locks are free, in the file that `lock` names
// within each. The caller takes the new one's lock. Names of sockets must be short: a path that would have
// more bytes than `longest` leads to /tmp instead.
std::string make_temporary_folder(const std::string& start, std::string_view lock,
                                  std::size_t longest = SIZE_MAX);

}  // namespace shr
