// A file's access control list, in the binary form of its extended attribute: the owner and user 65534 may
// read and write, all others nothing.
#pragma once

#include <sys/xattr.h>

#include <cstdint>
#include <cstring>
#include <filesystem>

namespace tests {

struct access_list {
    std::uint32_t version = 2;
    struct {
        std::uint16_t kind, rights;
        std::uint32_t who;
    } entries[5] = {{1, 6, ~0U}, {2, 6, 65534}, {4, 0, ~0U}, {16, 6, ~0U}, {32, 0, ~0U}};

    // Returns false when the file system has no access control lists.
    bool give(const std::filesystem::path& to, const char* kind = "system.posix_acl_access") const {
        return setxattr(to.c_str(), kind, this, sizeof *this, 0) == 0;
    }
    bool is_of(const std::filesystem::path& file) const {
        char found[100];
        const ssize_t size = getxattr(file.c_str(), "system.posix_acl_access", found, sizeof found);
        return size == sizeof *this && std::memcmp(found, this, sizeof *this) == 0;
    }
};

}  // namespace tests
