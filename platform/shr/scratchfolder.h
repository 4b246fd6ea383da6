// A folder for files that only this process needs, and no other user can read. Those that killed processes
// have left go when another one is made.
#pragma once

#include <string>

namespace shr {

class scratch_folder {
  public:
    // The folder's name begins with `start`, which no folders of another kind may do.
    explicit scratch_folder(const std::string& start = "orvant-files-");
    ~scratch_folder();  // with all that is in it
    scratch_folder(const scratch_folder&) = delete;
    scratch_folder& operator=(const scratch_folder&) = delete;

    explicit operator bool() const { return lock_ >= 0; }
    const std::string& path() const { return path_; }

  private:
    std::string path_;
    int lock_ = -1;
};

}  // namespace shr
