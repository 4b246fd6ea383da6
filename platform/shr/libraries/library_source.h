// Sources: open library files and images, and the cache of those that wait for the next opening.
//
// Programs load one entry after the other and open the library for each. Opening costs several times what
// reading an entry does, so a source that was only read from is kept, without any lock, until the same file
// or image is opened again. A file is the same as long as its inode, size and time of change are.
#pragma once

#include "shr/libraries/library_store.h"
#include "shr/library_image.h"

#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <string>

struct shr_kept_library;

namespace shr::library {

struct identity {
    std::uint64_t device = 0;  // 0 for an image in memory, whose address is the inode
    std::uint64_t inode = 0;
    std::uint64_t size = 0;
    std::int64_t changed = 0;  // in nanoseconds
    bool operator==(const identity&) const = default;
};
// Returns zeros when there is no file.
identity identify(const std::string& path);

struct source {
    identity what;
    mapped_file file;  // holds what the store reads, for a library within a program
    std::unique_ptr<store> entries;
    std::string written = {};  // the path, if it is open for writing
};

// These return null when the library can't be opened.
[[nodiscard]] std::unique_ptr<source> open_for_reading(const std::string& path, shr_lib_refusal& reason);
[[nodiscard]] std::unique_ptr<source> open_for_writing(const std::string& path, shr_lib_refusal& reason);
[[nodiscard]] std::unique_ptr<source> open_image(image_bytes image);
// Opens a library in an image that stays for the life of the process.
[[nodiscard]] std::unique_ptr<source> open_lasting_image(image_bytes image);

// Drafts: libraries in memory that are not finished.
[[nodiscard]] bool add_draft(const std::string& path);
[[nodiscard]] store* find_draft(const std::string& path);  // null for none
[[nodiscard]] std::unique_ptr<store> take_draft(const std::string& path);

void keep_for_reading(std::unique_ptr<source> done);
// Returns the same object while the file is unchanged. Null when there is no library file.
[[nodiscard]] std::shared_ptr<shr_kept_library> keep(const std::string& path);
// Closes the waiting sources of a file that is to be deleted.
void forget(const identity& what);

// Notes that this process has written the file, so that its kept libraries go on with the new state.
void note_own_change(const std::string& path);

}  // namespace shr::library

// A kept library, as shr_lib_keep in library.h explains it. Its O_PATH descriptor keeps the file from
// disappearing, and closing it drops no locks.
struct shr_kept_library {
  public:
    explicit shr_kept_library(const std::string& path);
    ~shr_kept_library();
    shr_kept_library(const shr_kept_library&) = delete;
    shr_kept_library& operator=(const shr_kept_library&) = delete;

    explicit operator bool() const { return from_ != nullptr; }
    // Whether opening the path now would give the same file.
    bool is_at(const std::string& path);
    // Returns the status of the call, or SHR_LIB_CHANGED.
    [[nodiscard]] int read(const std::function<int(shr::library::store&)>& call);
    // Returns what went wrong with reading. The first call checks all: damage may have hidden an entry.
    int fault();

  private:
    [[nodiscard]] int read_unchanged(const std::function<int(shr::library::store&)>& call);
    [[nodiscard]] bool open();
    bool is_unchanged() const;

    std::mutex turn_;
    std::atomic<int> fault_{SHR_LIB_OK};
    std::atomic<bool> is_checked_{false};
    std::string path_;
    int file_;
    shr::library::identity contents_;
    std::unique_ptr<shr::library::source> from_;
};
