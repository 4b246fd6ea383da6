/*
 * Reads whole files through a descriptor that win::file owns.
 */
#include "shr/plainread.h"

#include <fcntl.h>

#include <cerrno>
#include <cstdio>
#include <cstring>

#include "win/file.h"

namespace shr {

std::optional<std::string> read_unlocked(const std::string& path) {
    win::file file(open(path.c_str(), O_RDONLY | O_CLOEXEC), true);
    return file ? file.read_rest() : std::nullopt;
}

std::string read_settings(const std::string& path) {
    std::optional<std::string> bytes = read_unlocked(path);
    // A missing file is ordinary and stays silent. The test relies on errno from the failed call,
    // so nothing may change it in between.
    if (!bytes && errno != ENOENT && errno != ENOTDIR)
        std::fprintf(stderr, "%s can't be read: %s\n", path.c_str(), std::strerror(errno));
    return bytes ? std::move(*bytes) : std::string();
}

}  // namespace shr
