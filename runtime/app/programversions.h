// A program that people change while it is served.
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

    // The program's library as it is now, compiled again when a source has changed; with mistakes in the
    // sources, the one before. Any thread may ask.
    std::u16string latest();

  private:
    const std::string program_;
    std::mutex lock_;
    std::optional<shr::scratch_folder> folder_;
    std::shared_ptr<shr_kept_library> kept_;  // what the last copy was made of
    std::u16string path_;                     // of the last version
    int number_ = 0;
};

}  // namespace app
