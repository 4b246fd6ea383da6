// Before anything is written, the archive is read once for its sizes and names. Each folder on the way to a
// file is then opened from the one above it, and never through a link, so that nothing lands elsewhere,
// whatever the archive or another program has put there.
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <filesystem>
#include <set>
#include <vector>

#include "shr/archive.h"
#include "shr/archive/names.h"
#include "win/allowance.h"
#include "win/path.h"
#include "win/replacement.h"
#include "win/utf8.h"

namespace shr {

namespace {

using enum archive_failure;

constexpr int folder_flags = O_PATH | O_DIRECTORY | O_CLOEXEC;

bool is_below(std::u16string_view path, std::u16string_view folder) {
    return path.starts_with(folder) && (path.size() == folder.size() || path[folder.size()] == u'/');
}

// The entries to unpack: all when no names are given.
class choice {
  public:
    explicit choice(std::optional<std::span<const std::u16string>> names) : takes_all_(!names) {
        if (!names) return;
        found_.resize(names->size());
        for (const std::u16string& name : *names) names_.push_back(inner_path(name).value_or(u""));
    }

    bool takes(std::u16string_view path) {
        bool is_taken = takes_all_;
        for (std::size_t i = 0; i < names_.size(); ++i)
            if (!names_[i].empty() && is_below(path, names_[i])) is_taken = found_[i] = true;
        return is_taken;
    }
    bool has_found_all() const { return std::ranges::find(found_, false) == found_.end(); }

  private:
    bool takes_all_;
    std::vector<std::u16string> names_;
    std::vector<bool> found_;
};

class unpacker {
  public:
    unpacker(const std::string& folder, archive_watcher* watcher)
        : root_(open(folder.c_str(), folder_flags), false), watcher_(watcher) {}

    explicit operator bool() const { return bool(root_); }

    bool has_room(std::int64_t bytes) const {
        struct statvfs disk;
        return fstatvfs(root_.descriptor(), &disk) != 0 ||
               static_cast<std::uint64_t>(bytes) / disk.f_frsize < disk.f_bavail;
    }

    archive_failure write(archive_reader& archive, const packed_entry& entry, const std::string& path) {
        if (watcher_ && !watcher_->begun(entry.name)) return cancelled;
        if (entry.kind == packed_kind::folder) {
            if (!enter(path)) return not_written;
            if (entry.permissions && made_.contains(path)) limit_folder(entry.permissions);
            return none;
        }
        const std::size_t slash = path.rfind('/');
        if (!enter(slash == path.npos ? "" : path.substr(0, slash))) return not_written;
        const int folder = folder_ ? folder_.descriptor() : root_.descriptor();
        win::replacement made("/proc/self/fd/" + std::to_string(folder) + "/" + path.substr(slash + 1));
        if (!made) return not_written;
        made.resemble_former();
        // An archive may hold a file many times; only its first copy waits until the disk has it.
        if (!made_.insert(path).second) made.need_not_last();
        const archive_failure failure = copy(archive, made.contents());
        if (failure != none) return failure;
        describe(made.contents().descriptor(), entry);
        return made.put(true) ? none : not_written;
    }

  private:
    // Opens the folder and makes missing ones. It stays open: its entries mostly follow each other.
    bool enter(const std::string& path) {
        if (path == entered_) return true;
        entered_.clear();
        folder_ = {};
        for (std::size_t begin = 0; begin < path.size();) {
            const std::size_t end = std::min(path.find('/', begin), path.size());
            const std::string part = path.substr(begin, end - begin);
            const int above = folder_ ? folder_.descriptor() : root_.descriptor();
            const bool is_made = mkdirat(above, part.c_str(), 0777) == 0;
            if (!is_made && errno != EEXIST) return folder_ = {}, false;
            // A few bytes of an archive may name thousands of nested folders.
            constexpr std::int64_t work_for_letter = 50;
            if (is_made) made_.insert(path.substr(0, end));
            if (is_made && !(win::allow_work(work_for_letter * end) && win::allow_memory(end)))
                return folder_ = {}, false;
            win::file next(openat(above, part.c_str(), folder_flags | O_NOFOLLOW), false);
            folder_ = std::move(next);
            if (!folder_) return false;
            begin = end + 1;
        }
        entered_ = path;
        return true;
    }

    archive_failure copy(archive_reader& archive, win::file& target) {
        for (;;) {
            const std::int64_t count = archive.read(block_);
            if (count < 0) return archive.failure();
            if (watcher_ && !watcher_->done(archive.position())) return cancelled;
            if (count == 0) return none;
            if (!target.write({block_.data(), static_cast<std::size_t>(count)})) return not_written;
        }
    }

    // The owner keeps all rights, since files are still to be written into the folder.
    void limit_folder(mode_t permissions) const {
        struct stat status;
        const std::string path = "/proc/self/fd/" + std::to_string(folder_.descriptor());
        if (stat(path.c_str(), &status) == 0)
            chmod(path.c_str(), status.st_mode & 0777 & (permissions | S_IRWXU));
    }

    // Sets permissions and time of a file. Users who may read a program may also start it.
    static void describe(int file, const packed_entry& entry) {
        struct stat status;
        if (fstat(file, &status) == 0) {
            mode_t mode = status.st_mode & 0777;
            if (entry.is_program) mode |= (mode & 0444) >> 2;
            if (entry.permissions) mode &= entry.permissions;
            fchmod(file, mode);
        }
        const timespec times[] = {{0, UTIME_OMIT}, {entry.time, 0}};
        if (entry.time >= 0) futimens(file, times);
    }

    win::file root_, folder_;     // folder_ is empty while the root is entered
    std::set<std::string> made_;  // the folders and files that were made
    std::string entered_, block_ = std::string(256 * 1024, '\0');
    archive_watcher* watcher_;
};

// Adds up the sizes of the chosen entries.
archive_failure look_through(archive_reader& archive, choice& chosen, std::int64_t& bytes) {
    while (const auto entry = archive.next()) {
        const auto path = inner_path(entry->name);
        const std::int64_t size = std::max<std::int64_t>(entry->size, 0);
        if (path && chosen.takes(*path) && __builtin_add_overflow(bytes, size, &bytes)) return disk_full;
    }
    if (archive.failure() != none) return archive.failure();
    return chosen.has_found_all() ? none : not_there;
}

archive_failure write_chosen(archive_reader& archive, choice& chosen, unpacker& writer) {
    archive_failure result = none;
    while (const auto entry = archive.next()) {
        const auto path = inner_path(entry->name);
        if (!chosen.takes(path.value_or(u""))) continue;
        const bool is_folder = entry->kind == packed_kind::folder;
        if (path && path->empty() && is_folder) continue;
        if (!path || path->empty() || entry->kind == packed_kind::other) {
            result = left_out;
            continue;
        }
        const archive_failure failure = writer.write(archive, *entry, win::to_utf8(*path));
        if (failure != none) return failure;
    }
    return archive.failure() != none ? archive.failure() : result;
}

}  // namespace

archive_failure unpack_archive(std::u16string_view path, std::u16string_view password,
                               std::u16string_view folder,
                               std::optional<std::span<const std::u16string>> names,
                               archive_watcher* watcher) {
    choice chosen(names);
    std::int64_t bytes = 0;
    archive_reader first(path, password);
    const archive_failure failure = look_through(first, chosen, bytes);
    if (failure != none) return failure;

    const std::string target = win::native_path(folder);
    std::error_code error;
    std::filesystem::create_directories(target, error);
    unpacker writer(target, watcher);
    if (!writer) return not_written;
    if (!writer.has_room(bytes)) return disk_full;
    if (!first.may_hold(bytes)) return too_dense;

    archive_reader archive(path, password);
    if (watcher && !watcher->total(archive.size())) return cancelled;
    return write_chosen(archive, chosen, writer);
}

}  // namespace shr
