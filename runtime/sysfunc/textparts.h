// What the functions on texts share: positions, as scripts give them, and parts of texts.
#pragma once

#include "arguments.h"

namespace sysfunc {

inline std::size_t clamp_length(std::int32_t length, std::size_t limit) {
    return length < 0 ? 0 : std::min<std::size_t>(static_cast<std::uint32_t>(length), limit);
}

// Positions count from 1 and are moved into the text.
inline std::size_t index_of(std::int32_t position, std::size_t length) {
    return clamp_length(position > 0 ? position - 1 : 0, length);
}

inline std::uint32_t give_position(COB_THIS* session, std::size_t found) {
    return give_long(session, found == std::u16string_view::npos ? 0 : static_cast<std::int32_t>(found) + 1);
}

// The text again and again, cut at the end, and then the rest.
inline std::uint32_t give_repeated(COB_THIS* session, std::u16string_view text, std::size_t length,
                                   std::u16string_view rest = {}) {
    char16_t* repeated = make_text(session, length + rest.size());
    // What is there already is doubled.
    for (std::size_t done = 0, next; repeated && done < length; done += next) {
        next = std::min(done ? done : text.size(), length - done);
        std::copy_n(done ? repeated : text.data(), next, repeated + done);
    }
    if (repeated) rest.copy(repeated + length, rest.size());
    return give_cell(session, type_string, repeated);
}

// The unit that a blob begins with.
inline char16_t first_unit(const ob_blob* blob) {
    char16_t unit = 0;
    if (blob && blob->length >= sizeof unit) std::memcpy(&unit, blob->data, sizeof unit);
    return unit;
}

}  // namespace sysfunc
