// Cuts texts by positions and lengths as scripts give them. Positions count from 1, and 0 means not found;
// values out of range are moved into it, except that position_in() finds nothing from a start below 1. The
// system functions and translated code share these.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

#include "shr/textview.h"

namespace text_cuts {

inline std::size_t clamp_length(std::int32_t length, std::size_t limit) {
    return length < 0 ? 0 : std::min<std::size_t>(static_cast<std::uint32_t>(length), limit);
}
inline std::size_t index_of(std::int32_t position, std::size_t length) {
    return clamp_length(position > 0 ? position - 1 : 0, length);
}
inline std::int32_t position_of(std::size_t index) {
    return index == std::u16string_view::npos ? 0 : static_cast<std::int32_t>(index) + 1;
}

inline std::int32_t position_in(std::u16string_view text, std::u16string_view sought, std::int32_t start) {
    return start < 1 ? 0 : position_of(shr::find(text, sought, static_cast<std::uint32_t>(start) - 1));
}

inline std::int32_t last_position_in(std::u16string_view text, std::u16string_view sought, std::int32_t end) {
    return position_of(shr::find_last(text.substr(0, clamp_length(end, text.size())), sought));
}

inline std::u16string_view left_part(std::u16string_view text, std::int32_t length) {
    return text.substr(0, clamp_length(length, text.size()));
}
inline std::u16string_view right_part(std::u16string_view text, std::int32_t length) {
    return text.substr(text.size() - clamp_length(length, text.size()));
}
inline std::u16string_view middle_part(std::u16string_view text, std::int32_t start, std::int32_t length) {
    return left_part(text.substr(index_of(start, text.size())), length);
}

// The two units of a character beyond the first 65,536 keep their order.
inline void reverse(std::span<char16_t> text) {
    std::ranges::reverse(text);
    for (std::size_t i = 0; i + 1 < text.size(); ++i)
        if ((text[i] & 0xFC00) == 0xDC00 && (text[i + 1] & 0xFC00) == 0xD800)
            std::swap(text[i], text[i + 1]), ++i;
}

// Fills `length` units with the text, again and again; the last copy may be cut.
inline void repeat(char16_t* to, std::size_t length, std::u16string_view text) {
    if (text.size() == 1) return static_cast<void>(std::fill_n(to, length, text.front()));
    // Each round doubles what has been written.
    for (std::size_t done = 0, next; done < length; done += next) {
        next = std::min(done ? done : text.size(), length - done);
        std::copy_n(done ? to : text.data(), next, to + done);
    }
}

}  // namespace text_cuts
