// Converts values to text and back. Numbers, dates and times are fetched as text and read here: drivers have
// them as text anyway, and their conversions give 0 for what is no number and wrap what is too large.
#pragma once

#include <optional>

#include "shr/db/odbc.h"

namespace shr::db {

// Returns the text of a value that is neither null nor a text or blob.
std::string plain_text(const value& given);
// Reads a text as plain_text writes it, with a 0 behind it, as the type that `read` has. An integer drops a
// fraction; with `exactly` a fraction is a failure.
[[nodiscard]] bool read_plain_text(std::string_view text, value& read, bool exactly = false);

// Whether a double keeps all digits of the number. SQLite has no decimals, and there a text is larger than
// every number: so a decimal is stored as a double, and as a text only to save its digits.
bool fits_a_double(const shr_dec& number);

void append_literal(std::u16string& sql, const value& given, dialect spoken);

// Write and read one-dimensional arrays of PostgreSQL. Null items are absent.
std::u16string array_text(std::span<const value> items);
[[nodiscard]] bool read_array_text(std::u16string_view text,
                                   std::vector<std::optional<std::u16string>>& items);

}  // namespace shr::db
