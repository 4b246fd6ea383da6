// The folders of the engine: one for temporary files, which is deleted when the engine ends, and one for what
// pages store. Unless the user names the second, it lies in the first.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>

namespace browser {

// The settings that can be made before the first page opens, by name.
using engine_settings = std::map<std::u16string, std::u16string, std::less<>>;
std::string text_of(const engine_settings& all, std::u16string_view name);  // empty when it is not set

class data_folder {
  public:
    // Makes the folders with all that the engine needs to start. Null when they can't be written, or another
    // process uses the data folder: the engine would then hand its pages to that process's engine.
    static std::unique_ptr<data_folder> make(const engine_settings& settings);
    ~data_folder();
    data_folder(const data_folder&) = delete;
    data_folder& operator=(const data_folder&) = delete;

    const std::string& path() const { return path_; }
    bool stays() const { return lock_ >= 0; }
    const std::string& temporary() const { return temporary_; }
    // The folder with our programs that the engine starts, and with its extension.
    std::string programs() const { return path_ + "/orvant"; }

  private:
    data_folder() = default;
    bool write_settings(const engine_settings& settings) const;
    bool write_openers() const;

    std::string path_, temporary_;
    int lock_ = -1, temporary_lock_ = -1;
};

}  // namespace browser
