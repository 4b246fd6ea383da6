// Paths, and what is done to files and directories by their path.
//
// A path may be written with `\` or `/`; its letters count as the file system counts them. Paths that come
// from here have `/`. A call that fails leaves its reason for GetLastError.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Against the current directory; the file need not exist.
std::optional<std::u16string> GetFullPathNameW(std::u16string_view path);
// The path that leads to an existing file which is no directory. A name without the whole path, such as
// `logo.png` or `pictures/logo.png`, is looked for in these folders of the program, then in the current
// directory; a bare one also along PATH. Since executable files have no ending here that would tell them from
// data, they are not found there.
std::optional<std::u16string> SearchPathW(std::u16string_view name,
                                          std::span<const std::u16string> program_folders);

// The current directory is that of the whole process.
std::optional<std::u16string> GetCurrentDirectoryW();
bool SetCurrentDirectoryW(std::u16string_view path);
// The last level alone, which must not exist.
[[nodiscard]] bool CreateDirectoryW(std::u16string_view path);
// Only an empty one.
[[nodiscard]] bool RemoveDirectoryW(std::u16string_view path);

// These respect the sharing of file.h: a file that is open is neither deleted, moved nor overwritten.
[[nodiscard]] bool DeleteFileW(std::u16string_view path);
// The copy has the time of change of its source and, unless it replaces a file, its permissions.
[[nodiscard]] bool CopyFileW(std::u16string_view source, std::u16string_view target, bool fail_if_exists);
// Moves to another file system, too. The target must not exist.
[[nodiscard]] bool MoveFileW(std::u16string_view source, std::u16string_view target);

namespace win {

// As the system's own calls take it.
std::string native_path(std::u16string_view path);

bool is_directory(std::u16string_view path);
// No directory, device or pipe.
bool is_plain_file(std::u16string_view path);

// What stands in a folder, but for "." and "..", in no order; nothing when it can't be read. The standard
// library's own way ends the program when memory runs out.
std::optional<std::vector<std::string>> names_in(const std::string& native_folder);

// The native path of a file that the product keeps for the user: what the environment variable names, else
// ~/.config/orvant/NAME. Empty for a user without a home.
std::string user_file(const char* variable, std::string_view name);

}  // namespace win
