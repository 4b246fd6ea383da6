// Letters typed in a list lead to the row that begins with them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "shr/text.h"
#include "win/sync.h"

namespace gui {

inline bool begins_with(std::u16string_view text, std::u16string_view letters) {
    if (letters.size() > text.size()) return false;
    for (std::size_t i = 0; i < letters.size(); ++i)
        if (shr_fold_case(text[i]) != shr_fold_case(letters[i])) return false;
    return true;
}

// The first row after this one, around the end, whose text begins so; -1 when there is none. From -1 on it
// begins with the first.
template <class Text>
std::int64_t find_row(std::size_t count, std::int64_t after, std::u16string_view letters, Text text_of) {
    const auto rows = static_cast<std::int64_t>(count);
    if (after < -1 || after >= rows) after = -1;
    for (std::int64_t step = 1; step <= rows; ++step) {
        const std::int64_t row = (after + step) % rows;
        if (begins_with(text_of(static_cast<std::size_t>(row)), letters)) return row;
    }
    return -1;
}

// When the letter in hand was pressed: it may have waited.
std::uint32_t time_of_letter();

class typed_letters {
  public:
    // The row that the next letter leads to, or -1. The same letter again leads to the next row.
    template <class Text>
    std::int64_t type(char16_t letter, std::size_t count, std::int64_t current, Text text_of) {
        const std::uint32_t now = time_of_letter();
        if (now - last_ > patience) text_.clear();
        last_ = now;
        if (text_.empty() && letter == u' ') return -1;
        text_ += letter;
        const bool same = text_.find_first_not_of(letter) == std::u16string::npos;
        const std::int64_t found = find_row(count, current - (text_.size() > 1), text_, text_of);
        return found >= 0 || !same ? found : find_row(count, current, text_.substr(0, 1), text_of);
    }
    void end() { text_.clear(); }                         // the next letter begins anew
    const std::u16string& text() const { return text_; }  // what has been typed so far
    bool typing() const { return !text_.empty() && time_of_letter() - last_ <= patience; }

  private:
    static constexpr std::uint32_t patience = 1000;

    std::u16string text_;
    std::uint32_t last_ = 0;
};

}  // namespace gui
