// Each version is a copy with its own name, since sessions with equal library lists share what they read.
#include "programversions.h"

#include <filesystem>

#include "objmgr/currentsession.h"

namespace app {

std::u16string program_versions::latest() {
    const std::scoped_lock lock(lock_);
    const kept_current_session current;
    const std::optional<program_library> found = find_program(program_.c_str());
    if (!found || found->kept == kept_) return path_;
    if (!folder_ || !*folder_) folder_.emplace("orvant-served-");
    const std::filesystem::path copy = folder_->path() + "/" + std::to_string(++number_) + ".ovl";
    std::error_code error;
    if (!*folder_ || !std::filesystem::copy_file(found->path, copy, error)) return path_;
    // Scripts find files beside the sources, in the folder that has the library's name without its ending.
    if (const std::filesystem::path sources = std::filesystem::absolute(program_, error);
        is_directory(sources, error))
        create_directory_symlink(sources, copy.parent_path() / copy.stem(), error);
    kept_ = found->kept;
    return path_ = copy.u16string();
}

}  // namespace app
