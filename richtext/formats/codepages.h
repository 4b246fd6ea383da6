// The letters of a font as bytes.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

namespace rich_text {

// By the number that fonts tell for their letters; `usual` for those that have none of their own.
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
