// Compound files, in which office programs keep folders and streams. One is read whole, changed in memory and
// written whole.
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
    std::string bytes;                                      // of a stream
    std::vector<std::shared_ptr<compound_member>> members;  // of a folder
    std::array<std::uint8_t, 16> class_id{};                // of a folder: whose document it is

    // Names that differ in case alone are one.
    std::shared_ptr<compound_member> find(std::u16string_view member) const;
    [[nodiscard]] bool remove(const std::shared_ptr<compound_member>& member);
};

// At most 31 units, without `/`, `\`, `:` and `!`.
bool is_compound_name(std::u16string_view name);

// Null for what is no compound file, or is damaged.
std::shared_ptr<compound_member> read_compound(std::string_view file);
// Nothing when it grows too large.
std::optional<std::string> write_compound(const compound_member& root);
// The same into an empty file, without a copy in memory.
[[nodiscard]] bool write_compound(const compound_member& root, win::file& to);

}  // namespace shr
