/*
 * Recognizes gzip, bzip2 and xz by their bytes or by a path's ending, and handles the mark of a
 * tar packed from several files. The writer puts the mark in with with_mark() and end_mark(), and
 * the reader finds it with is_marked_tar(), so both sides must use the same constants. Nothing
 * here keeps state.
 */
#include "shr/archive/singles.h"

#include "shr/textview.h"

#include <algorithm>

namespace shr {

namespace {

using namespace std::string_view_literals;

struct ending {
    std::u16string_view text;
    named_form form;
};
// The first match counts, so ".tar.gz" must stand before ".gz": "a.tar.gz" is a tar, "a.gz" isn't.
// ZIP must stay first, because form_by_name() falls back to the first element.
constexpr ending endings[] = {
    {u".zip", {archive_kind::zip, false}},      {u".7z", {archive_kind::seven_zip, false}},
    {u".tar", {archive_kind::tar, true}},       {u".tar.gz", {archive_kind::gzip, true}},
    {u".tgz", {archive_kind::gzip, true}},      {u".gz", {archive_kind::gzip, false}},
    {u".tar.bz2", {archive_kind::bzip2, true}}, {u".tbz2", {archive_kind::bzip2, true}},
    {u".tbz", {archive_kind::bzip2, true}},     {u".bz2", {archive_kind::bzip2, false}},
    {u".tar.xz", {archive_kind::xz, true}},     {u".txz", {archive_kind::xz, true}},
    {u".xz", {archive_kind::xz, false}}};

// The fourth byte of a gzip header holds flags. The mark is an extra field behind the fixed part: its length,
// its name and the length of its contents.
constexpr std::size_t gzip_header = 10, gzip_flags = 3;
constexpr char has_field = 4;
// The length 4, low byte first, covers the two letters and the two bytes of an empty contents'
// length. The suffix sv keeps the zero bytes, at which a plain literal would end.
constexpr std::string_view gzip_field = "\4\0OV\0\0"sv;

constexpr std::string_view empty_bzip2 = "BZh9\x17\x72\x45\x38\x50\x90\0\0\0\0"sv;
constexpr std::string_view empty_xz =
    "\xFD"
    "7zXZ\0\0\4\xE6\xD6\xB4\x46\0\0\0\0\x1C\xDF\x44\x21\x1F\xB6\xF3\x7D\1\0\0\0\0\4YZ"sv;
// The reader looks at this many bytes only, so a longer mark would never be found.
static_assert(empty_xz.size() == looked_at);

}  // namespace

archive_kind single_kind(std::string_view first_bytes) {
    if (first_bytes.starts_with("\x1F\x8B\x08")) return archive_kind::gzip;
    if (first_bytes.starts_with("\xFD"
                                "7zXZ\0"sv))
        return archive_kind::xz;
    // The second signature is that of an empty file.
    const std::string_view block = first_bytes.substr(std::min<std::size_t>(first_bytes.size(), 4), 6);
    // The fourth byte, the level, isn't compared. The start of `block` is limited to the size, so
    // short input gives an empty block and no exception.
    const bool is_bzip2 = first_bytes.starts_with("BZh") &&
                          (block == "\x31\x41\x59\x26\x53\x59" || block == empty_bzip2.substr(4, 6));
    return is_bzip2 ? archive_kind::bzip2 : archive_kind::as_named;
}

// Leaves out the bytes that depend on how the file was packed.
bool is_packed_nothing(std::string_view bytes) {
    constexpr std::size_t bzip2_header = 4, xz_header = 12, xz_index = 8;
    const auto has = [bytes](std::string_view empty, std::size_t from, std::size_t count) {
        // The size is checked first, so substr can't throw. Longer input may pass too;
        // archive_reader::end() relies on the answer only when libarchive has found no contents.
        return bytes.size() >= empty.size() && bytes.substr(from, count) == empty.substr(from, count);
    };
    const archive_kind kind = single_kind(bytes);
    return kind == archive_kind::bzip2 ? has(empty_bzip2, bzip2_header, empty_bzip2.size() - bzip2_header)
                                       : kind == archive_kind::xz && has(empty_xz, xz_header, xz_index);
}

bool is_marked_tar(std::string_view first_bytes, std::string_view last_bytes) {
    const archive_kind kind = single_kind(first_bytes);
    if (kind == archive_kind::gzip)
        return first_bytes.size() > gzip_header && first_bytes[gzip_flags] == has_field &&
               first_bytes.substr(gzip_header).starts_with(gzip_field);
    const std::string_view mark = end_mark(kind);
    // Every string ends with an empty one, so without the first test each file of another format
    // would be a marked tar.
    return !mark.empty() && last_bytes.ends_with(mark);
}

std::string with_mark(archive_kind kind, std::string_view first_block) {
    std::string marked(first_block);
    // The block must hold the whole fixed header; a shorter one goes back unmarked. The field
    // takes bytes 10 to 15 and moves the rest by 6.
    if (kind != archive_kind::gzip || marked.size() < gzip_header) return marked;
    marked[gzip_flags] |= has_field;
    return marked.insert(gzip_header, gzip_field);
}

std::string_view end_mark(archive_kind kind) {
    // Gzip gets nothing at the end, as its mark is in the header.
    return kind == archive_kind::bzip2 ? empty_bzip2 : kind == archive_kind::xz ? empty_xz : ""sv;
}

named_form form_by_name(std::u16string_view path) {
    const std::u16string small = folded(path);
    const auto* const found =
        std::ranges::find_if(endings, [&](const ending& each) { return small.ends_with(each.text); });
    return found == std::end(endings) ? endings[0].form : found->form;
}

}  // namespace shr
