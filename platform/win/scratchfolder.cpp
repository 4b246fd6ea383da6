#include "win/scratchfolder.h"

#include <stdlib.h>

#include <filesystem>

namespace win {

scratch_folder::scratch_folder() {
    std::error_code failed;
    path_ = (std::filesystem::temp_directory_path(failed) / "orvant-XXXXXX").string();
    if (failed || !mkdtemp(path_.data())) path_.clear();
}

scratch_folder::~scratch_folder() {
    std::error_code failed;  // the system clears its folder, too
    if (!path_.empty()) std::filesystem::remove_all(path_, failed);
}

}  // namespace win
