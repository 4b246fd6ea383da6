// Makes the numbers and bullets of lists in .doc files, which become text.
#pragma once

#include <array>
#include <map>
#include <unordered_map>

#include "file.h"

namespace rich_text::binary {

class list_table {
  public:
    explicit list_table(const file& from);

    struct level {
        std::int32_t start = 1;
        std::uint32_t kind = 0;  // a `numbering` (listmarks.h); 23: a bullet; 255: no mark
        std::u16string text;     // U+0000 to U+0008 stand for the number of that level
        char16_t behind = u'\t';
        std::string_view paragraph;  // format changes
        std::string_view letters;
    };
    // Null when there is none.
    const level* find(std::uint32_t list, std::uint32_t level) const;
    // Counts the next item, and returns its number or bullet.
    std::u16string take_mark(std::uint32_t list, std::uint32_t level);

  private:
    static constexpr std::size_t levels = 9;
    struct used_list {
        std::uint32_t id;
        // First numbers that this use sets itself, by level.
        std::map<std::uint32_t, std::int32_t> starts;
    };

    std::vector<used_list> used_;  // what paragraphs refer to, counting from 1; several may be the same list
    std::unordered_map<std::uint32_t, std::vector<level>> all_;
    // By id and, for a use of a list that begins with its own first numbers, its place in used_; else 0.
    std::map<std::pair<std::uint32_t, std::uint32_t>, std::array<std::int32_t, levels>> counts_;
};

}  // namespace rich_text::binary
