// A folder for files that only this process needs, and no other user can read.
#pragma once

#include <string>

namespace win {

class scratch_folder {
  public:
    scratch_folder();
    ~scratch_folder();  // with all that is in it
    scratch_folder(const scratch_folder&) = delete;
    scratch_folder& operator=(const scratch_folder&) = delete;

    explicit operator bool() const { return !path_.empty(); }
    const std::string& path() const { return path_; }

  private:
    std::string path_;
};

}  // namespace win
