// What the functions on texts share: positions, as scripts give them, and parts of texts.
#pragma once

#include "sysfunc/arguments.h"
#include "sysfunc/textcuts.h"

namespace sysfunc {

using namespace text_cuts;

inline std::uint32_t give_position(COB_THIS* session, std::size_t found) {
    return give_long(session, position_of(found));
}

// Gives the text again and again, cut after `length` units, and then the rest.
inline std::uint32_t give_repeated(COB_THIS* session, std::u16string_view text, std::size_t length,
                                   std::u16string_view rest = {}) {
    char16_t* repeated = make_text(session, length + rest.size());
    if (repeated) repeat(repeated, length, text);
    if (repeated) rest.copy(repeated + length, rest.size());
    return give_cell(session, type_string, repeated);
}

// Gives the outcome of a test for one text; the text ends with 0.
template <typename Test>
std::uint32_t give_text_test(COB_THIS* session, std::uint32_t count, Test test) {
    arguments given(session, count);
    std::u16string_view text = given.text();
    if (given.has_null()) return give_null(session, type_boolean);
    return give_boolean(session, test(text.data()));
}

// Returns the UTF-16 unit that a blob begins with.
inline char16_t first_unit(const ob_blob* blob) {
    char16_t unit = 0;
    if (blob && blob->length >= sizeof unit) std::memcpy(&unit, blob->data, sizeof unit);
    return unit;
}

}  // namespace sysfunc
