// Files that documents and forms hold, each in a storage of its own, so that other programs find them there.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "shr/compound.h"

namespace embed {

inline constexpr std::int64_t longest_document = 0x7FFF0000;

struct stored_file {
    std::u16string name;  // without a path, and safe for a new file
    std::string bytes;
};

// The last part of a path of any system, without control characters and dots in front. It may be empty, and
// is never longer than file systems allow.
std::u16string safe_name(std::u16string_view path);

// A name for a document without one, such as `document.pdf`; empty when the bytes tell no type.
std::u16string_view name_by_content(std::string_view bytes);

// Replaces the storage's document, and removes its picture. False, without a change, if it is too large.
[[nodiscard]] bool put_file(shr::compound_member& storage, const stored_file& file);
// Gives the storage's document new bytes. It keeps its name.
[[nodiscard]] bool put_bytes(shr::compound_member& storage, std::string bytes);
// The document in a storage, whichever program wrote it. One that has no name gets one that tells its type.
// Nothing when there is none, or it is damaged.
std::optional<stored_file> file_in(const shr::compound_member& storage);
// The document's bytes without a copy. Also nothing for a document of an old office program, whose bytes
// `file_in` has to put together.
std::optional<std::string_view> bytes_in(const shr::compound_member& storage);
bool has_file(const shr::compound_member& storage);
// A name for a storage that is itself the document of an old office program. Empty for all others, and for
// such a document in a form, which has a picture beside it.
std::u16string_view name_of_plain_document(const shr::compound_member& storage);

// The name that the object's own program gives its type; empty when there is none.
std::u16string class_name_in(const shr::compound_member& storage);

// Writes a stream, in place of one with this name.
void put_stream(shr::compound_member& storage, std::u16string_view name, std::string bytes);

// Reads an object in the form of older documents: a file of records one after the other, not a storage.
std::shared_ptr<shr::compound_member> read_older_object(std::string_view file);
// Nothing when the storage holds no document, or one that is too large.
std::optional<std::string> write_older_object(const shr::compound_member& storage);

}  // namespace embed
