/*
 * Finds, copies, moves and deletes files by path through POSIX calls, after turning the UTF-16
 * path into UTF-8 with `/`. Deleting and moving first open a plain file without sharing and hold
 * it until its name is gone, so a file that is open elsewhere is refused. A move tries a rename
 * and turns to the copy that CopyFileW also uses when the target lies on another file system.
 */
#include "win/path.h"

#include <dirent.h>
#include <fcntl.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <memory>
#include <new>
#include <vector>

#include "win/error.h"
#include "win/file.h"
#include "win/replacement.h"
#include "win/utf8.h"

namespace win {

namespace {

// Returns 0 when there is no such file.
mode_t mode_of(std::u16string_view path) {
    struct stat status;
    return stat(native_path(path).c_str(), &status) == 0 ? status.st_mode : 0;
}

// Whether the name begins like "/x", "./x" or "../x".
bool tells_where(std::u16string_view name) {
    // `../x` gives `..` and `/x` gives an empty part. In `logo.png` there is no slash, so the part
    // is the whole name and the size test fails; `pictures/logo.png` fails because of `pictures`.
    const std::u16string_view first = name.substr(0, name.find_first_of(u"/\\"));
    return first.size() < name.size() && (first.empty() || first == u"." || first == u"..");
}

bool is_there(std::u16string_view path) {
    const mode_t mode = mode_of(path);
    return mode && !S_ISDIR(mode);
}

bool is_data(std::u16string_view path) {
    const mode_t mode = mode_of(path);
    return S_ISREG(mode) && !(mode & S_IXUSR);
}

bool succeeded(int result) { return result == 0 || fail_with_errno(); }

// Opens a file so that no other program can open it while its name changes. Returns nothing when it is open
// elsewhere. A file that can't be opened here gives an empty one, and the system decides what may be done.
std::optional<file> keep_others_out(std::u16string_view path) {
    struct stat status;
    // lstat looks at a link itself, which is also what unlink and rename act on. Links,
    // directories and devices therefore give an empty file and aren't held.
    if (lstat(native_path(path).c_str(), &status) != 0 || !S_ISREG(status.st_mode)) return file();
    file held = CreateFileW(path, GENERIC_READ, 0, OPEN_EXISTING);
    if (held && held.is_locked_whole()) SetLastError(ERROR_SHARING_VIOLATION), held = {};
    // Other failures, such as a lack of read permission, don't count: unlink and rename need
    // rights on the folder, not on the file.
    if (!held && GetLastError() == ERROR_SHARING_VIOLATION) return std::nullopt;
    return held;
}

bool is_same_file(const struct stat& one, const struct stat& other) {
    return one.st_dev == other.st_dev && one.st_ino == other.st_ino;
}

// Copies the contents and the time of change; fails before copying when the disk is known to be too full. The
// target ends up as long as the source is now.
bool copy_contents(file& source, file& target, const struct stat& status) {
    if (status.st_size && !target.reserve(0, status.st_size) && GetLastError() == ERROR_DISK_FULL)
        return (void)target.resize(target.size()), SetLastError(ERROR_DISK_FULL), false;
    // The position after copying is the new length, so an old target of 100 bytes that gets 60 is
    // cut to 60.
    if (!copy_bytes(source, target) || !target.resize(target.seek(0, FILE_CURRENT))) return false;
    // Set after the last write, which would change the time again. The access time is left alone,
    // and a failure here doesn't fail the copy.
    const timespec times[] = {{0, UTIME_OMIT}, status.st_mtim};
    futimens(target.descriptor(), times);
    return true;
}

bool copy_to_new(file& source, const std::string& path, const struct stat& status, bool lasts) {
    replacement target(path);
    if (!target || !copy_contents(source, target.contents(), status)) return false;
    fchmod(target.contents().descriptor(), status.st_mode & 0777);
    return (!lasts || target.settle()) && target.put(false);
}

// `lasts` is for a source that is deleted afterwards: the copy must then be on the disk.
bool copy(file& source, std::u16string_view target, bool fail_if_exists, bool lasts = false) {
    const std::string path = native_path(target);
    struct stat status, there;
    if (!succeeded(fstat(source.descriptor(), &status))) return false;
    // With lstat even a link that leads nowhere counts as an existing target. `lasts` matters just
    // on this branch, because MoveFileW, which sets it, also refuses existing targets.
    if (lstat(path.c_str(), &there) != 0) return copy_to_new(source, path, status, lasts);
    if (fail_if_exists) return SetLastError(ERROR_FILE_EXISTS), false;
    file former = CreateFileW(target, GENERIC_WRITE, 0, OPEN_EXISTING);
    if (!former) return false;
    if (!former.is_plain()) return copy_bytes(source, former);
    // `there` described the name, perhaps a link; now it describes the opened file. The comparison
    // thus also finds a source reached through a link or a second hard link, which would otherwise
    // be overwritten while it is read.
    if (!succeeded(fstat(former.descriptor(), &there))) return false;
    if (is_same_file(there, status)) return SetLastError(ERROR_SHARING_VIOLATION), false;
    renewal made(target, std::move(former));
    return made && copy_contents(source, made.contents(), status) && made.put();
}

}  // namespace

std::string native_path(std::u16string_view path) {
    std::string native = to_utf8(path);
    // Replacing single bytes can't damage a character, because UTF-8 uses no byte below 0x80
    // inside a longer sequence.
    std::replace(native.begin(), native.end(), '\\', '/');
    return native;
}

bool is_directory(std::u16string_view path) { return S_ISDIR(mode_of(path)); }
bool is_plain_file(std::u16string_view path) { return S_ISREG(mode_of(path)); }

std::optional<std::vector<std::string>> names_in(const std::string& native_folder) {
    struct closes {
        void operator()(DIR* folder) const { closedir(folder); }
    };
    const std::unique_ptr<DIR, closes> folder(opendir(native_folder.c_str()));
    if (!folder && errno == ENOMEM) throw std::bad_alloc();
    if (!folder) return std::nullopt;
    std::vector<std::string> names;
    while (const dirent* const each = readdir(folder.get()))
        if (const std::string_view name = each->d_name; name != "." && name != "..") names.emplace_back(name);
    return names;
}

// A variable that is set wins, even when it is empty. The user database is asked when HOME is
// unset, not when it is empty; `home` then points into `texts`, which must live until the result
// is built.
std::string user_file(const char* variable, std::string_view name) {
    if (const char* named = std::getenv(variable)) return named;
    const char* home = std::getenv("HOME");
    passwd entry, *user = nullptr;
    char texts[4096];
    if (!home && getpwuid_r(getuid(), &entry, texts, sizeof texts, &user) == 0 && user) home = user->pw_dir;
    return home && *home ? std::string(home).append("/.config/orvant/").append(name) : std::string();
}

}  // namespace win

std::optional<std::u16string> GetFullPathNameW(std::u16string_view path) {
    if (path.empty()) return SetLastError(ERROR_PATH_NOT_FOUND), std::nullopt;
    std::u16string full(path);
    std::replace(full.begin(), full.end(), u'\\', u'/');
    if (full.starts_with(u'/')) return full;
    std::optional<std::u16string> current = GetCurrentDirectoryW();
    if (!current) return std::nullopt;
    if (!current->ends_with(u'/')) *current += u'/';
    return *current + full;
}

std::optional<std::u16string> SearchPathW(std::u16string_view name,
                                          std::span<const std::u16string> program_folders) {
    std::u16string path;
    if (!win::tells_where(name))
        for (const std::u16string& folder : program_folders)
            if (win::is_there(path.assign(folder).append(u"/").append(name))) return path;
    if (win::is_there(name)) return std::u16string(name);
    const char* listed = name.find_first_of(u"/\\") == name.npos ? std::getenv("PATH") : nullptr;
    // For `/bin::/usr/bin` the parts are `/bin`, an empty one, which is skipped, and `/usr/bin`.
    // The last part has no colon after it, so min keeps the cut within the text.
    for (std::string_view rest = listed ? listed : ""; !rest.empty();) {
        const std::string_view folder = rest.substr(0, rest.find(':'));
        rest.remove_prefix(std::min(folder.size() + 1, rest.size()));
        path = win::from_utf8(folder).append(u"/").append(name);
        if (!folder.empty() && win::is_data(path)) return path;
    }
    return SetLastError(ERROR_FILE_NOT_FOUND), std::nullopt;
}

std::optional<std::u16string> GetCurrentDirectoryW() {
    const std::unique_ptr<char, decltype(&std::free)> path(getcwd(nullptr, 0), std::free);
    if (!path) return win::fail_with_errno(), std::nullopt;
    return win::from_utf8(path.get());
}

bool SetCurrentDirectoryW(std::u16string_view path) {
    return win::succeeded(chdir(win::native_path(path).c_str()));
}

bool CreateDirectoryW(std::u16string_view path) {
    return win::succeeded(mkdir(win::native_path(path).c_str(), 0777));
}

bool RemoveDirectoryW(std::u16string_view path) {
    return win::succeeded(rmdir(win::native_path(path).c_str()));
}

bool DeleteFileW(std::u16string_view path) {
    // Held until the return, so that no other program opens the file before its name is gone. An
    // empty file in the optional still lets unlink run.
    const std::optional<win::file> held = win::keep_others_out(path);
    return held && win::succeeded(unlink(win::native_path(path).c_str()));
}

bool CopyFileW(std::u16string_view source, std::u16string_view target, bool fail_if_exists) {
    win::file opened = CreateFileW(source, GENERIC_READ, win::share_all, OPEN_EXISTING);
    return opened && win::copy(opened, target, fail_if_exists);
}

bool MoveFileW(std::u16string_view source, std::u16string_view target) {
    std::optional<win::file> held = win::keep_others_out(source);
    if (!held) return false;
    const std::string from = win::native_path(source), to = win::native_path(target);
    if (win::rename_to_new(from, to) == 0) return true;
    // errno still belongs to the rename. Without an open file, as for a directory or link, there
    // is nothing to copy, and the rename's reason is reported.
    if (errno != EXDEV || !*held) return win::fail_with_errno();
    if (!win::copy(*held, target, true, true)) return false;
    if (win::succeeded(unlink(from.c_str()))) return true;
    // The source stays, so its copy is removed again and the failed move leaves no second file.
    unlink(to.c_str());
    return false;
}
