// Unpacks gzip, and compares the checksums: libarchive and libcurl do so without.
#pragma once

#include <zlib.h>

#include <string>
#include <string_view>

namespace shr {

class gunzip {
  public:
    gunzip();
    ~gunzip();
    gunzip(const gunzip&) = delete;
    gunzip& operator=(const gunzip&) = delete;

    // Further bytes of the file. They must stay until `next` has given nothing.
    void give(std::string_view packed);
    // Some bytes, which stay until the next call; none when more is to be given, and from where it is
    // damaged.
    std::string_view next();
    bool is_damaged() const { return is_damaged_; }
    // Whether the file may end here.
    bool is_whole() const { return is_between_; }

  private:
    z_stream state_{};
    std::string room_;
    bool is_between_ = false, is_behind_ = false, is_damaged_ = false;
};

}  // namespace shr
