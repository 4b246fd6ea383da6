// The places of test data and of the project's sources, and temporary folders.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

std::string test_data(std::string_view below = "");  // for "/scripts" the path of tests/data/scripts
std::string source_folder(std::string_view below = "");

// Makes a temporary folder, and removes it with its contents at the end of the scope.
class temporary_folder {
  public:
    explicit temporary_folder(const std::filesystem::path& within = std::filesystem::temp_directory_path());
    ~temporary_folder();
    temporary_folder(const temporary_folder&) = delete;
    temporary_folder& operator=(const temporary_folder&) = delete;

    const std::filesystem::path& path() const { return path_; }

  private:
    std::filesystem::path path_;
};

std::string read_file(const std::filesystem::path& path);
void write_file(const std::filesystem::path& path, std::string_view bytes);
