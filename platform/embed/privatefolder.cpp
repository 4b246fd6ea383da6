#include "embed/privatefolder.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cstdlib>
#include <ctime>
#include <filesystem>

#include "win/file.h"
#include "win/path.h"
#include "win/utf8.h"

namespace embed {

namespace {

namespace fs = std::filesystem;

constexpr const char* kept_mark = "user.orvant.kept";
constexpr std::time_t week = 7 * 24 * 60 * 60;

std::string time_of(const struct stat& file) {
    return std::to_string(file.st_mtim.tv_sec) + '.' + std::to_string(file.st_mtim.tv_nsec);
}

// Whether a file may go: it has not been saved since its content was last kept elsewhere.
bool is_kept(const std::string& file) {
    struct stat now;
    if (lstat(file.c_str(), &now) != 0) return false;
    char mark[64];
    const ssize_t length = lgetxattr(file.c_str(), kept_mark, mark, sizeof mark);
    return length > 0 && time_of(now) == std::string(mark, static_cast<std::size_t>(length));
}

// Whether a leftover folder may be removed. ~private_folder makes its folder read-only, so nothing was
// saved there afterwards.
bool can_go(const std::string& folder, const struct stat& told) {
    if (told.st_mtime > std::time(nullptr) - week) return false;
    if ((told.st_mode & S_IWUSR) == 0) return true;
    const auto names = win::names_in(folder);
    if (!names) return false;
    for (const std::string& name : *names)
        if (!is_kept(folder + '/' + name)) return false;
    return true;
}

void remove_leftovers(const std::string& all) {
    const auto names = win::names_in(all);
    if (!names) return;
    for (const std::string& name : *names) {
        const std::string folder = all + '/' + name;
        const int opened = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
        if (opened < 0) continue;
        struct stat told;
        // A folder whose owner still runs is locked.
        if (flock(opened, LOCK_EX | LOCK_NB) == 0 && fstat(opened, &told) == 0 && can_go(folder, told) &&
            fchmod(opened, S_IRWXU) == 0) {
            std::error_code failed;  // the next private_folder tries again
            fs::remove_all(folder, failed);
        }
        close(opened);
    }
}

}  // namespace

std::string user_cache() {
    const char* const cache = std::getenv("XDG_CACHE_HOME");
    const char* const home = std::getenv("HOME");
    if (cache && *cache == '/') return std::string(cache) + "/orvant";
    return home && *home == '/' ? std::string(home) + "/.cache/orvant" : "";
}

private_folder::private_folder(const std::string& name, const std::string& bytes) : name_(name) {
    const std::string all = user_cache() + "/documents";
    std::error_code failed;
    if (user_cache().empty() || (fs::create_directories(all, failed), failed)) return;
    remove_leftovers(all);
    path_ = all + "/XXXXXX";
    if (!mkdtemp(path_.data())) return;  // for this user alone
    lock_ = ::open(path_.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (lock_ < 0 || flock(lock_, LOCK_SH) != 0) return;
    made_ = win::create_file(win::from_utf8(file()), bytes) && chmod(file().c_str(), S_IRUSR | S_IWUSR) == 0;
    if (made_) mark_as_kept();
}

private_folder::~private_folder() {
    if (lock_ < 0) return;
    if (made_) {
        // The user may have removed the file and the folder.
        (void)chmod(file().c_str(), S_IRUSR);
        (void)fchmod(lock_, S_IRUSR | S_IXUSR);
    } else {
        std::error_code failed;  // what stays is removed after a week
        fs::remove_all(path_, failed);
    }
    close(lock_);
}

void private_folder::mark_as_kept() const {
    struct stat now;
    if (stat(file().c_str(), &now) != 0) return;
    const std::string mark = time_of(now);
    // Where files have no such marks, this one stays until the user removes it.
    (void)setxattr(file().c_str(), kept_mark, mark.data(), mark.size(), 0);
}

}  // namespace embed
