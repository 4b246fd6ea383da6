// An archive that is written, entry by entry.
#pragma once

#include <string>

#include "shr/archive.h"

namespace shr {

class archive_writer {
  public:
    // A single file is packed by itself where the format can do that.
    archive_writer(const packing& how, bool is_single);
    // Whoever has not finished it drops the target afterwards.
    ~archive_writer();
    archive_writer(const archive_writer&) = delete;
    archive_writer& operator=(const archive_writer&) = delete;

    [[nodiscard]] bool open(const win::file& target);
    [[nodiscard]] bool open(std::string& target);
    // A file's size must be known.
    [[nodiscard]] bool add(const packed_entry& entry);
    [[nodiscard]] bool write(std::string_view bytes);
    [[nodiscard]] bool finish();

  private:
    bool set_format(archive_kind format, bool is_single);

    ::archive* handle_ = nullptr;
    bool is_ready_ = false;
};

}  // namespace shr
