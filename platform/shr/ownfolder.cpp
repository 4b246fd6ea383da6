/*
 * Makes private temporary folders and clears away those whose owners have died. A leftover counts
 * as abandoned once it is over a minute old and its lock can be taken. A caller must therefore
 * lock a new folder within that minute and keep the descriptor open while using it.
 */
#include "shr/ownfolder.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <vector>

namespace shr {

namespace {

namespace fs = std::filesystem;

// A new folder may not have its lock yet.
bool is_old_and_ours(const fs::path& folder, const std::string& start) {
    constexpr std::time_t new_for = 60;
    struct stat its {};
    return folder.filename().string().starts_with(start) && lstat(folder.c_str(), &its) == 0 &&
           S_ISDIR(its.st_mode) && its.st_uid == geteuid() && its.st_mtime + new_for < std::time(nullptr);
}

void remove_abandoned(const fs::path& around, const std::string& start, std::string_view lock) {
    std::error_code failure;  // what can't be removed stays
    // Names are gathered first, so that nothing is deleted under the running iterator.
    std::vector<std::string> found;
    for (const auto& each : fs::directory_iterator(around, failure))
        if (is_old_and_ours(each.path(), start)) found.push_back(each.path().string());
    for (const std::string& each : found) {
        // A living owner makes this fail, and its folder is left alone.
        const int taken = take_lock(each + "/" + std::string(lock));
        if (taken < 0) continue;
        fs::remove_all(each, failure);
        close(taken);
    }
}

}  // namespace

int take_lock(const std::string& file) {
    // Without O_CLOEXEC a started program would inherit the descriptor and keep the lock after
    // this process has ended.
    const int lock = open(file.c_str(), O_CREAT | O_RDWR | O_CLOEXEC | O_NOFOLLOW, 0600);
    if (lock >= 0 && flock(lock, LOCK_EX | LOCK_NB) == 0) return lock;
    if (lock >= 0) close(lock);
    return -1;
}

std::string make_temporary_folder(const std::string& start, std::string_view lock, std::size_t longest) {
    std::error_code failure;
    const std::string name = start + "XXXXXX";
    fs::path around = fs::temp_directory_path(failure);
    if (failure) return {};
    if ((around / name).native().size() > longest) around = "/tmp";
    remove_abandoned(around, start, lock);
    std::string path = around / name;
    // mkdtemp replaces the six X in place, so `path` then holds the real name.
    return mkdtemp(path.data()) ? path : std::string();
}

}  // namespace shr
