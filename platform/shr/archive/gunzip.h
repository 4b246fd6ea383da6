// Unpacks gzip and checks its checksums, which libarchive and libcurl don't.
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

    // Passes further bytes of the file, which must stay until `next` returns nothing.
    void give(std::string_view packed);
    // Returns unpacked bytes, valid until the next call. Empty when more input is needed, and after damage.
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
