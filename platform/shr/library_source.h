// Where an open library's entries come from, and the sources that wait for the next opening.
//
// Programs load one entry after the other and open the library for each. Opening costs several times what
// reading an entry does, so a source that was only read from is kept, without any lock, until the same
// unchanged file or image is opened again. A file is the same as long as its inode, size and time of change
// are.
#pragma once

#include "shr/library_image.h"
#include "shr/library_store.h"

#include <cstdint>
#include <memory>
#include <string>

namespace shr::library {

struct identity {
    std::uint64_t device = 0;  // 0 for an image in memory, whose address is the inode
    std::uint64_t inode = 0;
    std::uint64_t size = 0;
    std::int64_t changed = 0;  // in nanoseconds
    bool operator==(const identity&) const = default;
};
// All 0 when there is no file.
identity identify(const std::string& path);

struct source {
    identity what;
    mapped_file file;  // holds what the store reads, for a library within a program
    std::unique_ptr<store> entries;
};

// Null when there is no library.
[[nodiscard]] std::unique_ptr<source> open_for_reading(const std::string& path);
[[nodiscard]] std::unique_ptr<source> open_for_writing(const std::string& path);
[[nodiscard]] std::unique_ptr<source> open_image(image_bytes image);
// Of an image that stays for the life of the process.
[[nodiscard]] std::unique_ptr<source> open_lasting_image(image_bytes image);

// Libraries that are being made.
bool add_draft(const std::string& path);
[[nodiscard]] store* find_draft(const std::string& path);  // null for none
[[nodiscard]] std::unique_ptr<store> take_draft(const std::string& path);

void keep_for_reading(std::unique_ptr<source> done);
// Lets go of a file that is to disappear.
void forget(const identity& what);

}  // namespace shr::library
