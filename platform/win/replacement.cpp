#include "win/replacement.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <ctime>
#include <memory>

#include "win/error.h"
#include "win/path.h"

namespace win {

namespace {

constexpr std::string_view prefix = ".orvant-", suffix = ".new";
constexpr std::time_t surely_abandoned = 10;  // seconds; a new file is not locked at once

std::string folder_of(const std::string& path) { return path.substr(0, path.rfind('/') + 1) + "./"; }

std::string own_name(int descriptor) { return "/proc/self/fd/" + std::to_string(descriptor); }

std::string unused_name(const std::string& folder) {
    static std::atomic<unsigned> count{0};
    std::string name = folder;
    name.append(prefix).append(std::to_string(getpid())).append("-").append(std::to_string(++count));
    return name.append(suffix);
}

// Folders on other machines tell of failed writes whenever a descriptor of the file is closed.
bool tells_no_failure(int descriptor) {
    const int second = fcntl(descriptor, F_DUPFD_CLOEXEC, 0);
    return second < 0 || close(second) == 0 || fail_with_errno();
}

std::optional<std::string> written_by(const contents_writer& write) {
    file memory(memfd_create("contents", MFD_CLOEXEC), true);
    if (!memory) return fail_with_errno(), std::nullopt;
    if (!write(memory) || memory.seek(0, FILE_BEGIN) != 0) return std::nullopt;
    return memory.read_rest();
}

// The end is written first, and the disk has taken it before anything is lost.
bool overwrite(file& opened, std::string_view bytes) {
    const std::int64_t former = opened.size(), size = std::ssize(bytes), common = std::min(former, size);
    const auto write = [&](std::int64_t start, std::int64_t end) {
        return opened.seek(start, FILE_BEGIN) == start &&
               opened.write(
                   bytes.substr(static_cast<std::size_t>(start), static_cast<std::size_t>(end - start)));
    };
    const bool has_room = opened.reserve(0, size) || GetLastError() != ERROR_DISK_FULL;
    if (!has_room || !write(common, size) || !opened.settle()) {
        const std::uint32_t reason = GetLastError();
        (void)opened.resize(former);
        return SetLastError(reason), false;
    }
    return write(0, common) && opened.resize(size) && opened.settle();
}

}  // namespace

std::string without_links(const std::string& path) {
    const std::unique_ptr<char, decltype(&std::free)> real(realpath(path.c_str(), nullptr), std::free);
    if (real) return real.get();
    constexpr int most_links = 40;
    std::string last = path;
    char target[PATH_MAX];
    for (int i = 0; i < most_links; ++i) {
        const ssize_t length = readlink(last.c_str(), target, sizeof target);
        if (length < 0) return last;
        const std::string next(target, static_cast<std::size_t>(length));
        last = next.starts_with('/') ? next : folder_of(last) + next;
    }
    return path;
}

int rename_to_new(const std::string& source, const std::string& target) {
    if (renameat2(AT_FDCWD, source.c_str(), AT_FDCWD, target.c_str(), RENAME_NOREPLACE) == 0) return 0;
    if (errno != EINVAL && errno != ENOSYS) return -1;
    // Not every file system can refuse by itself.
    struct stat status;
    if (lstat(target.c_str(), &status) == 0) return errno = EEXIST, -1;
    return rename(source.c_str(), target.c_str());
}

replacement::replacement(const std::string& path) : path_(path) {
    constexpr mode_t new_file_mode = 0666;
    const std::string folder = folder_of(path_);
    int descriptor = open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, new_file_mode);
    if (descriptor >= 0 && access(own_name(descriptor).c_str(), F_OK) != 0)
        close(std::exchange(descriptor, -1));
    if (descriptor < 0) {
        name_ = unused_name(folder);
        descriptor = open(name_.c_str(), O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, new_file_mode);
        if (descriptor < 0) {
            name_.clear();
            fail_with_errno();
            return;
        }
        flock(descriptor, LOCK_EX | LOCK_NB);
    }
    contents_ = file(descriptor, true);
}

replacement::~replacement() {
    if (!name_.empty()) unlink(name_.c_str());
}

bool replacement::resemble(const struct stat& former) {
    const int descriptor = contents_.descriptor();
    struct stat status;
    if (fstat(descriptor, &status) != 0) return fail_with_errno();
    const bool is_owned = status.st_uid == former.st_uid && status.st_gid == former.st_gid;
    // Changing the owner takes some permissions away.
    return (is_owned || fchown(descriptor, former.st_uid, former.st_gid) == 0) &&
                   fchmod(descriptor, former.st_mode & 07777) == 0
               ? true
               : fail_with_errno();
}

bool replacement::give_name() {
    if (!name_.empty()) return true;
    std::string name = unused_name(folder_of(path_));
    if (linkat(AT_FDCWD, own_name(contents_.descriptor()).c_str(), AT_FDCWD, name.c_str(),
               AT_SYMLINK_FOLLOW) != 0)
        return false;
    name_ = std::move(name);
    return true;
}

bool replacement::settle() { return is_settled_ || (is_settled_ = contents_.settle()); }

bool replacement::put(bool replaces) {
    struct stat former;
    const bool is_taken = replaces && lstat(path_.c_str(), &former) == 0
                              ? settle()
                              : is_settled_ || tells_no_failure(contents_.descriptor());
    if (!is_taken) return false;
    const bool is_put =
        give_name() && (replaces ? rename(name_.c_str(), path_.c_str()) : rename_to_new(name_, path_)) == 0;
    if (!is_put) return fail_with_errno();
    name_.clear();
    return contents_.close();
}

renewal::renewal(std::u16string_view path)
    : former_(CreateFileW(path, GENERIC_WRITE, share_all, OPEN_EXISTING)) {
    struct stat status;
    if (!former_ ? GetLastError() != ERROR_FILE_NOT_FOUND : !former_.is_plain()) return;
    const std::string target = without_links(native_path(path));
    clear_abandoned(target);
    made_.emplace(target);
    if (!former_) return;
    resembles_ = *made_ && fstat(former_.descriptor(), &status) == 0 && made_->resemble(status);
    // A folder that is closed to this user may have files that are not.
    if (!*made_) made_.emplace("/var/tmp/");
}

bool renewal::put() {
    if (!made_) return former_.close();
    if (resembles_ && !made_->settle()) return false;
    if (resembles_ && made_->put(true)) return true;
    if (!former_) return false;
    file& made = made_->contents();
    const std::int64_t size = made.size();
    if (size && !former_.reserve(0, size) && GetLastError() == ERROR_DISK_FULL) return false;
    return made.seek(0, FILE_BEGIN) == 0 && copy_bytes(made, former_) && former_.resize(size) &&
           former_.close();
}

bool rewrite(std::u16string_view path, file& opened, const contents_writer& write) {
    struct stat former;
    if (fstat(opened.descriptor(), &former) != 0) return fail_with_errno();
    const std::string target = without_links(native_path(path));
    clear_abandoned(target);
    if (replacement next(target); next && next.resemble(former)) {
        if (!write(next.contents()) || !next.settle()) return false;
        if (next.put(true)) return true;
    }
    const std::optional<std::string> bytes = written_by(write);
    return bytes && overwrite(opened, *bytes);
}

bool save_file(std::u16string_view path, const contents_writer& write) {
    file former = CreateFileW(path, GENERIC_WRITE, share_all, OPEN_EXISTING);
    if (!former && GetLastError() == ERROR_FILE_NOT_FOUND) {
        const std::string target = without_links(native_path(path));
        clear_abandoned(target);
        replacement made(target);
        return made && write(made.contents()) && made.settle() && made.put(false);
    }
    if (!former) return false;
    if (former.is_plain()) return rewrite(path, former, write) && former.close();
    const std::optional<std::string> bytes = written_by(write);
    return bytes && former.write(*bytes) && former.close();
}

void clear_abandoned(const std::string& path) {
    const std::string folder = folder_of(path);
    const auto names = names_in(folder);
    if (!names) return;
    for (const std::string& name : *names) {
        if (!name.starts_with(prefix) || !name.ends_with(suffix)) continue;
        const std::string whole = folder + name;
        const file left(open(whole.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK | O_NOFOLLOW), true);
        struct stat status;
        if (left && fstat(left.descriptor(), &status) == 0 && S_ISREG(status.st_mode) &&
            std::abs(std::time(nullptr) - status.st_mtime) > surely_abandoned &&
            flock(left.descriptor(), LOCK_EX | LOCK_NB) == 0)
            unlink(whole.c_str());
    }
}

}  // namespace win
