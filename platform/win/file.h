// Open files, and how they are shared.
//
// An opening tells what it does with the file and what others may do meanwhile. It fails with
// ERROR_SHARING_VIOLATION when either disagrees with an opening that still lasts, in this process or another.
// That binds all openings through here; others don't notice it. What a program has locked whole with fcntl,
// as office programs do while they show it, can be read, but not opened for writing. Devices and pipes can be
// opened, and are always shared; so is what /dev/stdout and its like name, which is the process's own,
// whatever it leads to. A call that fails leaves its reason for GetLastError.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>

inline constexpr std::uint32_t GENERIC_READ = 0x80000000, GENERIC_WRITE = 0x40000000;
inline constexpr std::uint32_t FILE_SHARE_READ = 1, FILE_SHARE_WRITE = 2;
// CREATE_ALWAYS empties a file that exists, once the sharing has allowed it.
enum file_disposition { CREATE_NEW = 1, CREATE_ALWAYS, OPEN_EXISTING, OPEN_ALWAYS };
enum file_origin { FILE_BEGIN, FILE_CURRENT, FILE_END };

namespace win {

inline constexpr std::uint32_t share_all = FILE_SHARE_READ | FILE_SHARE_WRITE;

// Owns a descriptor, which programs that are started don't inherit. Nothing is buffered.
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
    // A caller that has written calls close() before, which tells whether all has arrived.
    ~file() { (void)close(); }

    explicit operator bool() const { return descriptor_ >= 0; }
    int descriptor() const { return descriptor_; }
    // No device or pipe.
    bool is_plain() const { return is_plain_; }
    // False when the system tells only now that something was not written.
    [[nodiscard]] bool close();

    // As much as is there at once: 0 at the end, -1 on failure.
    [[nodiscard]] std::int64_t read(std::span<char> room);
    // Leaves the position alone. A plain file that is open for writing can be read so, if its permissions
    // allow.
    [[nodiscard]] std::int64_t read_at(std::int64_t position, std::span<char> room) const;
    // From the position to the end.
    [[nodiscard]] std::optional<std::string> read_rest();
    // True when all is written. At the end of a plain file it is all or nothing.
    [[nodiscard]] bool write(std::string_view bytes);
    // While it appends, each write goes to the end in one piece, wherever others have moved that.
    [[nodiscard]] bool set_appending(bool appends);

    // The new position, or -1.
    std::int64_t seek(std::int64_t distance, file_origin origin);
    // -1 for what is no plain file.
    std::int64_t size() const;
    [[nodiscard]] bool resize(std::int64_t size);
    // True when the disk has set room aside for these bytes. The size stays; resizing gives the room back.
    [[nodiscard]] bool reserve(std::int64_t position, std::int64_t count);
    // True when the disk has taken all that was written: folders on other machines, and those with quotas,
    // may tell only here that they are full.
    [[nodiscard]] bool settle();

    // Whether a program that does not open through here has locked all of it.
    bool is_locked_whole() const;
    // For short work on a file that all share: waits until no other opening that has called this changes the
    // file or, with `changes`, has it open at all. False after ten seconds, since a program that may only
    // read the file could keep all others waiting.
    [[nodiscard]] bool wait_for_turn(bool changes);

  private:
    void take_back(std::size_t written);

    int descriptor_ = -1;
    bool is_plain_ = false;
};

// From the position of the one to its end.
[[nodiscard]] bool copy_bytes(file& source, file& target);

// All of a file; of a pipe, what comes until nobody writes to it any more.
[[nodiscard]] std::optional<std::string> read_file(std::u16string_view path);
// Not from devices and pipes, which may never end.
[[nodiscard]] std::optional<std::string> read_plain_file(std::u16string_view path);

// Makes a file that does not exist. Nobody sees it without these bytes.
[[nodiscard]] bool create_file(std::u16string_view path, std::string_view bytes);

}  // namespace win

[[nodiscard]] win::file CreateFileW(std::u16string_view path, std::uint32_t access, std::uint32_t sharing,
                                    file_disposition disposition);
