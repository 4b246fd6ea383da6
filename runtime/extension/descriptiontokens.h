// The words and signs of an extension library's description.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace extension {

enum class token_kind : std::uint8_t {
    unknown,
    word,
    number,
    line_end,
    open,
    close,
    open_bounds,
    close_bounds,
    comma,
    class_,
    function_,
    subroutine_,
    event_,
    end_,
    ref_,
    readonly_,
    to_,
    from_,
    globalfunctions_,
    forward_,
    type_
};

struct token {
    token_kind kind = token_kind::unknown;
    std::u16string text;  // in lower case; for signs and line ends, their name in messages
};

// Walks over the lines that are not empty, and over the tokens of one. Lines count from 1.
class description_lines {
  public:
    explicit description_lines(std::u16string_view text) : text_(text) {}

    bool next();
    std::uint32_t number() const { return number_; }
    token take() { return take_from(rest_); }
    bool next_is(token_kind kind) const;
    bool holds_two_words() const;
    std::u16string_view rest() const { return rest_; }

  private:
    static token take_from(std::u16string_view& rest);

    std::u16string_view text_;
    std::u16string_view rest_;
    std::uint32_t number_ = 0;
};

}  // namespace extension
