// The pages to print, as the user writes them: "1-3,7", "5-".
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

namespace rich_text {

class page_choice {
  public:
    // Returns nullopt for a text that is not like "1-3,7" or "5-". An empty text means all pages.
    static std::optional<page_choice> read(std::u16string_view text);

    bool has(std::int32_t page) const;  // `page` counts from 1

  private:
    struct part {
        std::int32_t first, last;
    };
    std::vector<part> parts_;  // empty: all pages
};

}  // namespace rich_text
