#pragma once

#include <filesystem>

// With whatever is in it, also below folders that nobody may write to.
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
