// A program whose sources may change while it is served.
#pragma once

#include <mutex>
#include <optional>
#include <string>

#include "programlibrary.h"
#include "shr/scratchfolder.h"

namespace app {

class program_versions {
  public:
    program_versions(std::string program, std::u16string library)
        : program_(std::move(program)), path_(std::move(library)) {}

    // Returns the path of a copy of the program's present library, which is compiled again when a source has
    // changed. When that fails, returns the path from before. Any thread may call this.
    std::u16string latest();

  private:
    const std::string program_;
    std::mutex lock_;
    std::optional<shr::scratch_folder> folder_;
    std::shared_ptr<shr_kept_library> kept_;  // the library from which the last copy was made
    std::u16string path_;                     // the path of the last version
    int number_ = 0;
};

}  // namespace app
