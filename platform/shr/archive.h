// Archives: ZIP, 7z and tar, and single files packed with gzip, bzip2 or xz. libarchive reads them, and is
// loaded at first use.
//
// A file that was packed alone comes back as it was, also when it is an archive itself: one layer is taken
// off. Only a tar that was packed here, or in a file whose name tells, is opened at once.
//
// They are input from outside. A wrong checksum, or more or fewer bytes than an entry told, is a failure, and
// an empty file is no archive. Names are what the archive has: only `unpack_archive` makes paths of them.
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
    no_archive,   // or one of another format, or nothing of it can be read
    damaged,
    locked,       // encrypted, and damaged or not opened by this password
    not_there,    // a name that the archive does not have
    left_out,     // all but links, devices and names that lead out of the folder
    disk_full,    // found before anything was written
    not_written,  // an entry that the disk did not take
    cancelled,
    no_source,    // a file to pack is missing, can't be read, or changes
    circle,       // a link leads back into a folder that holds it
    same_names,   // two files would have one name in the archive
    no_password,  // only ZIP can have one
    too_long,     // for memory: 2 GB or more
    too_dense,    // a small archive that would fill the disk or the memory
};

// Scripts know these numbers. The last three hold one file, or a tar of several.
enum class archive_kind : std::uint8_t { as_named, zip, seven_zip, tar, gzip, bzip2, xz };

enum class packed_kind : std::uint8_t { file, folder, other };

struct packed_entry {
    std::u16string name = {};  // parted by `/`, mostly; a folder may end with one
    packed_kind kind = packed_kind::file;
    bool is_program = false;
    std::uint16_t permissions = 0;  // as chmod takes them; 0: unknown
    std::int64_t size = -1;         // -1: known at its end
    std::int64_t time = -1;         // of its last change, in seconds since 1970; -1: unknown
};

// Goes through an archive once. It belongs to one thread, which draws on its allowance until it has gone.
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
    // Whether a later entry may take the place of one with its name, as in a tar that was updated.
    bool may_be_updated() const;
    // Size of the archive; 0 for a pipe.
    std::int64_t size() const { return size_; }
    // How much of it has been read.
    std::int64_t position() const;
    // Whether an honest archive of this size may hold so many bytes.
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
    std::string first_;  // its first bytes, then the block that is read
    bool has_given_first_ = false;
    std::string_view given_bytes_;
    std::unique_ptr<gunzip> gzip_;
    ::archive* handle_ = nullptr;
    std::u16string single_name_ = u"data";
    std::int64_t taken_ = 0, told_ = -1, given_ = 0, unpacked_ = 0;
    bool is_single_ = false, holds_nothing_ = false, is_at_end_ = false;
    archive_failure failure_ = archive_failure::none;
};

// Hears of the work while it is done, on the same thread: the size of the archive, how much of it has been
// read (with each block), and the name of each entry. False ends the work.
class archive_watcher {
  public:
    virtual bool total(std::int64_t bytes) = 0;
    virtual bool done(std::int64_t bytes) = 0;
    virtual bool begun(std::u16string_view name) = 0;

  protected:
    ~archive_watcher() = default;
};

// The file of this name, in which `\` counts as `/`; with an empty one the first file. Of several the last
// one counts.
archive_failure read_packed(archive_reader& archive, std::u16string_view name, std::string& bytes,
                            archive_watcher* watcher = nullptr);

// Writes the files and folders of an archive below a folder, which is made when it is missing; links that lie
// in there are not followed. With names, only these and what lies below them. Each file takes the place of an
// old one when it is whole. Its permissions are never wider than the archive says.
archive_failure unpack_archive(std::u16string_view path, std::u16string_view password,
                               std::u16string_view folder,
                               std::optional<std::span<const std::u16string>> names = {},
                               archive_watcher* watcher = nullptr);

struct packing {
    archive_kind format = archive_kind::as_named;  // by the target's ending, else ZIP; in memory gzip
    int level = 0;                                 // 1 to 9: from fast to small; 0: the usual one
    std::u16string_view password = {};             // encrypts with AES-256
    archive_watcher* watcher = nullptr;            // hears of the bytes of the sources
};

// Files and folders, each under the last part of its path. Links are packed as what they lead to, and passed
// over in a folder when that is missing. The archive takes the place of an old one when it is whole, and
// never holds itself.
archive_failure pack_archive(std::span<const std::u16string> sources, std::u16string_view target,
                             const packing& how = {});
// Files that lie in memory, each in pieces, as a ZIP archive there.
struct packed_part {
    std::u16string_view name;
    std::span<const std::string> pieces;
};
archive_failure pack_parts(std::span<const packed_part> parts, std::string& target);
// These bytes as a file `data`.
archive_failure pack_bytes(std::string_view bytes, std::string& target, const packing& how = {});

}  // namespace shr
