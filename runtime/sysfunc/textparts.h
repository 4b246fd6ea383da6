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

// Returns the UTF-16 unit that a blob begins with.
inline char16_t first_unit(const ob_blob* blob) {
    char16_t unit = 0;
    if (blob && blob->length >= sizeof unit) std::memcpy(&unit, blob->data, sizeof unit);
    return unit;
}

}  // namespace sysfunc
