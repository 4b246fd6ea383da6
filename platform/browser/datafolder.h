// The folder in which the engine keeps what pages store. Without one that the user names, each process has
// one of its own, which goes with it.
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
    bool stays() const { return stays_; }
    // With programs of ours that the engine starts, and its extension.
    std::string programs() const { return path_ + "/orvant"; }

  private:
    data_folder() = default;
    bool write_settings(const engine_settings& settings) const;
    bool write_openers() const;

    std::string path_;
    bool stays_ = false;
    int lock_ = -1;
};

}  // namespace browser
