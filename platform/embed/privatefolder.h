// The folders in which programs of the desktop find the documents that forms hold.
#pragma once

#include <string>

namespace embed {

// The product's folder in the user's cache; empty for a user without a home.
std::string user_cache();

class private_folder {
  public:
    // Makes a folder for one file in the user's cache. Before that it removes old folders that no process
    // uses.
    private_folder(const std::string& name, const std::string& bytes);
    // An open file stays readable, but nothing can be saved any more.
    ~private_folder();
    private_folder(const private_folder&) = delete;
    private_folder& operator=(const private_folder&) = delete;

    explicit operator bool() const { return made_; }
    const std::string& path() const { return path_; }
    std::string file() const { return path_ + '/' + name_; }
    // Marks the file's content as kept elsewhere, so that it need not outlive this process.
    void mark_as_kept() const;

  private:
    std::string path_, name_;
    int lock_ = -1;
    bool made_ = false;
};

}  // namespace embed
