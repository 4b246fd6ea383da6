#include <algorithm>
#include <cstring>
#include <utility>

#include "shr/archive.h"
#include "shr/archive/libarchive.h"
#include "shr/archive/names.h"
#include "shr/archive/singles.h"
#include "shr/text.h"
#include "win/utf8.h"

namespace shr {

namespace {

constexpr std::size_t block_size = 256 * 1024;

std::u16string without_ending(std::u16string_view path) {
    const std::u16string_view name = path.substr(path.find_last_of(u"/\\") + 1);
    const std::size_t dot = name.rfind(u'.');
    return std::u16string(dot && dot != name.npos ? name.substr(0, dot) : name);
}

// Old archives don't tell how their names are written: in UTF-8, or as in the first ones.
std::u16string text_of_name(const char* bytes) {
    if (!bytes) return {};
    std::u16string text = win::from_utf8(bytes);
    if (text.find(u'\uFFFD') == text.npos || win::to_utf8(text) == bytes) return text;
    std::size_t length = std::strlen(bytes);
    text.resize(length);
    if (!shr_code_page_to_wide(437, text.data(), length, bytes, length, &length)) return {};
    text.resize(length);
    return text;
}

packed_kind kind_of(::archive_entry* entry) {
    if (LIBARCHIVE(archive_entry_hardlink)(entry)) return packed_kind::other;
    switch (LIBARCHIVE(archive_entry_filetype)(entry)) {
        case AE_IFREG: return packed_kind::file;
        case AE_IFDIR: return packed_kind::folder;
        default: return packed_kind::other;
    }
}

packed_entry described(::archive_entry* entry) {
    constexpr unsigned owner_runs = 0100;
    packed_entry made{text_of_name(LIBARCHIVE(archive_entry_pathname)(entry)), kind_of(entry)};
    made.is_program = LIBARCHIVE(archive_entry_perm)(entry) & owner_runs;
    if (LIBARCHIVE(archive_entry_size_is_set)(entry)) made.size = LIBARCHIVE(archive_entry_size)(entry);
    if (LIBARCHIVE(archive_entry_mtime_is_set)(entry)) made.time = LIBARCHIVE(archive_entry_mtime)(entry);
    return made;
}

int filter_of(archive_kind single) {
    return single == archive_kind::gzip    ? ARCHIVE_FILTER_GZIP
           : single == archive_kind::bzip2 ? ARCHIVE_FILTER_BZIP2
                                           : ARCHIVE_FILTER_XZ;
}

// To as many as were read.
void cut(std::string& bytes, std::int64_t count) {
    bytes.resize(static_cast<std::size_t>(std::max<std::int64_t>(count, 0)));
}

}  // namespace

archive_reader::archive_reader(std::u16string_view path, std::u16string_view password)
    : file_(CreateFileW(path, GENERIC_READ, FILE_SHARE_READ, OPEN_EXISTING)),
      single_name_(without_ending(path)) {
    const archive_locale locale;
    size_ = std::max<std::int64_t>(file_ ? file_.size() : 0, 0);
    if (!file_) {
        failure_ = archive_failure::no_file;
        return;
    }
    std::string last(looked_at, '\0');
    first_.resize(block_size);
    if (file_.is_plain()) {
        first_.resize(looked_at);
        cut(first_, file_.read_at(0, first_));
        cut(last, file_.read_at(std::max<std::int64_t>(size_ - std::int64_t{looked_at}, 0), last));
    } else
        cut(first_, file_.read(first_));
    const bool is_tar = form_by_name(path).is_tar || is_marked_tar(first_, last);
    if (begin(password, single_kind(first_), is_tar) && !open_file()) failure_ = archive_failure::no_archive;
}

archive_reader::archive_reader(std::string_view bytes, std::u16string_view password)
    : size_(static_cast<std::int64_t>(bytes.size())) {
    const archive_locale locale;
    const bool is_tar = is_marked_tar(bytes.substr(0, looked_at),
                                      bytes.substr(bytes.size() - std::min(bytes.size(), looked_at)));
    if (begin(password, single_kind(bytes), is_tar) &&
        LIBARCHIVE(archive_read_open_memory)(handle_, bytes.data(), bytes.size()))
        failure_ = archive_failure::no_archive;
}

// What a pipe has given can't be read again.
bool archive_reader::open_file() {
    if (file_.is_plain())
        return LIBARCHIVE(archive_read_open_fd)(handle_, file_.descriptor(), block_size) == ARCHIVE_OK;
    const auto give = [](::archive*, void* self, const void** block) -> la_ssize_t {
        auto& reader = *static_cast<archive_reader*>(self);
        std::string& bytes = reader.first_;
        if (std::exchange(reader.has_given_first_, true)) {
            bytes.resize(block_size);
            const std::int64_t count = reader.file_.read(bytes);
            if (count < 0) return -1;
            cut(bytes, count);
        }
        *block = bytes.data();
        return static_cast<la_ssize_t>(bytes.size());
    };
    return LIBARCHIVE(archive_read_open)(handle_, this, nullptr, give, nullptr) == ARCHIVE_OK;
}

archive_reader::~archive_reader() {
    const archive_locale locale;
    if (handle_) LIBARCHIVE(archive_read_free)(handle_);
}

// One layer of compression is taken off, and no more. All formats together would start programs.
bool archive_reader::begin(std::u16string_view password, archive_kind single, bool is_tar) {
    if (libarchive()) handle_ = LIBARCHIVE(archive_read_new)();
    if (!handle_) return failure_ = archive_failure::unavailable, false;
    if (single == archive_kind::as_named) {
        LIBARCHIVE(archive_read_support_format_zip)(handle_);
        LIBARCHIVE(archive_read_support_format_7zip)(handle_);
    } else
        LIBARCHIVE(archive_read_append_filter)(handle_, filter_of(single));
    if (single == archive_kind::as_named || is_tar) LIBARCHIVE(archive_read_support_format_tar)(handle_);
    LIBARCHIVE(archive_read_support_format_raw)(handle_);
    LIBARCHIVE(archive_read_support_format_empty)(handle_);
    if (!password.empty()) LIBARCHIVE(archive_read_add_passphrase)(handle_, win::to_utf8(password).c_str());
    return true;
}

void archive_reader::fail() {
    const bool is_locked = LIBARCHIVE(archive_read_has_encrypted_entries)(handle_) > 0;
    const bool is_known = LIBARCHIVE(archive_format)(handle_) != 0;
    failure_ = is_locked  ? archive_failure::locked
               : is_known ? archive_failure::damaged
                          : archive_failure::no_archive;
}

// An empty file that was packed alone looks like no entry.
std::optional<packed_entry> archive_reader::end() {
    is_at_end_ = true;
    if (LIBARCHIVE(archive_format)(handle_) != ARCHIVE_FORMAT_EMPTY) return std::nullopt;
    if (LIBARCHIVE(archive_filter_count)(handle_) > 1) return packed_entry{.name = single_name_, .size = 0};
    failure_ = archive_failure::no_archive;
    return std::nullopt;
}

std::optional<packed_entry> archive_reader::next() {
    if (failure_ != archive_failure::none || is_at_end_) return std::nullopt;
    const archive_locale locale;
    ::archive_entry* entry = nullptr;
    const int status = LIBARCHIVE(archive_read_next_header)(handle_, &entry);
    if (status == ARCHIVE_EOF) return end();
    if (status != ARCHIVE_OK) return fail(), std::nullopt;
    packed_entry made = described(entry);
    if (LIBARCHIVE(archive_format)(handle_) == ARCHIVE_FORMAT_RAW) {
        // Any file looks like this.
        if (LIBARCHIVE(archive_filter_count)(handle_) <= 1)
            return failure_ = archive_failure::no_archive, std::nullopt;
        made.name = single_name_;
    }
    told_ = made.size;
    given_ = 0;
    return made;
}

std::int64_t archive_reader::read(std::span<char> room) {
    if (failure_ != archive_failure::none) return -1;
    if (is_at_end_ || room.empty()) return 0;
    const archive_locale locale;
    const std::int64_t count = LIBARCHIVE(archive_read_data)(handle_, room.data(), room.size());
    given_ += std::max<std::int64_t>(count, 0);
    const bool is_as_told = told_ < 0 || (count ? given_ <= told_ : given_ == told_);
    if (count >= 0 && is_as_told) return count;
    fail();
    return -1;
}

std::int64_t archive_reader::position() const {
    return handle_ ? LIBARCHIVE(archive_filter_bytes)(handle_, -1) : 0;
}

archive_failure read_packed(archive_reader& archive, std::u16string_view name, std::string& bytes,
                            archive_watcher* watcher) {
    using enum archive_failure;
    if (watcher && archive.failure() == none && !watcher->total(archive.size())) return cancelled;
    const auto wanted = inner_path(name);
    const auto is_wanted = [&](const packed_entry& each) {
        return each.kind == packed_kind::file &&
               (name.empty() || (wanted && inner_path(each.name) == wanted));
    };
    auto entry = archive.next();
    while (entry && !is_wanted(*entry)) entry = archive.next();
    if (!entry) return archive.failure() != none ? archive.failure() : not_there;
    if (watcher && !watcher->begun(entry->name)) return cancelled;
    if (entry->size > INT32_MAX) return too_long;
    std::string block(block_size, '\0');
    for (bytes.clear();;) {
        const std::int64_t count = archive.read(block);
        if (count < 0) return archive.failure();
        if (watcher && !watcher->done(archive.position())) return cancelled;
        if (count == 0) return none;
        if (bytes.size() + static_cast<std::size_t>(count) > INT32_MAX) return too_long;
        bytes.append(block, 0, static_cast<std::size_t>(count));
    }
}

}  // namespace shr
