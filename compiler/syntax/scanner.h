// Turns a source text into tokens, one after the other, as the parser asks for them.
//
// A line end is a token of its own, but not inside of parentheses, brackets and braces. A line there that
// begins with a word like `end` shows that the closing sign was forgotten, and line ends count again.
#pragma once

#include <array>

#include "../messages.h"
#include "words.h"

namespace quillon {

enum class token_kind : std::uint8_t {
    end_of_text,
    line_end,
    name,
    whole_number,
    decimal_number,
    real_number,  // with an exponent
    text,
    open_parenthesis,
    close_parenthesis,
    open_bracket,
    close_bracket,
    open_brace,
    close_brace,
    comma,
    semicolon,
    colon,
    double_colon,
    dot,
    dots,  // ...
    grave,
    plus,
    minus,
    times,
    divide,
    power,
    equal,
    not_equal,
    less,
    greater,
    less_equal,
    greater_equal,
    plus_assign,
    minus_assign,
    times_assign,
    divide_assign,
    increment,
    decrement
};

struct token {
    token_kind kind = token_kind::end_of_text;
    bool follows_blank = false;
    std::uint32_t line = 0;
    std::uint32_t start = 0, end = 0;  // offsets in the text
    const name* word = nullptr;

    bool is(token_kind other) const { return kind == other; }
    bool is(quillon::word other) const { return word && word->meaning == other; }
};

class scanner {
  public:
    // `line` is the line of the entry at which the text begins.
    scanner(std::u16string_view text, std::uint32_t line, name_table& names, report& errors)
        : text_(text), names_(names), errors_(errors), line_(line) {}

    const token& peek(std::size_t ahead = 0) {
        while (ready_ <= ahead) waiting_[(first_ + ready_++) % waiting_.size()] = scan();
        return waiting_[(first_ + ahead) % waiting_.size()];
    }
    token next() {
        token taken = peek();
        taken_end_ = taken.end;
        taken_word_ = taken.word;
        begins_line_ = taken.is(token_kind::line_end);
        taken_line_ = taken.line + begins_line_;
        first_ = (first_ + 1) % waiting_.size();
        --ready_;
        return taken;
    }
    std::u16string_view text_of(const token& each) const {
        return text_.substr(each.start, each.end - each.start);
    }
    std::u16string_view text() const { return text_; }
    // The end of the token that was taken last, and the line number there.
    std::uint32_t taken_end() const { return taken_end_; }
    std::uint32_t taken_line() const { return taken_line_; }
    bool has_taken(word last) const { return taken_word_ && taken_word_->meaning == last; }
    // Whether the next token is the first of its line.
    bool begins_line() const { return begins_line_; }
    // Continues at another place. In a parenthesis, line ends don't count.
    void move_to(std::uint32_t place, std::uint32_t line, bool in_parenthesis = false);

  private:
    token scan();
    void to_next_token();
    bool scan_token(token& made);  // false when no token begins here
    void skip_blanks();
    void skip_comment();
    bool begins_statement();
    void scan_number(token& made);
    void scan_text(token& made, char16_t quote);
    token_kind scan_sign(char16_t first);
    bool skip_continuation();
    bool scan_foreign_sign(token& made);
    char16_t at(std::size_t ahead) const { return at_ + ahead < text_.size() ? text_[at_ + ahead] : u'\0'; }
    bool take(char16_t unit) { return at(0) == unit && ++at_; }

    std::u16string_view text_;
    name_table& names_;
    report& errors_;
    std::uint32_t at_ = 0, line_, nesting_ = 0, taken_end_ = 0, taken_line_ = 0;
    const name* taken_word_ = nullptr;
    bool begins_line_ = true;
    std::array<token, 4> waiting_;
    std::size_t first_ = 0, ready_ = 0;
};

bool begins_name(char16_t unit);
bool continues_name(char16_t unit);
bool is_name(std::u16string_view text);
// Returns a text without its quotes, with escapes such as `~n` replaced.
std::u16string without_escapes(std::u16string_view quoted, std::uint32_t line, report& errors);

}  // namespace quillon
