// Files that documents and forms hold, each in a storage of its own, so that other programs find them there.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "shr/compound.h"

namespace embed {

inline constexpr std::int64_t longest_document = 0x7FFF0000;

struct stored_file {
    std::u16string name;  // no more than a name, which is safe to give a new file
    std::string bytes;
};

// The last part of a path of any system, without control characters and dots in front. It may be empty, and
// is never longer than file systems allow.
std::u16string safe_name(std::u16string_view path);

// A name for a document without one, such as `document.pdf`; empty for bytes that no program is known by.
std::u16string_view name_by_content(std::string_view bytes);

// In place of what the storage held as its document; its picture goes, too. False, and nothing has changed,
// for a file that is too large.
[[nodiscard]] bool put_file(shr::compound_member& storage, const stored_file& file);
// The document that the storage holds has new bytes, and keeps its name.
[[nodiscard]] bool put_bytes(shr::compound_member& storage, std::string bytes);
// The document in a storage, whoever wrote it. One that has no name gets one that tells its type. Nothing
// when there is none, or it is damaged.
std::optional<stored_file> file_in(const shr::compound_member& storage);
// Its bytes where they lie; nothing, too, when they have to be put together.
std::optional<std::string_view> bytes_in(const shr::compound_member& storage);
bool has_file(const shr::compound_member& storage);
// Of a storage that is nothing but the document of an office program of old; empty for all others. Such an
// object in a form has a picture as well.
std::u16string_view name_of_plain_document(const shr::compound_member& storage);

// What the object's own program calls it; empty where nothing tells.
std::u16string class_name_in(const shr::compound_member& storage);

// The stream as it is from now on.
void put_stream(shr::compound_member& storage, std::u16string_view name, std::string bytes);

// Older documents keep such an object as a file of its own, one after the other, not as a storage.
std::shared_ptr<shr::compound_member> read_older_object(std::string_view file);
// Nothing when the storage holds no document.
std::optional<std::string> write_older_object(const shr::compound_member& storage);

}  // namespace embed
