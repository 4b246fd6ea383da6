// Paths, and calls that change files and directories by their path.
//
// A path may be written with `\` or `/`; whether case counts is up to the file system. The current directory
// and full paths are returned with `/`. A call that fails leaves its reason for GetLastError.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Puts the current directory before a relative path. The file need not exist.
std::optional<std::u16string> GetFullPathNameW(std::u16string_view path);
// Finds an existing file that is no directory. A relative name, such as `logo.png` or `pictures/logo.png`, is
// looked for in the program's folders, then in the current directory; a name without a folder also along
// PATH. Executable files are left out there, since no ending tells them from data.
std::optional<std::u16string> SearchPathW(std::u16string_view name,
                                          std::span<const std::u16string> program_folders);

// The current directory is that of the whole process.
std::optional<std::u16string> GetCurrentDirectoryW();
bool SetCurrentDirectoryW(std::u16string_view path);
// Makes only the last level of the path, which must not exist.
[[nodiscard]] bool CreateDirectoryW(std::u16string_view path);
// Removes an empty directory.
[[nodiscard]] bool RemoveDirectoryW(std::u16string_view path);

// These respect the sharing of file.h: a file that is open elsewhere can't be deleted, moved or replaced.
[[nodiscard]] bool DeleteFileW(std::u16string_view path);
// The copy gets the source's time of change and, unless it replaces a file, its permissions.
[[nodiscard]] bool CopyFileW(std::u16string_view source, std::u16string_view target, bool fail_if_exists);
// Moves a file or directory, a file also to another file system. The target must not exist.
[[nodiscard]] bool MoveFileW(std::u16string_view source, std::u16string_view target);

namespace win {

// Converts a path to UTF-8 with `/`, as the system's own calls take it.
std::string native_path(std::u16string_view path);

bool is_directory(std::u16string_view path);
// Whether the path leads to a file that is no directory, device or pipe.
bool is_plain_file(std::u16string_view path);

// Returns the names in a folder, except "." and "..", in no order; nothing when it can't be read. Unlike
// std::filesystem it doesn't end the program when memory runs out.
std::optional<std::vector<std::string>> names_in(const std::string& native_folder);

// Returns the native path of a settings file of the user: the value of the environment variable, or else
// ~/.config/orvant/NAME. Empty for a user without a home directory.
std::string user_file(const char* variable, std::string_view name);

}  // namespace win
