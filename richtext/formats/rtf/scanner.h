// Splits RTF into tokens.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

namespace rich_text::rtf {

struct token {
    enum class kind : std::uint8_t {
        end,
        open,  // a brace
        close,
        letters,  // without line ends
        letter,   // \'e4; one byte
        word,     // \fs24
        symbol,   // \~
        bytes,    // binary data after \bin
    };

    kind is = kind::end;
    bool has_number = false;
    std::int32_t number = 0;
    std::string_view text;  // of a letter: its digits
};

class scanner {
  public:
    explicit scanner(std::string_view bytes) : rest_(bytes) {}

    token next();

  private:
    token take(token::kind is, std::size_t size);
    token control();
    token word();

    std::string_view rest_;
};

// Returns the value of a hexadecimal digit; negative for other characters.
int digit_of(char digit);

}  // namespace rich_text::rtf
