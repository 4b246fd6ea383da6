// Opening, closing and seeking in files.
//
// A file is opened only once: what has to be known of it is read from the handle that the script gets. It is
// changed only when opening can't fail any more.
#include "filetable.h"

#include "sysfunc/arguments.h"
#include "sysfunc/files.h"
#include "win/error.h"

using namespace sysfunc;

namespace {

// What other programs may still do, by the number of the lock.
constexpr std::uint32_t sharing_of_lock[] = {0, FILE_SHARE_WRITE, FILE_SHARE_READ, win::share_all};

struct opening {
    std::u16string_view path;
    file_mode mode;
    file_access access;
    std::uint32_t sharing;
    bool replaces;
    std::optional<shr::encoding> encoding;
};

// Returns nothing when an option is null or out of range. Options that are left out are 0.
std::optional<opening> read_opening(arguments& given) {
    const std::u16string_view path = given.text();
    bool fits = true;
    const auto option = [&](std::int16_t highest) {
        const std::int16_t number = given.has_more() ? given.enumerated() : std::int16_t{0};
        fits &= number >= 0 && number <= highest;
        return fits ? number : 0;
    };
    opening wanted{path, static_cast<file_mode>(option(2)), static_cast<file_access>(option(1)),
                   sharing_of_lock[option(3)], option(1) != 0};
    if (given.has_more()) wanted.encoding = static_cast<shr::encoding>(option(3));
    if (!fits || given.has_null()) return std::nullopt;
    return wanted;
}

// A new file gets its byte-order mark at once, or a second writer would take it for ANSI.
win::file open_or_make(const opening& wanted, bool* is_new) {
    if (wanted.access == file_access::read)
        return CreateFileW(wanted.path, GENERIC_READ, wanted.sharing, OPEN_EXISTING);
    const std::string_view mark = shr::byte_order_mark(wanted.encoding.value_or(shr::encoding::ansi));
    win::file file =
        CreateFileW(wanted.path, GENERIC_WRITE, wanted.sharing, mark.empty() ? OPEN_ALWAYS : OPEN_EXISTING);
    if (file || GetLastError() != ERROR_FILE_NOT_FOUND) return file;
    *is_new = win::create_file(wanted.path, mark);
    return CreateFileW(wanted.path, GENERIC_WRITE, wanted.sharing, OPEN_EXISTING);
}

// Appended text, such as that of a log, is written at once, even when no other program may read the file.
shr::buffered_file::use use_of(const opening& wanted) {
    using enum shr::buffered_file::use;
    if (wanted.access == file_access::read) return wanted.sharing & FILE_SHARE_WRITE ? shared : alone;
    return !wanted.replaces ? appending : wanted.sharing ? shared : alone;
}

std::unique_ptr<FN_FILEDATA> open_file(const opening& wanted) {
    bool is_new = false;
    win::file file = open_or_make(wanted, &is_new);
    if (!file) return nullptr;
    const shr::encoding encoding =
        file.is_plain() || !wanted.encoding ? detect_encoding(file) : *wanted.encoding;
    if (wanted.encoding && *wanted.encoding != encoding) return nullptr;
    bool keeps_mark = false;
    if (wanted.access == file_access::write && wanted.replaces && file.is_plain()) {
        // A stream keeps its mark if its encoding was named: it can be opened with that encoding again.
        keeps_mark = is_new || wanted.mode != file_mode::stream || wanted.encoding;
        const std::int64_t kept = keeps_mark ? std::ssize(shr::byte_order_mark(encoding)) : 0;
        if ((file.size() != kept && !file.resize(kept)) || file.seek(kept, FILE_BEGIN) < 0) return nullptr;
    }
    const bool appends_lines =
        wanted.mode == file_mode::line && wanted.access == file_access::write && !wanted.replaces;
    return std::unique_ptr<FN_FILEDATA>(new FN_FILEDATA{wanted.mode,
                                                        wanted.access,
                                                        encoding,
                                                        {std::move(file), use_of(wanted)},
                                                        {},
                                                        appends_lines,
                                                        keeps_mark});
}

// Returns the lowest free number, or 0 when all are taken. It stays free until its place is filled.
std::int16_t FN_FileNumberAlloc(COB_THIS* session) {
    auto& files = session->attached->get<open_files>().all;
    const std::ptrdiff_t place = std::find(files.begin(), files.end(), nullptr) - files.begin();
    if (place == INT16_MAX) return 0;
    if (place == std::ssize(files)) files.emplace_back();
    return static_cast<std::int16_t>(place + 1);
}

// Returns the file's number, or -1.
std::int16_t FN_FileEntryNew(COB_THIS* session, const opening& wanted) {
    const std::int16_t number = FN_FileNumberAlloc(session);
    if (!number) return file_failed;
    std::unique_ptr<FN_FILEDATA>& place = session->attached->get<open_files>().all[number - 1];
    place = open_file(wanted);
    return place ? number : file_failed;
}

// Null when the number is not open.
std::unique_ptr<FN_FILEDATA> FN_FileRelease(COB_THIS* session, std::int16_t number) {
    if (!FN_FileFind(session, number)) return nullptr;
    return std::move(session->attached->get<open_files>().all[number - 1]);
}

// Positions in text count from behind the byte-order mark. None above `highest` can be sought.
std::int64_t FN_FileSetPointer(FN_FILEDATA* data, std::int64_t distance, std::int16_t origin,
                               std::int64_t highest) {
    if (!data || origin < FILE_BEGIN || origin > FILE_END) return file_failed;
    if (distance || origin == FILE_BEGIN) data->may_follow_half_line = false;
    const std::int64_t mark =
        data->mode == file_mode::stream ? 0 : std::ssize(shr::byte_order_mark(data->encoding));
    const std::int64_t position = data->file.seek(distance, static_cast<file_origin>(origin), mark,
                                                  std::min(highest, INT64_MAX - mark) + mark);
    return position < 0 ? file_failed : position - mark;
}

// Moves the position in a file. Nothing when an argument is null.
std::optional<std::int64_t> seek(COB_THIS* session, std::uint32_t count, std::int64_t highest) {
    arguments given(session, count);
    FN_FILEDATA* data = FN_FileFind(session, given.int_number());
    const std::int64_t distance = given.longlong_number();
    const std::int16_t origin = given.has_more() ? given.enumerated() : std::int16_t{FILE_BEGIN};
    if (given.has_null()) return std::nullopt;
    return FN_FileSetPointer(data, distance, origin, highest);
}

}  // namespace

shr::encoding detect_encoding(const win::file& file) {
    char first[shr::longest_mark];
    const std::int64_t count = std::max<std::int64_t>(file.read_at(0, first), 0);
    return shr::encoding_by_mark({first, static_cast<std::size_t>(count)});
}

std::uint32_t FN_FileGetHandle(COB_THIS* session, std::uint32_t number) {
    FN_FILEDATA* data = FN_FileFind(session, number);
    return static_cast<std::uint32_t>(data ? data->file.lend_descriptor() : file_failed);
}

void FN_FileCloseAll(COB_THIS* session) {
    if (open_files* files = session->attached->find<open_files>()) files->all.clear();
}

OV_EXPORT std::uint32_t fnFileOpen(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"FileOpen")) return 0;
    arguments given(session, count);
    const std::optional<opening> wanted = read_opening(given);
    if (given.has_null()) return give_null(session, type_int);
    return give_int(session, wanted ? FN_FileEntryNew(session, *wanted) : file_failed);
}

OV_EXPORT std::uint32_t fnFileClose(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"FileClose")) return 0;
    arguments given(session, count);
    const std::int16_t number = given.int_number();
    if (given.has_null()) return give_null(session, type_int);
    const std::unique_ptr<FN_FILEDATA> closing = FN_FileRelease(session, number);
    return give_int(session, closing && closing->file.close() ? 1 : file_failed);
}

OV_EXPORT std::uint32_t fnFileSeek(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"FileSeek")) return 0;
    const std::optional<std::int64_t> position = seek(session, count, INT32_MAX);
    return position ? give_long(session, static_cast<std::int32_t>(*position))
                    : give_null(session, type_long);
}

OV_EXPORT std::uint32_t fnFileSeek64(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"FileSeek")) return 0;
    const std::optional<std::int64_t> position = seek(session, count, INT64_MAX);
    return position ? give_longlong(session, *position) : give_null(session, type_longlong);
}
