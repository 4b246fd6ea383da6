#include "win/replacement.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <climits>
#include <cstdlib>
#include <ctime>
#include <memory>
#include <mutex>
#include <set>
#include <vector>

#include "win/error.h"
#include "win/path.h"

namespace win {

namespace {

constexpr std::string_view prefix = ".orvant-", suffix = ".new";
// In seconds. The process that makes a younger file may not have locked it yet.
constexpr std::time_t surely_abandoned = 10;

std::string folder_of(const std::string& path) { return path.substr(0, path.rfind('/') + 1) + "./"; }

std::string own_name(int descriptor) { return "/proc/self/fd/" + std::to_string(descriptor); }

std::string unused_name(const std::string& folder) {
    static std::atomic<unsigned> count{0};
    std::string name = folder;
    name.append(prefix).append(std::to_string(getpid())).append("-").append(std::to_string(++count));
    return name.append(suffix);
}

// Folders of the network report failed writes whenever a descriptor of the file is closed.
bool tells_no_failure(int descriptor) {
    const int second = fcntl(descriptor, F_DUPFD_CLOEXEC, 0);
    return second < 0 || close(second) == 0 || fail_with_errno();
}

// Writes the contents to a file in memory; returns an empty `file` when that fails.
file written_by(const contents_writer& write) {
    file memory(memfd_create("contents", MFD_CLOEXEC), true);
    if (!memory) fail_with_errno();
    if (!memory || !write(memory) || memory.seek(0, FILE_BEGIN) != 0) return {};
    return memory;
}

bool copy_part(const file& source, file& target, std::int64_t start, std::int64_t end) {
    std::vector<char> block(256 * 1024);
    if (target.seek(start, FILE_BEGIN) != start) return false;
    while (start < end) {
        const std::span room = std::span(block).first(std::min(block.size(), std::size_t(end - start)));
        const std::int64_t count = source.read_at(start, room);
        if (count <= 0 || !target.write({block.data(), static_cast<std::size_t>(count)})) return false;
        start += count;
    }
    return true;
}

// Returns the access list of a file; empty when it has none, or the file system knows none.
std::string access_list(int descriptor, const char* kind) {
    std::string list(std::max<ssize_t>(fgetxattr(descriptor, kind, nullptr, 0), 0), '\0');
    list.resize(std::max<ssize_t>(fgetxattr(descriptor, kind, list.data(), list.size()), 0));
    return list;
}

// Copies the lists that give access to further users and groups. A new file may have got one from its folder.
bool copy_access_lists(int from, int to) {
    for (const char* kind : {"system.posix_acl_access", "system.nfs4_acl", "system.cifs_acl"}) {
        const std::string wanted = access_list(from, kind);
        if (access_list(to, kind) == wanted) continue;
        if (wanted.empty() ? fremovexattr(to, kind) != 0
                           : fsetxattr(to, kind, wanted.data(), wanted.size(), 0) != 0)
            return false;
    }
    return true;
}

}  // namespace

bool settle_name(const std::string& path) {
    file folder(open(folder_of(path).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC), false);
    return !folder || folder.settle();
}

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
    // This file system can't refuse to replace a file, so a check comes first.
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

bool replacement::resemble(const file& former) {
    constexpr auto same_owner = static_cast<uid_t>(-1);
    const int descriptor = contents_.descriptor();
    struct stat status, wanted;
    if (fstat(descriptor, &status) != 0 || fstat(former.descriptor(), &wanted) != 0) return fail_with_errno();
    // Without the same group, the group's permissions would let other users in.
    const bool has_group =
        status.st_gid == wanted.st_gid || fchown(descriptor, same_owner, wanted.st_gid) == 0;
    if (!has_group) return fail_with_errno();
    const bool is_owned =
        status.st_uid == wanted.st_uid || fchown(descriptor, wanted.st_uid, wanted.st_gid) == 0;
    const mode_t mode = wanted.st_mode & (is_owned ? 07777 : 0777);
    // fchmod comes last: a change of owner clears some permissions, and an access list changes the group's.
    const bool is_open_to_same =
        copy_access_lists(former.descriptor(), descriptor) && fchmod(descriptor, mode) == 0;
    return is_owned && is_open_to_same ? true : fail_with_errno();
}

void replacement::resemble_former() {
    const file former(open(path_.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC), false);
    struct stat status;
    // The permissions of another user's file don't tell what this user wants.
    if (!former || fstat(former.descriptor(), &status) != 0 || status.st_uid != geteuid()) return;
    (void)resemble(former);  // what can't be the same stays different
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

bool replacement::settle() { return is_settled_ || !lasts_ || (is_settled_ = contents_.settle()); }

bool replacement::place(bool replaces) {
    struct stat former;
    const bool is_taken = replaces && lstat(path_.c_str(), &former) == 0
                              ? settle()
                              : is_settled_ || tells_no_failure(contents_.descriptor());
    if (!is_taken) return false;
    const bool is_put =
        give_name() && (replaces ? rename(name_.c_str(), path_.c_str()) : rename_to_new(name_, path_)) == 0;
    if (!is_put) return fail_with_errno();
    name_.clear();
    return !is_settled_ || settle_name(path_);
}

// Writes the part behind the former end first, and waits for the disk, before any old byte is overwritten.
bool overwrite(file& former, const file& made) {
    const std::int64_t before = former.size(), size = made.size(), common = std::min(before, size);
    const bool has_room = !size || former.reserve(0, size) || GetLastError() != ERROR_DISK_FULL;
    if (!has_room || !copy_part(made, former, common, size) || !former.settle()) {
        const std::uint32_t reason = GetLastError();
        (void)former.resize(before);
        return SetLastError(reason), false;
    }
    if (!copy_part(made, former, 0, common) || !former.resize(size)) return false;
    if (struct stat status; fstat(made.descriptor(), &status) == 0) {
        const timespec times[] = {{0, UTIME_OMIT}, status.st_mtim};
        futimens(former.descriptor(), times);
    }
    return former.settle();
}

renewal::renewal(std::u16string_view path)
    : renewal(path, CreateFileW(path, GENERIC_WRITE, share_all, OPEN_EXISTING)) {}

renewal::renewal(std::u16string_view path, file former) : former_(std::move(former)) {
    if (!former_ ? GetLastError() != ERROR_FILE_NOT_FOUND : !former_.is_plain()) return;
    const std::string target = without_links(native_path(path));
    clear_abandoned(target);
    made_.emplace(target);
    if (!former_) return;
    resembles_ = *made_ && made_->resemble(former_);
    // A user who may not make files in the folder may still write to this one, so use another folder.
    if (!*made_) made_.emplace("/var/tmp/");
}

bool renewal::put() {
    if (!made_) return former_.close();
    if (resembles_ && !made_->settle()) return false;
    if (resembles_ && made_->put(true)) return true;
    return former_ && overwrite(former_, made_->contents()) && former_.close();
}

bool rewrite(std::u16string_view path, file& opened, const contents_writer& write, const claims* kept) {
    const std::string target = without_links(native_path(path));
    clear_abandoned(target);
    if (replacement next(target); next && next.resemble(opened)) {
        if (!write(next.contents()) || !next.settle()) return false;
        if (kept && !claim(next.contents(), *kept)) return false;
        if (next.place(true))
            return kept ? std::swap(opened, next.contents()), true : next.contents().close();
    }
    file made = written_by(write);
    return made && overwrite(opened, made);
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
    file made = written_by(write);
    return made && copy_bytes(made, former) && former.close();
}

void clear_abandoned(const std::string& path) {
    static std::mutex lock;
    // Remembers the folders that need no clearing, since reading a large one takes long. Never destroyed:
    // other threads may save while the process ends.
    static auto& clear = *new std::set<std::array<std::uint64_t, 5>>;
    const std::string folder = folder_of(path);
    struct statx found;
    if (statx(AT_FDCWD, folder.c_str(), 0, STATX_INO | STATX_BTIME, &found) != 0) return;
    // A new folder may get the inode number of a deleted one, so the time of its creation is compared, too.
    const std::array<std::uint64_t, 5> place{found.stx_dev_major, found.stx_dev_minor, found.stx_ino,
                                             static_cast<std::uint64_t>(found.stx_btime.tv_sec),
                                             found.stx_btime.tv_nsec};
    const std::lock_guard held(lock);
    if (clear.contains(place)) return;
    const auto names = names_in(folder);
    bool may_be_left = false;
    for (const std::string& name : names.value_or(std::vector<std::string>())) {
        if (!name.starts_with(prefix) || !name.ends_with(suffix)) continue;
        const std::string whole = folder + name;
        const file left(open(whole.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK | O_NOFOLLOW), true);
        struct stat status;
        if (!left || fstat(left.descriptor(), &status) != 0 || !S_ISREG(status.st_mode)) continue;
        const bool is_young = std::abs(std::time(nullptr) - status.st_mtime) <= surely_abandoned;
        if (!is_young && flock(left.descriptor(), LOCK_EX | LOCK_NB) == 0) unlink(whole.c_str());
        may_be_left |= is_young;
    }
    if (!may_be_left) clear.insert(place);
}

}  // namespace win
