#include "shr/scratchfolder.h"

#include <unistd.h>

#include <filesystem>

#include "shr/ownfolder.h"

namespace shr {

constexpr char lock_name[] = "lock";

scratch_folder::scratch_folder(const std::string& start) : path_(make_temporary_folder(start, lock_name)) {
    if (!path_.empty()) lock_ = take_lock(path_ + "/" + lock_name);
}

scratch_folder::~scratch_folder() {
    std::error_code failed;  // ignored: the next scratch folder removes what is left
    if (!path_.empty()) std::filesystem::remove_all(path_, failed);
    if (lock_ >= 0) close(lock_);
}

}  // namespace shr
