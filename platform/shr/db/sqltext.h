// Reads as much of an SQL text as the layer must know: where its words, quotes, comments and markers are.
#pragma once

#include <algorithm>
#include <optional>

#include "shr/db/odbc.h"

namespace shr::db {

struct token {
    enum class kind : std::uint8_t { word, quoted, marker, comment, sign };

    kind what;
    std::u16string_view text;

    // `word` must be in small letters; the token may have any.
    bool is(std::string_view word) const;
    bool is(char16_t sign) const { return what == kind::sign && text[0] == sign; }
};

class sql_text {
  public:
    sql_text(std::u16string_view text, dialect spoken);

    std::u16string_view text() const { return text_; }
    // Without white space and comments.
    std::span<const token> tokens() const { return tokens_; }
    std::size_t place_of(const token& part) const {
        return static_cast<std::size_t>(part.text.data() - text_.data());
    }
    bool begins_with(std::initializer_list<std::string_view> words) const;
    std::vector<std::span<const token>> statements() const;
    // Whether one of the statements begins with such a word.
    bool has_statement(std::initializer_list<std::string_view> first_words) const;
    bool is_for_update() const;
    // Whether the text surely changes no data. In PostgreSQL a query may call a function that does.
    bool only_reads() const;
    // Whether PostgreSQL would copy data from or to the client, for which the driver has no way.
    bool copies_through_client() const;
    // Returns the place behind the first statement that ends a transaction: where the next one begins, or the
    // end of the text. Returns nothing without such a statement.
    std::optional<std::size_t> behind_transaction() const;
    std::size_t marker_count() const { return markers_; }
    // Returns the text without comments, which SQLite's driver misreads, and for PostgreSQL with the types of
    // parameters that it would guess wrongly.
    std::u16string for_driver(std::span<const value> parameters) const;

  private:
    std::u16string_view text_;
    dialect spoken_;
    std::vector<token> tokens_;
    std::size_t markers_ = 0;
    bool has_several_ = false;  // more than one statement
};

// Returns the text from the first token to the last, with all between.
std::u16string_view text_of(std::span<const token> tokens);

std::u16string list_of(std::span<const std::u16string> names);
// Returns a name without quotes and schema, as SQLite knows its tables.
std::u16string plain_name(std::u16string_view table);

// Compares faster than ==, which looks at one unit after the other.
inline bool is_same(std::u16string_view a, std::u16string_view b) { return std::ranges::equal(a, b); }

// Replaces halves of surrogate pairs by U+FFFD. A driver may take a closing quote for the other half.
void mend_halves(std::span<char16_t> text);

}  // namespace shr::db
