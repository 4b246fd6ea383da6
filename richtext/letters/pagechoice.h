// Which pages are printed, as people write it: "1-3,7", "5-".
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

namespace rich_text {

class page_choice {
  public:
    // Nothing for a text that names no pages; an empty text means all.
    static std::optional<page_choice> read(std::u16string_view text);

    bool has(std::int32_t page) const;  // from 1 on

  private:
    struct part {
        std::int32_t first, last;
    };
    std::vector<part> parts_;  // empty: all
};

}  // namespace rich_text
