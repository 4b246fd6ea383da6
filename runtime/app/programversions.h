// A program that people change while it is served.
#pragma once

#include <filesystem>
#include <mutex>
#include <string>

#include "programlibrary.h"

namespace app {

class program_versions {
  public:
    program_versions(std::string program, std::u16string library)
        : program_(std::move(program)), path_(std::move(library)) {}
    ~program_versions();

    // The program's library as it is now, compiled again when a source has changed; with mistakes in the
    // sources, the one before. Any thread may ask.
    std::u16string latest();

  private:
    bool make_folder();

    const std::string program_;
    std::mutex lock_;
    std::filesystem::path folder_;
    int folder_lock_ = -1;
    std::shared_ptr<shr_kept_library> kept_;  // what the last copy was made of
    std::u16string path_;                     // of the last version
    int number_ = 0;
};

}  // namespace app
