#pragma once

#include <filesystem>

// Removes a folder with its contents, also from folders that are write-protected.
inline void remove_folder(const std::filesystem::path& path) {
    namespace fs = std::filesystem;
    std::error_code error;
    if (fs::remove_all(path, error); !error) return;
    fs::permissions(path, fs::perms::owner_all, fs::perm_options::add, error);
    for (fs::recursive_directory_iterator each(path, error), end; !error && each != end;
         each.increment(error))
        if (each->is_directory() && !each->is_symlink())
            fs::permissions(each->path(), fs::perms::owner_all, fs::perm_options::add, error);
    fs::remove_all(path, error);
}
