// Writes an archive, entry by entry.
#pragma once

#include <string>

#include "shr/archive.h"

namespace shr {

class archive_writer {
  public:
    // With `is_single`, packs a single file without an archive around it where the format can do that.
    archive_writer(const packing& how, bool is_single);
    // The caller removes the target of an unfinished archive.
    ~archive_writer();
    archive_writer(const archive_writer&) = delete;
    archive_writer& operator=(const archive_writer&) = delete;

    // The target must outlive this object.
    [[nodiscard]] bool open(win::file& target);
    [[nodiscard]] bool open(std::string& target);
    // The size of a file must be known.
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
