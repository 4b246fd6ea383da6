// An archive that is written, entry by entry.
#pragma once

#include <string>

#include "shr/archive.h"

namespace shr {

class archive_writer {
  public:
    // A single file is packed by itself where the format can do that.
    archive_writer(const packing& how, bool is_single);
    // After an archive that was not finished the caller removes the target.
    ~archive_writer();
    archive_writer(const archive_writer&) = delete;
    archive_writer& operator=(const archive_writer&) = delete;

    // The target stays as long as this.
    [[nodiscard]] bool open(win::file& target);
    [[nodiscard]] bool open(std::string& target);
    // A file's size must be known.
    [[nodiscard]] bool add(const packed_entry& entry);
    [[nodiscard]] bool write(std::string_view bytes);
    [[nodiscard]] bool finish();

  private:
    bool set_format(archive_kind format, bool is_single);
    bool open();
    bool take(std::string_view block);

    ::archive* handle_ = nullptr;
    win::file* file_ = nullptr;
    std::string* memory_ = nullptr;
    archive_kind format_;
    bool has_mark_, marks_beginning_, is_ready_ = false;
};

}  // namespace shr
