// The folders of the engine: one for temporary files, which goes with this process, and one for what pages
// store. Unless the user names the latter, it lies in the first.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>

namespace browser {

// What can be set before the first page opens, by name.
using engine_settings = std::map<std::u16string, std::u16string, std::less<>>;
std::string text_of(const engine_settings& all, std::u16string_view name);  // empty without one

class data_folder {
  public:
    // With all that the engine finds there when it starts. Null when it can't be written, or another process
    // uses it: the engine would hand its pages to that one's.
    static std::unique_ptr<data_folder> make(const engine_settings& settings);
    ~data_folder();
    data_folder(const data_folder&) = delete;
    data_folder& operator=(const data_folder&) = delete;

    const std::string& path() const { return path_; }
    bool stays() const { return lock_ >= 0; }
    const std::string& temporary() const { return temporary_; }
    // With programs of ours that the engine starts, and its extension.
    std::string programs() const { return path_ + "/orvant"; }

  private:
    data_folder() = default;
    bool write_settings(const engine_settings& settings) const;
    bool write_openers() const;

    std::string path_, temporary_;
    int lock_ = -1, temporary_lock_ = -1;
};

}  // namespace browser
