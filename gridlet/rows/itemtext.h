// Items as plain text, which reads back the same: numbers without groups, dates as in shr/datetime.h, and
// null as nothing.
#pragma once

#include "column.h"
#include "shr/country.h"

namespace gridlet {

std::u16string text_of(const value& item);
void append_text_of(std::u16string& to, const value& item);
// False for what is no value of the type. A text is not copied. Nothing is null, but for a text.
[[nodiscard]] bool read_item(std::u16string_view text, type to, value& item);
// The same for what text_of() has written, where there may be an infinity, which users can't type.
[[nodiscard]] bool read_written(std::u16string_view text, type to, value& item);
// The same, but for dates as people there write them.
[[nodiscard]] bool read_item(std::u16string_view text, type to, const shr::country& there, value& item);
// What people type there. False, too, for a date that may be several.
[[nodiscard]] bool read_typed(std::u16string_view text, type to, const shr::country& there, value& item);
bool is_equal(const value& a, const value& b);  // of one type
// Equal for equal values, also of different types: 1.50 and 1.5.
std::u16string comparable_text(value item);

// A plain text as people of a country see it where there is no format; what is no value of the type stays as
// it is.
std::u16string text_for_people(std::u16string_view plain, type of, const shr::country& there);

// A plain text, where the type could be written in several ways; else empty.
std::u16string_view example_of(type of);
// What people are told that a column takes, with an example as they write it, or as scripts do.
std::u16string wanted_by(type of, std::u16string_view example, bool by_script = false);

}  // namespace gridlet
