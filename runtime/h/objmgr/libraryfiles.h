// Library files as tools deal with them, apart from the library and entry that a session has open.
#pragma once

#include <cstring>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "shr/heap.h"
#include "shr/library.h"

namespace libraries {

using open_library = std::unique_ptr<shr_lib, decltype(&shr_lib_close)>;
// Returns null when the library can't be opened in that mode.
inline open_library open(const char16_t* library, shr_lib_mode mode) {
    return {shr_lib_open(nullptr, library, mode), shr_lib_close};
}

// Opens a library as it was when the running program first read it.
inline open_library open_kept(std::shared_ptr<shr_kept_library> kept) {
    return {kept ? shr_lib_open_kept(std::move(kept)) : nullptr, shr_lib_close};
}

// Returns the names that match the pattern, all for null. The library may be null: it has no entries.
inline std::vector<std::u16string> entries_of(shr_lib* library, const char16_t* pattern) {
    std::vector<std::u16string> names;
    auto note = [](const shr_lib_entry* entry, void* all) {
        static_cast<std::vector<std::u16string>*>(all)->push_back(entry->name);
    };
    if (library) shr_lib_enum_entries(library, pattern, note, &names);
    return names;
}

// Returns nothing when the entry can't be read or the library is null.
inline std::optional<std::string> bytes_of(shr_lib* library, const char16_t* entry) {
    shr_lib_entry_data data;
    if (!library || shr_lib_entry_open(library, entry, SHR_LIB_READ, nullptr) != SHR_LIB_OK ||
        shr_lib_entry_info(library, entry, &data) != SHR_LIB_OK)
        return {};
    std::string bytes(data.length, '\0');
    bytes.resize(shr_lib_entry_read(library, bytes.data(), data.length));
    shr_lib_entry_close(library);
    return bytes;
}
inline std::optional<std::u16string> find_text(shr_lib* library, const char16_t* entry) {
    const std::optional<std::string> bytes = bytes_of(library, entry);
    if (!bytes) return {};
    std::u16string text(bytes->size() / sizeof(char16_t), u'\0');
    std::memcpy(text.data(), bytes->data(), text.size() * sizeof(char16_t));
    return text;
}
// Returns an empty text when there is no such entry.
inline std::u16string text_of(shr_lib* library, const char16_t* entry) {
    return find_text(library, entry).value_or(u"");
}

// Writes or replaces an entry. Without a comment, a replaced entry keeps its own.
[[nodiscard]] inline bool write_entry(shr_lib* library, const char16_t* name, const void* bytes,
                                      std::size_t size, const char16_t* comment = nullptr) {
    return library && size <= UINT32_MAX &&
           shr_lib_entry_open(library, name, SHR_LIB_READ_WRITE, comment) == SHR_LIB_OK &&
           shr_lib_entry_write(library, bytes, static_cast<std::uint32_t>(size)) == size &&
           shr_lib_entry_close(library) == SHR_LIB_OK;
}
[[nodiscard]] inline bool write_entry(shr_lib* library, const char16_t* name, const std::u16string& text,
                                      const char16_t* comment = nullptr) {
    return write_entry(library, name, text.data(), text.size() * sizeof(char16_t), comment);
}

// A library that is made under another name, and replaces the target when it is finished. If that never
// happens, the old file stays.
class new_library {
  public:
    explicit new_library(const char16_t* target) : target_(target), name_(target_ + u".new") {
        made_ = shr_lib_create_draft(name_.c_str()) == SHR_LIB_OK;
    }
    ~new_library() {
        if (made_) shr_lib_finish_draft(name_.c_str(), nullptr);
    }
    new_library(const new_library&) = delete;
    new_library& operator=(const new_library&) = delete;

    // The name under which the new library is opened.
    const char16_t* name() const { return name_.c_str(); }
    explicit operator bool() const { return made_; }
    // With a program, the target becomes a copy of the program that contains the library.
    [[nodiscard]] bool finish(const char16_t* program = nullptr) {
        made_ = false;
        return shr_lib_finish_draft(name_.c_str(), target_.c_str(), program) == SHR_LIB_OK;
    }

  private:
    std::u16string target_, name_;
    bool made_;
};

}  // namespace libraries
