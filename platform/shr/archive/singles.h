// Files packed by themselves, with gzip, bzip2 or xz.
//
// What is inside comes back as it was, also when it is an archive itself. Only a tar that we packed of
// several files is opened at once, or one in a file whose name tells. Such a tar of ours carries a mark that
// no reader of these formats minds: gzip has a field for it in its header, the others end with an empty
// stream.
#pragma once

#include <string>
#include <string_view>

#include "shr/archive.h"

namespace shr {

// Which of the three begins like this; else `as_named`.
archive_kind single_kind(std::string_view first_bytes);

// Whether this is an empty file that bzip2 or xz has packed.
bool is_packed_nothing(std::string_view bytes);

// Some bytes from both ends of a packed file.
constexpr std::size_t looked_at = 32;
bool is_marked_tar(std::string_view first_bytes, std::string_view last_bytes);

// What the mark adds to a file's first block, and to its end.
std::string with_mark(archive_kind kind, std::string_view first_block);
std::string_view end_mark(archive_kind kind);

// What the ending of a path tells.
struct named_form {
    archive_kind format;
    bool is_tar;
};
named_form form_by_name(std::u16string_view path);

}  // namespace shr
