/*
 * Reads entries and their contents from a file, a pipe or bytes in memory with the help of
 * libarchive. The constructors look at the first and last bytes to choose the formats and then
 * open the library's handle. After that a caller alternates next() for an entry with read() for
 * its contents. Gzip passes through gunzip before libarchive sees it; bzip2 and xz are filters of
 * the library. A failure stays in failure_ and makes next() and read() stop at once, so a caller
 * has to ask for it when next() returns nothing. Unpacked bytes are summed over the whole archive
 * and held against the packed size.
 */
#include <algorithm>
#include <climits>
#include <cstring>
#include <utility>

#include "shr/archive.h"
#include "shr/archive/gunzip.h"
#include "shr/archive/libarchive.h"
#include "shr/archive/names.h"
#include "shr/archive/singles.h"
#include "shr/text.h"
#include "win/utf8.h"

namespace shr {

namespace {

constexpr std::size_t block_size = 256 * 1024;

// Names the contents of a file packed alone: "a/notes.txt.gz" gives "notes.txt". Without a slash,
// npos + 1 is 0 and the whole path is the name. A dot in first place starts no ending, so ".gz"
// stays as it is.
std::u16string without_ending(std::u16string_view path) {
    const std::u16string_view name = path.substr(path.find_last_of(u"/\\") + 1);
    const std::size_t dot = name.rfind(u'.');
    return std::u16string(dot && dot != name.npos ? name.substr(0, dot) : name);
}

// Old archives don't tell whether a name is in UTF-8 or in code page 437, as in the first ZIP archives.
std::u16string text_of_name(const char* bytes) {
    if (!bytes) return {};
    std::u16string text = win::from_utf8(bytes);
    // The replacement character may really stand in the name. Then the text converts back to the
    // same bytes; otherwise they weren't valid UTF-8 and code page 437 is tried.
    if (text.find(u'\uFFFD') == text.npos || win::to_utf8(text) == bytes) return text;
    std::size_t length = std::strlen(bytes);
    // In code page 437 each byte gives one UTF-16 unit, so the byte count is room enough.
    text.resize(length);
    if (!shr_code_page_to_wide(437, text.data(), length, bytes, length, &length)) return {};
    text.resize(length);
    return text;
}

packed_kind kind_of(::archive_entry* entry) {
    // Asked before the type, since a hard link in a tar can also carry the type of a regular file.
    if (LIBARCHIVE(archive_entry_hardlink)(entry)) return packed_kind::other;
    switch (LIBARCHIVE(archive_entry_filetype)(entry)) {
        case AE_IFREG: return packed_kind::file;
        case AE_IFDIR: return packed_kind::folder;
        default: return packed_kind::other;
    }
}

packed_entry described(::archive_entry* entry) {
    constexpr unsigned owner_runs = 0100, all_permissions = 0777;
    packed_entry made{text_of_name(LIBARCHIVE(archive_entry_pathname)(entry)), kind_of(entry)};
    const unsigned permissions = LIBARCHIVE(archive_entry_perm)(entry);
    made.is_program = permissions & owner_runs;
    // Keeps the nine permission bits only: 04755 becomes 0755, without the set-user-ID bit.
    made.permissions = static_cast<std::uint16_t>(permissions & all_permissions);
    // Without this question an unknown size would look like that of an empty file.
    if (LIBARCHIVE(archive_entry_size_is_set)(entry)) made.size = LIBARCHIVE(archive_entry_size)(entry);
    if (LIBARCHIVE(archive_entry_mtime_is_set)(entry)) made.time = LIBARCHIVE(archive_entry_mtime)(entry);
    return made;
}

// Cuts the bytes to as many as were read.
void cut(std::string& bytes, std::int64_t count) {
    // A failed read has a negative count and leaves the bytes empty.
    bytes.resize(static_cast<std::size_t>(std::max<std::int64_t>(count, 0)));
}

}  // namespace

archive_reader::archive_reader(std::u16string_view path, std::u16string_view password)
    : file_(CreateFileW(path, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING)),
      size_(std::max<std::int64_t>(file_ ? file_.size() : 0, 0)),
      opened_(static_cast<std::uint64_t>(size_)),
      single_name_(without_ending(path)) {
    const archive_locale locale;
    if (!file_) {
        failure_ = archive_failure::no_file;
        return;
    }
    std::string last(looked_at, '\0');
    first_.resize(block_size);
    // A plain file can be read at both ends: with 100 bytes, the last 32 start at 68, and a file
    // shorter than 32 is read from 0 both times. From a pipe only the first block is known here,
    // so a mark at the end can't be seen and a tar in bzip2 or xz is told by its name alone.
    if (file_.is_plain()) {
        first_.resize(looked_at);
        cut(first_, file_.read_at(0, first_));
        cut(last, file_.read_at(std::max<std::int64_t>(size_ - std::int64_t{looked_at}, 0), last));
    } else
        cut(first_, file_.read(first_));
    const bool is_tar = form_by_name(path).is_tar || is_marked_tar(first_, last);
    // For a plain file first_ was only a look, so next_block() must read from the file at once
    // instead of giving it out.
    has_given_first_ = file_.is_plain();
    if (begin(password, first_, is_tar) && !open_file()) failure_ = archive_failure::no_archive;
}

// The bytes aren't copied for libarchive, so they must outlive the reader. There is no path to
// take a name from, so single_name_ stays empty.
archive_reader::archive_reader(std::string_view bytes, std::u16string_view password)
    : size_(static_cast<std::int64_t>(bytes.size())), opened_(bytes.size()), given_bytes_(bytes) {
    const archive_locale locale;
    const bool is_tar = is_marked_tar(bytes.substr(0, looked_at),
                                      bytes.substr(bytes.size() - std::min(bytes.size(), looked_at)));
    if (!begin(password, bytes, is_tar)) return;
    const bool is_open =
        gzip_ ? open_file()
              : LIBARCHIVE(archive_read_open_memory)(handle_, bytes.data(), bytes.size()) == ARCHIVE_OK;
    if (!is_open) failure_ = archive_failure::no_archive;
}

// The block that the constructor has read comes first, since a pipe can't be read again.
std::string_view archive_reader::next_block() {
    // Bytes in memory go out as one block; the empty view after that means the end.
    if (!file_) return std::exchange(given_bytes_, {});
    // The first call for a pipe gives out the stored block. Later calls read into the same buffer,
    // so a view is good only until the next call.
    if (std::exchange(has_given_first_, true)) {
        first_.resize(block_size);
        const std::int64_t count = file_.read(first_);
        if (count < 0) failure_ = archive_failure::damaged;
        cut(first_, count);
    }
    if (!file_.is_plain()) win::add_to_allowance(first_.size());
    return first_;
}

// Asks gunzip for output first and fetches a packed block only when there is none; `continue` runs
// the loop's step, which gives that block to gunzip. An empty block ends the loop, as does damage,
// and it is a failure unless the gzip data is whole.
std::string_view archive_reader::next_unpacked() {
    for (std::string_view packed;; gzip_->give(packed)) {
        const std::string_view bytes = gzip_->next();
        if (!bytes.empty()) return bytes;
        packed = gzip_->is_damaged() ? "" : next_block();
        // libarchive sees only unpacked bytes here, so the packed ones are counted for position().
        taken_ += std::ssize(packed);
        if (!packed.empty()) continue;
        if (!gzip_->is_whole()) failure_ = archive_failure::damaged;
        return {};
    }
}

bool archive_reader::open_file() {
    // With the descriptor libarchive can also seek in the file, as ZIP and 7z want. The callback
    // below only goes forward.
    if (file_.is_plain() && !gzip_)
        return LIBARCHIVE(archive_read_open_fd)(handle_, file_.descriptor(), block_size) == ARCHIVE_OK;
    const auto give = [](::archive*, void* self, const void** block) -> la_ssize_t {
        auto& reader = *static_cast<archive_reader*>(self);
        const std::string_view bytes = reader.gzip_ ? reader.next_unpacked() : reader.next_block();
        *block = bytes.data();
        // For libarchive 0 is the end and a negative count an error, so a failure must not be
        // passed on as an empty block.
        return reader.failure_ == archive_failure::none ? static_cast<la_ssize_t>(bytes.size()) : -1;
    };
    return LIBARCHIVE(archive_read_open)(handle_, this, nullptr, give, nullptr) == ARCHIVE_OK;
}

archive_reader::~archive_reader() {
    const archive_locale locale;
    if (handle_) LIBARCHIVE(archive_read_free)(handle_);
}

// Takes off one layer of compression at most. With all its filters libarchive would start programs.
bool archive_reader::begin(std::u16string_view password, std::string_view first_bytes, bool is_tar) {
    const archive_kind single = single_kind(first_bytes);
    // Set before anything can fail or be read, since next(), end() and pass_over_rest() depend on
    // it.
    is_single_ = single != archive_kind::as_named;
    holds_nothing_ = is_packed_nothing(first_bytes);
    if (libarchive()) handle_ = LIBARCHIVE(archive_read_new)();
    if (!handle_) return failure_ = archive_failure::unavailable, false;
    // ZIP and 7z are recognized only without a compression around them, so a packed ZIP file comes
    // out as that ZIP file.
    if (!is_single_) {
        LIBARCHIVE(archive_read_support_format_zip)(handle_);
        LIBARCHIVE(archive_read_support_format_7zip)(handle_);
    } else if (single == archive_kind::gzip) {
        gzip_ = std::make_unique<gunzip>();
    } else {
        const int filter = single == archive_kind::bzip2 ? ARCHIVE_FILTER_BZIP2 : ARCHIVE_FILTER_XZ;
        LIBARCHIVE(archive_read_append_filter)(handle_, filter);
    }
    // A tar inside a single file is opened only if its name or mark tells so; otherwise the raw
    // format gives it back whole.
    if (!is_single_ || is_tar) LIBARCHIVE(archive_read_support_format_tar)(handle_);
    // Raw takes what no other format claims. It is needed for single files, and next() turns it
    // down for the rest. The empty format lets end() recognize input without a byte.
    LIBARCHIVE(archive_read_support_format_raw)(handle_);
    LIBARCHIVE(archive_read_support_format_empty)(handle_);
    if (!password.empty()) LIBARCHIVE(archive_read_add_passphrase)(handle_, win::to_utf8(password).c_str());
    return true;
}

void archive_reader::fail() {
    // The answer is negative when the library can't tell, hence the comparison. A lock goes before
    // damage, because a missing password also makes reading fail.
    const bool is_locked = LIBARCHIVE(archive_read_has_encrypted_entries)(handle_) > 0;
    const bool is_known = LIBARCHIVE(archive_format)(handle_) != 0;
    failure_ = is_locked  ? archive_failure::locked
               : is_known ? archive_failure::damaged
                          : archive_failure::no_archive;
}

// libarchive reports no entry for an empty file packed alone, nor for a file with a damaged beginning.
std::optional<packed_entry> archive_reader::end() {
    is_at_end_ = true;
    if (LIBARCHIVE(archive_format)(handle_) != ARCHIVE_FORMAT_EMPTY || failure_ != archive_failure::none)
        return std::nullopt;
    // For gzip, failure_ would be set if the data weren't whole, so no output means an empty file.
    // For bzip2 and xz the first bytes must have shown it. As is_at_end_ is set already, read()
    // gives 0 for this entry.
    if (is_single_ && (gzip_ || holds_nothing_)) return packed_entry{.name = single_name_, .size = 0};
    failure_ = is_single_ ? archive_failure::damaged : archive_failure::no_archive;
    return std::nullopt;
}

std::optional<packed_entry> archive_reader::next() {
    if (failure_ != archive_failure::none || is_at_end_) return std::nullopt;
    const archive_locale locale;
    // Must come before the next header, because reading that makes the library unpack what is left
    // of the current entry.
    if (!pass_over_rest()) return std::nullopt;
    ::archive_entry* entry = nullptr;
    const int status = LIBARCHIVE(archive_read_next_header)(handle_, &entry);
    if (status == ARCHIVE_EOF) return end();
    // Even a warning from the library counts as failure.
    if (status != ARCHIVE_OK) return fail(), std::nullopt;
    // An entry uses as much allowance as making a file. A file with such a long name could not be opened.
    constexpr std::int64_t work_for_entry = 2000;
    const char* const name = LIBARCHIVE(archive_entry_pathname)(entry);
    // Filter 0 counts the bytes after decompression, so headers and skipped contents are limited
    // too, not only what read() returns.
    if ((name && std::strlen(name) >= PATH_MAX) || !win::allow_work(work_for_entry) ||
        !may_hold(LIBARCHIVE(archive_filter_bytes)(handle_, 0)))
        return failure_ = archive_failure::too_dense, std::nullopt;
    packed_entry made = described(entry);
    if (LIBARCHIVE(archive_format)(handle_) == ARCHIVE_FORMAT_RAW) {
        // The raw format fits any file, so this is no archive.
        if (!is_single_) return failure_ = archive_failure::no_archive, std::nullopt;
        made.name = single_name_;
        made.permissions = 0;  // the raw format has none, but libarchive sets some
    }
    // read() checks the contents against this size; a negative one is unknown.
    told_ = made.size;
    given_ = 0;
    return made;
}

// ZIP and gzip pack about a thousand bytes into one at most, other formats more only if all are equal.
bool archive_reader::may_hold(std::int64_t bytes) const {
    // The first GiB is free, then each packed byte allows 1100 more. With 1,000,000 packed bytes
    // the limit is about 2.17 billion. A pipe has size 0, so its limit grows with the position.
    constexpr std::int64_t always = 1 << 30, for_each_byte = 1100;
    return bytes <= always || (bytes - always) / for_each_byte <= std::max(size_, position());
}

bool archive_reader::allows(std::int64_t unpacked) {
    // The sum runs over all entries and is never reset, so many small entries can't get past the
    // limit together. An overflow counts as too dense.
    const bool is_sum = !__builtin_add_overflow(unpacked_, unpacked, &unpacked_);
    if (!is_sum || !may_hold(unpacked_)) failure_ = archive_failure::too_dense;
    return failure_ == archive_failure::none;
}

// Where entries are packed together, the library has to unpack also the entries that are skipped.
bool archive_reader::pass_over_rest() {
    const bool is_together =
        is_single_ || (LIBARCHIVE(archive_format)(handle_) & ARCHIVE_FORMAT_BASE_MASK) == ARCHIVE_FORMAT_7ZIP;
    // If 2000 of 5000 bytes were read, the other 3000 are charged. An unknown size charges
    // nothing.
    return !is_together || allows(std::max<std::int64_t>(told_ - given_, 0));
}

std::int64_t archive_reader::read(std::span<char> room) {
    if (failure_ != archive_failure::none) return -1;
    if (is_at_end_ || room.empty()) return 0;
    const archive_locale locale;
    const std::int64_t count = LIBARCHIVE(archive_read_data)(handle_, room.data(), room.size());
    given_ += std::max<std::int64_t>(count, 0);
    // With 10 bytes told, reads of 6 and 4 are fine, and then 0 must come at exactly 10. An end
    // after 6 or a twelfth byte is a failure.
    const bool is_as_told = told_ < 0 || (count ? given_ <= told_ : given_ == told_);
    if (count >= 0 && is_as_told) return allows(count) ? count : -1;
    fail();
    return -1;
}

bool archive_reader::may_be_updated() const {
    // A tar can hold a later copy of a file that replaces an earlier one, so read_packed() goes on
    // searching there.
    return handle_ && (LIBARCHIVE(archive_format)(handle_) & ARCHIVE_FORMAT_BASE_MASK) == ARCHIVE_FORMAT_TAR;
}

std::int64_t archive_reader::position() const {
    // Counts packed bytes, which fits both the progress shown against size() and the limit in
    // may_hold().
    if (gzip_) return taken_;
    return handle_ ? LIBARCHIVE(archive_filter_bytes)(handle_, -1) : 0;
}

static archive_failure read_entry(archive_reader& archive, const packed_entry& entry, std::string& bytes,
                                  archive_watcher* watcher) {
    using enum archive_failure;
    if (watcher && !watcher->begun(entry.name)) return cancelled;
    // Refuses early by the told size. The check in the loop is still needed when the size is
    // unknown.
    if (entry.size > INT32_MAX) return too_long;
    std::string block(block_size, '\0');
    // Clearing lets a later copy of the file replace the earlier one.
    for (bytes.clear();;) {
        const std::int64_t count = archive.read(block);
        if (count < 0) return archive.failure();
        if (watcher && !watcher->done(archive.position())) return cancelled;
        if (count == 0) return none;
        if (bytes.size() + static_cast<std::size_t>(count) > INT32_MAX) return too_long;
        // Asked before the bytes grow, so that memory is granted first.
        if (!win::allow_memory(count)) return too_dense;
        bytes.append(block, 0, static_cast<std::size_t>(count));
    }
}

archive_failure read_packed(archive_reader& archive, std::u16string_view name, std::string& bytes,
                            archive_watcher* watcher) {
    using enum archive_failure;
    if (watcher && archive.failure() == none && !watcher->total(archive.size())) return cancelled;
    const auto wanted = inner_path(name);
    bool is_found = false;
    while (const auto entry = archive.next()) {
        // An empty name takes the first file. `wanted` must hold a value, or a name without an
        // inner path would equal an entry without one.
        const bool is_wanted = entry->kind == packed_kind::file &&
                               (name.empty() || (wanted && inner_path(entry->name) == wanted));
        if (!is_wanted) continue;
        is_found = true;
        if (const auto failure = read_entry(archive, *entry, bytes, watcher); failure != none) return failure;
        if (name.empty() || !archive.may_be_updated()) return none;
    }
    // A failure counts even after a find, since a newer copy might have followed in a tar.
    return archive.failure() != none ? archive.failure() : is_found ? none : not_there;
}

}  // namespace shr
