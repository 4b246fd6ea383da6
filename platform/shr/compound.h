// Compound files, in which office programs keep folders and streams. A file is read and written as a whole,
// by libgsf; without that library these functions fail.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace win {
class file;
}

namespace shr {

struct compound_member {
    std::u16string name;
    bool is_folder = false;
    std::string bytes;                                      // contents of a stream
    std::vector<std::shared_ptr<compound_member>> members;  // contents of a folder
    std::array<std::uint8_t, 16> class_id{};                // of a folder: the class of its document

    // Returns the member of this name, in whatever case, or null.
    std::shared_ptr<compound_member> find(std::u16string_view member) const;
    [[nodiscard]] bool remove(const std::shared_ptr<compound_member>& member);
};

// Whether the name has at most 31 units and none of `/`, `\`, `:` and `!`.
bool is_compound_name(std::u16string_view name);

// Returns null when the bytes are no compound file, or a damaged one.
std::shared_ptr<compound_member> read_compound(std::string_view file);
// Returns nothing when the file would be too large.
std::optional<std::string> write_compound(const compound_member& root);
// Writes into an empty file, without a copy in memory.
[[nodiscard]] bool write_compound(const compound_member& root, win::file& to);

}  // namespace shr
