// Sessions with equal library lists share what they have read, so each version is a copy with a name of its
// own.
#include "programversions.h"

#include <unistd.h>

#include "objmgr/currentsession.h"
#include "shr/ownfolder.h"

namespace fs = std::filesystem;

namespace app {

program_versions::~program_versions() {
    std::error_code ignored;
    if (!folder_.empty()) fs::remove_all(folder_, ignored);
    if (folder_lock_ >= 0) close(folder_lock_);
}

bool program_versions::make_folder() {
    constexpr char lock_name[] = "lock";
    if (folder_.empty()) folder_ = shr::make_temporary_folder("orvant-served-", lock_name);
    if (!folder_.empty() && folder_lock_ < 0) folder_lock_ = shr::take_lock(folder_ / lock_name);
    return folder_lock_ >= 0;
}

std::u16string program_versions::latest() {
    const std::scoped_lock lock(lock_);
    const kept_current_session current;
    const std::optional<program_library> found = find_program(program_.c_str());
    if (!found || found->kept == kept_ || !make_folder()) return path_;
    const fs::path copy = folder_ / (std::to_string(++number_) + ".ovl");
    std::error_code error;
    if (!fs::copy_file(found->path, copy, error)) return path_;
    kept_ = found->kept;
    return path_ = copy.u16string();
}

}  // namespace app
