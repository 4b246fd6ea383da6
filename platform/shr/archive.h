// Archives: ZIP, 7z and tar, and single files packed with gzip, bzip2 or xz. libarchive reads them, and is
// loaded at first use.
//
// They are input from outside. A wrong checksum, or more or fewer bytes than an entry told, is a failure, and
// an empty file is no archive. Names are what the archive has: they are no paths yet.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "win/file.h"

struct archive;

namespace shr {

enum class archive_failure : std::uint8_t {
    none,
    unavailable,  // libarchive is missing
    no_file,      // the file can't be read
    no_archive,   // or one of another format, or nothing of it can be read
    damaged,
    locked,  // encrypted, and damaged or not opened by this password
};

enum class packed_kind : std::uint8_t { file, folder, other };

struct packed_entry {
    std::u16string name = {};  // parted by `/`, mostly; a folder may end with one
    packed_kind kind = packed_kind::file;
    bool is_program = false;
    std::int64_t size = -1;  // -1: known at its end
    std::int64_t time = -1;  // of its last change, in seconds since 1970; -1: unknown
};

// Goes through an archive once. It belongs to one thread.
class archive_reader {
  public:
    // A file with this path. A single packed file has the name of the archive without its last ending.
    explicit archive_reader(std::u16string_view path, std::u16string_view password = {});
    // An archive in memory, which must stay there.
    explicit archive_reader(std::string_view bytes, std::u16string_view password = {});
    ~archive_reader();
    archive_reader(const archive_reader&) = delete;
    archive_reader& operator=(const archive_reader&) = delete;

    // Nothing behind the last one, and after a failure.
    std::optional<packed_entry> next();
    // Some bytes of the entry that `next` gave: 0 at its end, -1 after a failure.
    [[nodiscard]] std::int64_t read(std::span<char> room);
    // How much of the archive has been read.
    std::int64_t position() const;
    archive_failure failure() const { return failure_; }

  private:
    bool begin(std::u16string_view password);
    void fail();
    std::optional<packed_entry> end();

    win::file file_;
    ::archive* handle_ = nullptr;
    std::u16string single_name_ = u"data";
    std::int64_t told_ = -1, given_ = 0;
    bool is_at_end_ = false;
    archive_failure failure_ = archive_failure::none;
};

// The file of this name, in which `\` counts as `/`. Nothing when there is none, or it has 2 GB or more; a
// reader without a failure does not have it.
std::optional<std::string> read_packed(archive_reader& archive, std::u16string_view name);

}  // namespace shr
