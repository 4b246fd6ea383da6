// Files are shared by means of locks on bytes far behind all data. Each claim (reading, writing, and denying
// either to others) has a range of bytes. An opening locks one byte in the range of each of its claims, then
// looks for locks in the ranges of the opposite claims. The locks end with the opening, not with the process.
#include "win/file.h"

#include <fcntl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <chrono>
#include <vector>

#include "win/error.h"
#include "win/path.h"
#include "win/replacement.h"

namespace win {

namespace {

// The numbers of opposite claims differ in the lowest bit.
enum claim { reads, denies_reading, writes, denies_writing, claim_count };
constexpr off_t range_size = off_t{1} << 48, first_range = off_t{1} << 62, turn_byte = first_range - 1;
constexpr int sharing_tries = 4;
constexpr mode_t new_file_mode = 0666;

template <typename Call>
auto uninterrupted(Call call) {
    auto result = call();
    while (result < 0 && errno == EINTR) result = call();
    if (result < 0) fail_with_errno();
    return result;
}

struct flock lock_of(int type, off_t start, off_t length) {
    return {.l_type = static_cast<short>(type), .l_whence = SEEK_SET, .l_start = start, .l_len = length};
}

// Finds another opening's lock in this range. One that begins at the start of the file is another program's,
// which has locked the whole file.
enum class found_lock { none, claim, whole_file };
found_lock look_for_lock(int descriptor, off_t start, off_t length) {
    auto other = lock_of(F_WRLCK, start, length);
    if (fcntl(descriptor, F_OFD_GETLK, &other) != 0 || other.l_type == F_UNLCK) return found_lock::none;
    return other.l_start == 0 ? found_lock::whole_file : found_lock::claim;
}

// Locks a byte for each claim; returns false when another opening opposes one. Each opening has a byte of its
// own, since a descriptor that can't read can only lock exclusively. On a file system without locks every
// claim is allowed. A file that another program has locked whole can be opened for reading, without locks.
bool stake(int descriptor, bool can_read, const bool (&claims)[claim_count]) {
    const off_t own_byte = off_t{getpid()} << 24 | descriptor;
    const auto can_pass = [&](found_lock found) {
        return found == found_lock::whole_file && !claims[writes];
    };
    for (int each = 0; each < claim_count; ++each) {
        auto own = lock_of(can_read ? F_RDLCK : F_WRLCK, first_range + each * range_size + own_byte, 1);
        if (!claims[each] || fcntl(descriptor, F_OFD_SETLK, &own) == 0) continue;
        if (errno != EAGAIN && errno != EACCES) return true;
        if (!can_pass(look_for_lock(descriptor, own.l_start, 1))) return false;
    }
    for (int each = 0; each < claim_count; ++each) {
        if (!claims[each]) continue;
        const auto found = look_for_lock(descriptor, first_range + (each ^ 1) * range_size, range_size);
        if (found != found_lock::none && !can_pass(found)) return false;
    }
    return true;
}

// Two openings at the same moment see each other's locks: both unlock, and try again after different times.
bool share(int descriptor, bool can_read, std::uint32_t access, std::uint32_t sharing) {
    const bool claims[claim_count] = {(access & GENERIC_READ) != 0, !(sharing & FILE_SHARE_READ),
                                      (access & GENERIC_WRITE) != 0, !(sharing & FILE_SHARE_WRITE)};
    for (int tries = 1; !stake(descriptor, can_read, claims); ++tries) {
        if (tries == sharing_tries) return SetLastError(ERROR_SHARING_VIOLATION), false;
        auto all = lock_of(F_UNLCK, first_range, 0);
        fcntl(descriptor, F_OFD_SETLK, &all);
        usleep(static_cast<useconds_t>(std::chrono::steady_clock::now().time_since_epoch().count() % 251));
    }
    return true;
}

int open_native(const std::string& path, int flags) {
    return uninterrupted([&] { return open(path.c_str(), flags | O_CLOEXEC | O_NOCTTY, new_file_mode); });
}

// Returns the descriptor that a path such as /dev/stdout stands for, or -1. Opening the path anew would give
// a position of its own, and other writers to the same file would overwrite the text.
int own_descriptor(const std::string& path) {
    constexpr std::string_view standard[] = {"/dev/stdin", "/dev/stdout", "/dev/stderr"};
    if (const auto found = std::ranges::find(standard, path); found != std::end(standard))
        return static_cast<int>(found - standard);
    for (const std::string_view folder : {"/dev/fd/", "/proc/self/fd/"}) {
        int number = -1;
        const char* end = path.data() + path.size();
        if (path.starts_with(folder) && std::from_chars(path.data() + folder.size(), end, number).ptr == end)
            return number;
    }
    return -1;
}

// Duplicates one of the process's own descriptors. The file counts as a device, so that nobody locks it,
// truncates it or sets its position.
file share_descriptor(int own, std::uint32_t access) {
    const int mode = uninterrupted([&] { return fcntl(own, F_GETFL); });
    if (mode < 0) return {};
    const bool fits =
        (mode & O_ACCMODE) == O_RDWR || (mode & O_ACCMODE) == (access & GENERIC_WRITE ? O_WRONLY : O_RDONLY);
    if (!fits) return SetLastError(ERROR_ACCESS_DENIED), file();
    return {uninterrupted([&] { return fcntl(own, F_DUPFD_CLOEXEC, 0); }), false};
}

}  // namespace

bool file::close() {
    const int closed = std::exchange(descriptor_, -1);
    return closed < 0 || ::close(closed) == 0 || fail_with_errno();
}

std::int64_t file::read(std::span<char> room) {
    return uninterrupted([&] { return ::read(descriptor_, room.data(), room.size()); });
}

std::int64_t file::read_at(std::int64_t position, std::span<char> room) const {
    return uninterrupted([&] { return pread(descriptor_, room.data(), room.size(), position); });
}

std::optional<std::string> file::read_rest() try {
    std::string bytes(static_cast<std::size_t>(std::max<std::int64_t>(size(), 0)) + 256, '\0');
    for (std::size_t used = 0;;) {
        if (used == bytes.size()) bytes.resize(used * 2);
        const std::int64_t count = read(std::span(bytes).subspan(used));
        if (count < 0) return std::nullopt;
        if (count == 0) return bytes.resize(used), std::move(bytes);
        used += static_cast<std::size_t>(count);
    }
} catch (const std::bad_alloc&) {
    SetLastError(ERROR_NOT_ENOUGH_MEMORY);
    return std::nullopt;
}

bool file::write(std::string_view bytes) {
    for (std::size_t written = 0; written < bytes.size();) {
        const std::string_view rest = bytes.substr(written);
        const ssize_t count = uninterrupted([&] { return ::write(descriptor_, rest.data(), rest.size()); });
        if (count <= 0) return take_back(written), false;
        written += static_cast<std::size_t>(count);
    }
    return true;
}

// Cuts off the part that a failed write has written, unless something else has been written behind it.
void file::take_back(std::size_t written) {
    const std::uint32_t reason = GetLastError();
    const std::int64_t end = written && is_plain_ ? seek(0, FILE_CURRENT) : -1;
    if (end >= 0 && end == size()) {
        const std::int64_t start = end - static_cast<std::int64_t>(written);
        (void)resize(start);
        seek(start, FILE_BEGIN);
    }
    SetLastError(reason);
}

bool file::set_appending(bool appends) {
    return fcntl(descriptor_, F_SETFL, appends ? O_APPEND : 0) == 0 || fail_with_errno();
}

std::int64_t file::seek(std::int64_t distance, file_origin origin) {
    static_assert(FILE_BEGIN == SEEK_SET && FILE_CURRENT == SEEK_CUR && FILE_END == SEEK_END);
    return uninterrupted([&] { return lseek(descriptor_, distance, origin); });
}

std::int64_t file::size() const {
    struct stat status;
    return is_plain_ && fstat(descriptor_, &status) == 0 ? status.st_size : -1;
}

bool file::resize(std::int64_t size) {
    return uninterrupted([&] { return ftruncate(descriptor_, size); }) == 0;
}

bool file::reserve(std::int64_t position, std::int64_t count) {
    rlimit longest;
    if (getrlimit(RLIMIT_FSIZE, &longest) == 0 && static_cast<rlim_t>(position + count) > longest.rlim_cur)
        return SetLastError(ERROR_DISK_FULL), false;
    return uninterrupted([&] { return fallocate(descriptor_, FALLOC_FL_KEEP_SIZE, position, count); }) == 0;
}

// EINVAL: this file system knows no fsync.
bool file::settle() {
    return uninterrupted([&] { return fsync(descriptor_); }) == 0 || errno == EINVAL;
}

bool claim(const file& made, const claims& wanted) {
    return share(made.descriptor(), true, wanted.access, wanted.sharing);
}

bool file::is_locked_whole() const { return look_for_lock(descriptor_, 0, 0) == found_lock::whole_file; }

bool file::wait_for_turn(bool changes) {
    using namespace std::chrono;
    const auto end = steady_clock::now() + 10s;
    auto turn = lock_of(changes ? F_WRLCK : F_RDLCK, turn_byte, 1);
    for (useconds_t pause = 50; fcntl(descriptor_, F_OFD_SETLK, &turn) != 0;
         pause = std::min(2 * pause, 5000U)) {
        if (errno != EAGAIN && errno != EACCES) return true;  // a file system without locks
        if (steady_clock::now() > end) return SetLastError(ERROR_SHARING_VIOLATION), false;
        usleep(pause);
    }
    return true;
}

bool copy_bytes(file& source, file& target) {
    std::vector<char> block(256 * 1024);
    for (;;) {
        const std::int64_t count = source.read(block);
        if (count <= 0) return count == 0;
        if (!target.write({block.data(), static_cast<std::size_t>(count)})) return false;
    }
}

std::optional<std::string> read_file(std::u16string_view path) {
    file opened = CreateFileW(path, GENERIC_READ, share_all, OPEN_EXISTING);
    return opened ? opened.read_rest() : std::nullopt;
}

std::optional<std::string> read_plain_file(std::u16string_view path) {
    if (!is_plain_file(path)) return SetLastError(ERROR_FILE_NOT_FOUND), std::nullopt;
    return read_file(path);
}

bool create_file(std::u16string_view path, std::string_view bytes) {
    const std::string name = native_path(path);
    if (bytes.empty()) return bool(file(open_native(name, O_WRONLY | O_CREAT | O_EXCL), true));
    replacement made(name);
    return made && made.contents().write(bytes) && made.put(false);
}

}  // namespace win

win::file CreateFileW(std::u16string_view path, std::uint32_t access, std::uint32_t sharing,
                      file_disposition disposition) {
    return win::open_file(win::native_path(path), access, sharing, disposition);
}

win::file win::open_file(const std::string& name, std::uint32_t access, std::uint32_t sharing,
                         file_disposition disposition) {
    if (const int own = win::own_descriptor(name); own >= 0) return win::share_descriptor(own, access);
    const int creation = disposition == OPEN_EXISTING ? 0
                         : disposition == CREATE_NEW  ? O_CREAT | O_EXCL
                                                      : O_CREAT;
    const bool only_writes = access == GENERIC_WRITE;
    struct stat status;
    // A pipe that is written to is opened for writing alone, or this process would count as its reader, too.
    int mode = access & GENERIC_WRITE ? O_RDWR : O_RDONLY;
    if (only_writes && stat(name.c_str(), &status) == 0 && !S_ISREG(status.st_mode)) mode = O_WRONLY;
    int descriptor = win::open_native(name, mode | creation);
    if (descriptor < 0 && only_writes && GetLastError() == ERROR_ACCESS_DENIED)
        descriptor = win::open_native(name, (mode = O_WRONLY) | creation);
    if (descriptor < 0) return {};

    const bool is_known = fstat(descriptor, &status) == 0;
    win::file opened(descriptor, is_known && S_ISREG(status.st_mode));
    if (!is_known || S_ISDIR(status.st_mode)) return SetLastError(ERROR_ACCESS_DENIED), win::file();
    if (!opened.is_plain()) return opened;
    if (!win::share(descriptor, mode != O_WRONLY, access, sharing)) return {};
    if (disposition == CREATE_ALWAYS && !opened.resize(0)) return {};
    return opened;
}
