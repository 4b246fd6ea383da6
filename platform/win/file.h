// Open files, and how they are shared.
//
// CreateFileW is told what the caller does with the file and what others may do meanwhile. It fails with
// ERROR_SHARING_VIOLATION when that conflicts with another opening that still lasts, in this process or
// another. Programs that don't use CreateFileW are not bound by this. A file that such a program has locked
// whole with fcntl, as office programs do while they show it, can be read, but not opened for writing.
// Devices and pipes can be opened, and are always shared. Paths such as /dev/stdout mean the process's own
// descriptor, which is shared as well. A call that fails leaves its reason for GetLastError.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>

inline constexpr std::uint32_t GENERIC_READ = 0x80000000, GENERIC_WRITE = 0x40000000;
inline constexpr std::uint32_t FILE_SHARE_READ = 1, FILE_SHARE_WRITE = 2;
// CREATE_ALWAYS empties an existing file, but only after the check for sharing.
enum file_disposition { CREATE_NEW = 1, CREATE_ALWAYS, OPEN_EXISTING, OPEN_ALWAYS };
enum file_origin { FILE_BEGIN, FILE_CURRENT, FILE_END };

namespace win {

inline constexpr std::uint32_t share_all = FILE_SHARE_READ | FILE_SHARE_WRITE;

// Owns a descriptor, which child processes don't inherit. Nothing is buffered.
class file {
  public:
    file() = default;
    file(int descriptor, bool is_plain) : descriptor_(descriptor), is_plain_(is_plain) {}
    file(file&& other) noexcept { *this = std::move(other); }
    file& operator=(file&& other) noexcept {
        std::swap(descriptor_, other.descriptor_);
        std::swap(is_plain_, other.is_plain_);
        return *this;
    }
    // After writing, call close() before: it tells whether all bytes have arrived.
    ~file() { (void)close(); }

    explicit operator bool() const { return descriptor_ >= 0; }
    int descriptor() const { return descriptor_; }
    // Whether it is neither a device nor a pipe.
    bool is_plain() const { return is_plain_; }
    // Returns false when the system reports only now that something was not written.
    [[nodiscard]] bool close();

    // Reads the bytes that are available at once. Returns their number, 0 at the end, -1 on failure.
    [[nodiscard]] std::int64_t read(std::span<char> room);
    // Reads without moving the position, even from a plain file opened for writing if its permissions allow.
    [[nodiscard]] std::int64_t read_at(std::int64_t position, std::span<char> room) const;
    // Reads from the position to the end.
    [[nodiscard]] std::optional<std::string> read_rest();
    // Returns true when all is written. At the end of a plain file, a write that fails leaves nothing behind.
    [[nodiscard]] bool write(std::string_view bytes);
    // Makes each write go to the end of the file in one piece, also when other programs append to it.
    [[nodiscard]] bool set_appending(bool appends);

    // Returns the new position, or -1.
    std::int64_t seek(std::int64_t distance, file_origin origin);
    // Returns -1 for a device or pipe.
    std::int64_t size() const;
    [[nodiscard]] bool resize(std::int64_t size);
    // Reserves disk space for these bytes without changing the size; false on a full disk. resize() frees it.
    [[nodiscard]] bool reserve(std::int64_t position, std::int64_t count);
    // Waits until the disk has taken all that was written. Network folders, and those with quotas, may report
    // only here that they are full.
    [[nodiscard]] bool settle();

    // Whether a program that doesn't use CreateFileW has locked the whole file.
    bool is_locked_whole() const;
    // For short work on a file that several programs share: waits until no other opening that has called this
    // changes the file or, with `changes`, has it open at all. Returns false after ten seconds, since a
    // program that may only read the file could keep all others waiting.
    [[nodiscard]] bool wait_for_turn(bool changes);

  private:
    void take_back(std::size_t written);

    int descriptor_ = -1;
    bool is_plain_ = false;
};

// Works as CreateFileW, also for a path that is no UTF-8 or has a `\` in a name.
[[nodiscard]] file open_file(const std::string& native_path, std::uint32_t access, std::uint32_t sharing,
                             file_disposition disposition);

// Copies from the position of `source` to its end.
[[nodiscard]] bool copy_bytes(file& source, file& target);

// Reads a whole file, or a pipe until all its writers have closed it.
[[nodiscard]] std::optional<std::string> read_file(std::u16string_view path);
// Refuses devices and pipes, which may never end.
[[nodiscard]] std::optional<std::string> read_plain_file(std::u16string_view path);

// Makes a file that does not exist yet. Other programs never see it without its contents.
[[nodiscard]] bool create_file(std::u16string_view path, std::string_view bytes);

}  // namespace win

[[nodiscard]] win::file CreateFileW(std::u16string_view path, std::uint32_t access, std::uint32_t sharing,
                                    file_disposition disposition);
