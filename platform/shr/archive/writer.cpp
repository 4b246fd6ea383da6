/*
 * Packs entries with libarchive and sends the result to a file or a string. After construction the
 * calls are open(), then add() for each entry with write() for its contents, then finish(). The
 * library hands its output to take(), which puts the mark of a tar into the first block; finish()
 * adds the one for the end. The constructor reports nothing itself: if it fails, is_ready_ stays
 * false and open() returns false.
 */
#include "shr/archive/writer.h"

#include <new>
#include <utility>

#include "shr/archive/libarchive.h"
#include "shr/archive/singles.h"
#include "win/utf8.h"

namespace shr {

// The mark is asked for whenever there is more than a single file. For ZIP, 7z and a plain tar
// with_mark() and end_mark() change nothing.
archive_writer::archive_writer(const packing& how, bool is_single)
    : format_(how.format), has_mark_(!is_single), marks_beginning_(has_mark_) {
    const archive_locale locale;
    if (libarchive()) handle_ = LIBARCHIVE(archive_write_new)();
    if (!handle_ || !set_format(how.format, is_single)) return;
    // By default the library fills the end up to a whole block.
    LIBARCHIVE(archive_write_set_bytes_in_last_block)(handle_, 1);
    // A tar has no level and refuses the option, which doesn't matter.
    if (how.level) LIBARCHIVE(archive_write_set_options)
    (handle_, ("compression-level=" + std::to_string(how.level)).c_str());
    // If either the encryption or the password is refused, the writer isn't ready, so nothing is
    // written unencrypted by mistake.
    is_ready_ =
        how.password.empty() ||
        (LIBARCHIVE(archive_write_set_options)(handle_, "zip:encryption=aes256") == ARCHIVE_OK &&
         LIBARCHIVE(archive_write_set_passphrase)(handle_, win::to_utf8(how.password).c_str()) == ARCHIVE_OK);
}

archive_writer::~archive_writer() {
    const archive_locale locale;
    // Ends an unfinished archive first: giving it up with archive_write_fail would lose memory.
    if (handle_) LIBARCHIVE(archive_write_free)(handle_);
}

bool archive_writer::set_format(archive_kind format, bool is_single) {
    int filter = ARCHIVE_OK;
    switch (format) {
        case archive_kind::as_named:
        case archive_kind::zip: return LIBARCHIVE(archive_write_set_format_zip)(handle_) == ARCHIVE_OK;
        case archive_kind::seven_zip: return LIBARCHIVE(archive_write_set_format_7zip)(handle_) == ARCHIVE_OK;
        // A tar always needs its own format, even for one file, so it must not become raw below.
        // No filter is added, and `filter` stays ARCHIVE_OK.
        case archive_kind::tar: is_single = false; break;
        case archive_kind::gzip: filter = LIBARCHIVE(archive_write_add_filter_gzip)(handle_); break;
        case archive_kind::bzip2: filter = LIBARCHIVE(archive_write_add_filter_bzip2)(handle_); break;
        case archive_kind::xz: filter = LIBARCHIVE(archive_write_add_filter_xz)(handle_); break;
    }
    // With a filter, a single file is written raw, just its bytes; several files go into a tar
    // under the same filter.
    return filter == ARCHIVE_OK &&
           (is_single ? LIBARCHIVE(archive_write_set_format_raw)(handle_)
                      : LIBARCHIVE(archive_write_set_format_pax_restricted)(handle_)) == ARCHIVE_OK;
}

bool archive_writer::open(win::file& target) {
    // Only one of file_ and memory_ is meant to be set; take() prefers the file.
    file_ = &target;
    return open();
}

bool archive_writer::open(std::string& target) {
    memory_ = &target;
    return open();
}

bool archive_writer::open() {
    const archive_locale locale;
    // The library gets `this` as plain data, so the writer must stay where it is. Either the whole
    // block is taken or -1 reports an error.
    const auto take = [](::archive*, void* self, const void* bytes, std::size_t count) -> la_ssize_t {
        const std::string_view block(static_cast<const char*>(bytes), count);
        return static_cast<archive_writer*>(self)->take(block) ? static_cast<la_ssize_t>(count) : -1;
    };
    return is_ready_ && LIBARCHIVE(archive_write_open)(handle_, this, nullptr, take, nullptr) == ARCHIVE_OK;
}

// The handler keeps an exception from passing through the C library. It also covers the copy that
// with_mark() makes.
bool archive_writer::take(std::string_view block) try {
    // The flag is cleared before the inner call, which therefore writes the marked block instead
    // of marking it again.
    if (std::exchange(marks_beginning_, false)) return take(with_mark(format_, block));
    return file_ ? file_->write(block) : (memory_->append(block), true);
} catch (const std::bad_alloc&) {
    return false;
}

bool archive_writer::add(const packed_entry& entry) {
    const archive_locale locale;
    const bool is_folder = entry.kind == packed_kind::folder;
    ::archive_entry* const made = LIBARCHIVE(archive_entry_new)();
    if (!made) return false;
    LIBARCHIVE(archive_entry_set_pathname)(made, win::to_utf8(entry.name).c_str());
    LIBARCHIVE(archive_entry_set_filetype)(made, is_folder ? AE_IFDIR : AE_IFREG);
    // Permissions of 0 mean that none are known: a folder or program then gets 0755, another file
    // 0644.
    const std::uint16_t usual = is_folder || entry.is_program ? 0755 : 0644;
    LIBARCHIVE(archive_entry_set_perm)(made, entry.permissions ? entry.permissions : usual);
    // The header goes out before the contents, so the size can't be corrected later.
    LIBARCHIVE(archive_entry_set_size)(made, is_folder ? 0 : entry.size);
    if (entry.time >= 0) LIBARCHIVE(archive_entry_set_mtime)(made, entry.time, 0);
    // The entry is freed before the status is looked at, so a refused header loses no memory.
    const int status = LIBARCHIVE(archive_write_header)(handle_, made);
    LIBARCHIVE(archive_entry_free)(made);
    return status == ARCHIVE_OK;
}

bool archive_writer::write(std::string_view bytes) {
    const archive_locale locale;
    while (!bytes.empty()) {
        const la_ssize_t count = LIBARCHIVE(archive_write_data)(handle_, bytes.data(), bytes.size());
        // The library may take only a part: of 10 bytes with 6 taken, 4 go round again. A count of
        // 0 must fail too, or the loop would never end.
        if (count <= 0) return false;
        bytes.remove_prefix(static_cast<std::size_t>(count));
    }
    return true;
}

bool archive_writer::finish() {
    const archive_locale locale;
    // Closing sends the last blocks through take(), so the end mark can follow only after it, and
    // only if it succeeded.
    return LIBARCHIVE(archive_write_close)(handle_) == ARCHIVE_OK && (!has_mark_ || take(end_mark(format_)));
}

}  // namespace shr
