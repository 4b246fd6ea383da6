// Decodes text in the code pages of fonts.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

namespace rich_text {

// Returns the code page for a font's character set; `usual` when it has none.
std::uint32_t code_page_of(std::int32_t char_set, std::uint32_t usual);

class code_page {
  public:
    explicit code_page(std::uint32_t number);

    void decode(std::string_view bytes, std::u16string& text) const;  // appends

  private:
    std::uint32_t number_;
    bool has_pairs_;
    std::array<char16_t, 256> letters_{};
};

}  // namespace rich_text
