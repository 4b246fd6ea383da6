/*
 * Cuts RTF into tokens, going by the first byte that is left: next() hands a backslash to
 * control(), which hands names on to word(). They all advance rest_, so each byte is looked at
 * once in order. A token's text is a view of the input, which must outlive it.
 */
#include "scanner.h"

#include <algorithm>

namespace rich_text::rtf {

namespace {

// The length is given because the literal would otherwise end before its null.
constexpr std::string_view line_ends("\r\n\0", 3);

bool is_small(char letter) { return letter >= 'a' && letter <= 'z'; }
bool is_letter(char letter) { return is_small(letter) || (letter >= 'A' && letter <= 'Z'); }
bool is_digit(char letter) { return letter >= '0' && letter <= '9'; }

}  // namespace

int digit_of(char digit) {
    if (is_digit(digit)) return digit - '0';
    const char small = static_cast<char>(digit | 0x20);
    return small >= 'a' && small <= 'f' ? small - 'a' + 10 : -1;
}

token scanner::next() {
    rest_.remove_prefix(std::min(rest_.find_first_not_of(line_ends), rest_.size()));
    if (rest_.empty()) return {};
    switch (rest_.front()) {
        case '{': return take(token::kind::open, 1);
        case '}': return take(token::kind::close, 1);
        case '\\': return control();
        default: break;
    }
    // The first byte is none of these by now, so a run is at least one byte long.
    const auto ends = [](char each) {
        return each == '\\' || each == '{' || each == '}' || each == '\r' || each == '\n' || !each;
    };
    return take(token::kind::letters, std::find_if(rest_.begin(), rest_.end(), ends) - rest_.begin());
}

token scanner::take(token::kind is, std::size_t size) {
    token taken;
    taken.is = is;
    taken.text = rest_.substr(0, size);
    // Goes by the size of the text, which may be less than was asked for near the end of the
    // input.
    rest_.remove_prefix(taken.text.size());
    return taken;
}

token scanner::control() {
    rest_.remove_prefix(1);
    if (rest_.empty()) return {};
    if (is_letter(rest_.front())) return word();
    if (rest_.front() != '\'') return take(token::kind::symbol, 1);
    rest_.remove_prefix(1);
    token taken = take(token::kind::letter, 2);
    const int high = taken.text.size() == 2 ? digit_of(taken.text[0]) : -1,
              low = high < 0 ? -1 : digit_of(taken.text[1]);
    // \'e9 gives 14 * 16 + 9 = 233; bad or missing digits give a question mark.
    taken.number = low < 0 ? '?' : high * 16 + low;
    return taken;
}

token scanner::word() {
    const auto end = std::find_if_not(rest_.begin(), rest_.end(), is_letter);
    token taken = take(token::kind::word, end - rest_.begin());
    const bool is_negative = rest_.size() > 1 && rest_[0] == '-' && is_digit(rest_[1]);
    if (is_negative) rest_.remove_prefix(1);
    constexpr std::int64_t most = INT32_MAX;
    std::int64_t number = 0;
    for (; !rest_.empty() && is_digit(rest_.front()); rest_.remove_prefix(1)) {
        taken.has_number = true;
        // Held at the limit in each step, so a long row of digits cannot overflow.
        number = std::min(number * 10 + (rest_.front() - '0'), most);
    }
    taken.number = static_cast<std::int32_t>(is_negative ? -number : number);
    // One space belongs to the word; a second one is text.
    if (!rest_.empty() && rest_.front() == ' ') rest_.remove_prefix(1);
    if (taken.text != "bin") return taken;
    // Raw bytes may hold braces and backslashes, so they are taken by count and not scanned.
    return take(token::kind::bytes, static_cast<std::size_t>(std::max(taken.number, 0)));
}

}  // namespace rich_text::rtf
