// Values as text. Numbers, dates and times are fetched as text and read here: drivers hold them so anyway,
// and their own conversions give 0 for what is no number and wrap what is too large.
#pragma once

#include <optional>

#include "shr/db/odbc.h"

namespace shr::db {

// The text of a value that is not null, no text and no blob.
std::string plain_text(const value& given);
// Reads such a text, which has an ending 0 behind it, as the type that the value has. An integer drops a
// fraction, or with `exactly` takes none.
[[nodiscard]] bool read_plain_text(std::string_view text, value& read, bool exactly = false);

// SQLite has no decimals, and a text is larger than every number there. So a decimal goes as a number, unless
// that would lose some of its digits.
bool fits_a_double(const shr_dec& number);

void append_literal(std::u16string& sql, const value& given, dialect spoken);

// One-dimensional arrays as PostgreSQL writes them. Null items are absent.
std::u16string array_text(std::span<const value> items);
[[nodiscard]] bool read_array_text(std::u16string_view text,
                                   std::vector<std::optional<std::u16string>>& items);

}  // namespace shr::db
