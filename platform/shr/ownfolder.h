// Folders that belong to one process, which holds a lock in each. Those of killed processes have none.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace shr {

// Makes the file and locks it until the result is closed. Returns -1 when that fails, as when another process
// has the lock.
int take_lock(const std::string& file);

// Makes a temporary folder for this user alone, whose name begins with `start`. Returns an empty path on
// failure. The caller locks the file `lock` in it. Such folders without a lock, which killed processes have
// left, are removed here. The folder is made in /tmp when its path would have more bytes than `longest`,
// since names of sockets must be short.
std::string make_temporary_folder(const std::string& start, std::string_view lock,
                                  std::size_t longest = SIZE_MAX);

}  // namespace shr
