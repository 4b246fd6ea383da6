// Turns items into plain text and back. Plain text has numbers without thousands separators and dates as in
// shr/datetime.h; null is an empty text.
#pragma once

#include "column.h"
#include "shr/country.h"

namespace gridlet {

int moment_kind(type of);  // shr_kind_date, shr_kind_time or shr_kind_datetime
std::u16string text_of(const value& item);
void append_text_of(std::u16string& to, const value& item);
// Reads plain text; false when it is no value of the type. Empty text is null, but for type::text, whose item
// refers to `text`.
[[nodiscard]] bool read_item(std::u16string_view text, type to, value& item);
// Reads what text_of() has written: also infinities, which read_item() refuses.
[[nodiscard]] bool read_written(std::u16string_view text, type to, value& item);
// Reads plain text, and also dates in the notation of the country.
[[nodiscard]] bool read_item(std::u16string_view text, type to, const shr::country& there, value& item);
// Reads what the user has typed. Refuses a date that could mean several days in this country.
[[nodiscard]] bool read_typed(std::u16string_view text, type to, const shr::country& there, value& item);
bool is_equal(const value& a, const value& b);  // both must have the same type
// Returns the same text for equal values, also of different types: 1.50 and 1.5.
std::u16string comparable_text(value item);

// Turns plain text into the country's notation, for items without a format. A text that is no value of the
// type stays as it is.
std::u16string text_for_user(std::u16string_view plain, type of, const shr::country& there);

// Returns an example in plain text; empty for types that can be written in one way only.
std::u16string_view example_of(type of);
// Returns what a column takes, for messages: "a date, such as ...". With `by_script`, the message has an
// example in plain text in place of `example`.
std::u16string wanted_by(type of, std::u16string_view example, bool by_script = false);

}  // namespace gridlet
