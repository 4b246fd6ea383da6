// A folder for files that only this process needs, and no other user can read. The folders of killed
// processes are removed when a new one is made.
#pragma once

#include <string>

namespace shr {

class scratch_folder {
  public:
    // The folder's name begins with `start`, which no folders of another kind may do.
    explicit scratch_folder(const std::string& start = "orvant-files-");
    ~scratch_folder();  // removes the folder with all files in it
    scratch_folder(const scratch_folder&) = delete;
    scratch_folder& operator=(const scratch_folder&) = delete;

    explicit operator bool() const { return lock_ >= 0; }
    const std::string& path() const { return path_; }

  private:
    std::string path_;
    int lock_ = -1;
};

}  // namespace shr
