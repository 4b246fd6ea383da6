// Archives: ZIP, 7z and tar, and single files packed with gzip, bzip2 or xz, read by libarchive.
//
// Only one layer of packing is taken off: an archive that was packed as a single file comes back as an
// archive. Only a tar that this code has packed, or that is named as in ".tar.gz", is opened at once.
//
// Archives are input from outside: a wrong checksum or a size other than an entry announces is a failure, and
// an empty file is no archive. Names are given unchecked; only `unpack_archive` makes safe paths of them.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "win/allowance.h"
#include "win/file.h"

struct archive;

namespace shr {

class gunzip;

enum class archive_failure : std::uint8_t {
    none,
    unavailable,  // libarchive is missing
    no_file,      // the file can't be read
    no_archive,   // no archive of a known format, or nothing of it can be read
    damaged,
    locked,       // encrypted, and damaged or not opened by this password
    not_there,    // the archive has no entry of this name
    left_out,     // everything is unpacked except links, devices and names that lead out of the folder
    disk_full,    // found before anything was written
    not_written,  // the disk did not take an entry
    cancelled,
    no_source,    // a file to pack is missing, can't be read, or changes
    circle,       // a link leads back into a folder that holds it
    same_names,   // two files would have one name in the archive
    no_password,  // only ZIP can have a password
    too_long,     // 2 GB or more, which is not read into memory
    too_dense,    // a small archive that would fill the disk or the memory
};

// Scripts use these numbers. The last three hold one file, or a tar of several.
enum class archive_kind : std::uint8_t { as_named, zip, seven_zip, tar, gzip, bzip2, xz };

enum class packed_kind : std::uint8_t { file, folder, other };

struct packed_entry {
    std::u16string name = {};  // mostly separated by `/`; that of a folder may end with one
    packed_kind kind = packed_kind::file;
    bool is_program = false;
    std::uint16_t permissions = 0;  // as for chmod; 0: unknown
    std::int64_t size = -1;         // -1: known only when all is read
    std::int64_t time = -1;         // of the last change, in seconds since 1970; -1: unknown
};

// Reads an archive once, from its beginning to its end, on one thread. While it lives, the thread's work
// counts against an allowance that depends on the archive's size (win/allowance.h).
class archive_reader {
  public:
    // Opens the file with this path. A single packed file is named like the archive, without the last ending.
    explicit archive_reader(std::u16string_view path, std::u16string_view password = {});
    // Opens an archive in memory, which must stay there.
    explicit archive_reader(std::string_view bytes, std::u16string_view password = {});
    ~archive_reader();
    archive_reader(const archive_reader&) = delete;
    archive_reader& operator=(const archive_reader&) = delete;

    // Returns the next entry; nothing after the last one, and after a failure.
    std::optional<packed_entry> next();
    // Reads the next bytes of the entry that `next` has returned: 0 at its end, -1 after a failure.
    [[nodiscard]] std::int64_t read(std::span<char> room);
    // Whether a later entry may replace an earlier one of the same name, as in a tar that was updated.
    bool may_be_updated() const;
    // Size of the archive; 0 for a pipe.
    std::int64_t size() const { return size_; }
    // How many bytes of the archive have been read.
    std::int64_t position() const;
    // Whether so many unpacked bytes are plausible for an archive of this size.
    bool may_hold(std::int64_t bytes) const;
    archive_failure failure() const { return failure_; }

  private:
    [[nodiscard]] bool begin(std::u16string_view password, std::string_view first_bytes, bool is_tar);
    std::string_view next_block();
    std::string_view next_unpacked();
    [[nodiscard]] bool open_file();
    [[nodiscard]] bool pass_over_rest();
    [[nodiscard]] bool allows(std::int64_t unpacked);
    void fail();
    std::optional<packed_entry> end();

    win::file file_;
    std::int64_t size_;
    win::opened_allowance opened_;
    std::string first_;  // the first bytes of the file, later the block that was read last
    bool has_given_first_ = false;
    std::string_view given_bytes_;
    std::unique_ptr<gunzip> gzip_;
    ::archive* handle_ = nullptr;
    std::u16string single_name_ = u"data";
    std::int64_t taken_ = 0, told_ = -1, given_ = 0, unpacked_ = 0;
    bool is_single_ = false, holds_nothing_ = false, is_at_end_ = false;
    archive_failure failure_ = archive_failure::none;
};

// Callbacks for the progress of a job, on the same thread: the size of the archive, how much of it has been
// read (with each block), and the name of each entry. Returning false cancels the job.
class archive_watcher {
  public:
    virtual bool total(std::int64_t bytes) = 0;
    virtual bool done(std::int64_t bytes) = 0;
    virtual bool begun(std::u16string_view name) = 0;

  protected:
    ~archive_watcher() = default;
};

// Reads the file of this name, in which `\` counts as `/`, or the first file when the name is empty. In a tar
// the last entry of the name counts.
archive_failure read_packed(archive_reader& archive, std::u16string_view name, std::string& bytes,
                            archive_watcher* watcher = nullptr);

// Writes the files and folders of an archive into a folder, which is made when it is missing; links inside it
// are not followed. With `names`, only these entries and what lies below them are written. Each file replaces
// an old one when it is complete. Its permissions are never wider than the archive says.
archive_failure unpack_archive(std::u16string_view path, std::u16string_view password,
                               std::u16string_view folder,
                               std::optional<std::span<const std::u16string>> names = {},
                               archive_watcher* watcher = nullptr);

struct packing {
    archive_kind format = archive_kind::as_named;  // by the target's ending, else ZIP; in memory gzip
    int level = 0;                                 // 1 to 9: from fast to small; 0: the library's default
    std::u16string_view password = {};             // encrypts with AES-256
    archive_watcher* watcher = nullptr;            // counts the bytes of the sources
};

// Packs files and folders, each under the last part of its path. The targets of links are packed in their
// place; in a folder, links without a target are left out. The archive replaces an old one when it is
// complete, and never contains itself.
archive_failure pack_archive(std::span<const std::u16string> sources, std::u16string_view target,
                             const packing& how = {});
// A file for pack_parts, which makes a ZIP archive in memory. Its bytes lie in several pieces.
struct packed_part {
    std::u16string_view name;
    std::span<const std::string> pieces;
};
archive_failure pack_parts(std::span<const packed_part> parts, std::string& target);
// Packs the bytes as a file named `data`.
archive_failure pack_bytes(std::string_view bytes, std::string& target, const packing& how = {});

}  // namespace shr
