// Files packed by themselves, with gzip, bzip2 or xz.
//
// The contents come back as they were, even when they are an archive. Only a tar is opened at once, when the
// file's name tells it, or when this code has packed it from several files. Such a tar carries a mark that
// other programs ignore: a field in the header of gzip, an empty stream at the end of the others.
#pragma once

#include <string>
#include <string_view>

#include "shr/archive.h"

namespace shr {

// Returns the format that begins with these bytes, `as_named` when it is none of the three.
archive_kind single_kind(std::string_view first_bytes);

// Whether the bytes are an empty file packed with bzip2 or xz.
bool is_packed_nothing(std::string_view bytes);

// How many bytes is_marked_tar needs from each end of a packed file.
constexpr std::size_t looked_at = 32;
bool is_marked_tar(std::string_view first_bytes, std::string_view last_bytes);

// Return the first block of a file with the mark in it, and the bytes to add at the end of the file.
std::string with_mark(archive_kind kind, std::string_view first_block);
std::string_view end_mark(archive_kind kind);

// The format that the ending of a path names, ZIP for an unknown ending.
struct named_form {
    archive_kind format;
    bool is_tar;
};
named_form form_by_name(std::u16string_view path);

}  // namespace shr
