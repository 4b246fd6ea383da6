// The quick part of comparing texts: finds where they differ.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace shr {

inline constexpr unsigned ascii_end = 0x80;

// Ranks of the ASCII characters in the order of ICU's root collation. Both cases of a letter share one, and 0
// stands for characters that are ignored.
inline constexpr std::array<std::uint8_t, ascii_end> ranks = [] {
    std::array<std::uint8_t, ascii_end> table{};
    std::uint8_t rank = 0;
    for (const char unit : std::string_view("\t\n\v\f\r _-,;:!?.'\"()[]{}@*/\\&#%`^+<=>|~$0123456789"))
        table[static_cast<std::size_t>(unit)] = ++rank;
    for (std::size_t letter = 'a'; letter <= 'z'; letter++) table[letter] = table[letter - 32] = ++rank;
    return table;
}();

// Characters at which the order of two texts may be decided: those that are not ignored, and the end.
inline constexpr std::array<std::uint8_t, ascii_end> parting = [] {
    std::array<std::uint8_t, ascii_end> table{};
    for (std::size_t unit = 0; unit < ascii_end; ++unit) table[unit] = !unit || ranks[unit];
    return table;
}();

// The result of a quick comparison that can't decide.
inline constexpr int undecided = 2;

// Whether a text ends here, or has a character whose rank does not depend on the next one.
inline bool stands_alone(const char16_t* at) { return !*at || ((*at | at[1]) < ascii_end && ranks[*at]); }

// Returns where the texts differ, or end together.
inline std::size_t find_difference(const char16_t* a, const char16_t* b) {
    std::size_t same = 0;
    while (a[same] == b[same] && a[same]) ++same;
    return same;
}

// Returns whether the texts are equal in linguistic order, or `undecided`.
inline int tell_equality(const char16_t* a, const char16_t* b) {
    const std::size_t at = find_difference(a, b);
    if (a[at] == b[at]) return true;
    return stands_alone(a + at) && stands_alone(b + at) ? false : undecided;
}

// Returns -1, 0 or 1 by linguistic order, or `undecided`, as for letters that differ in case alone.
inline int tell_order(const char16_t* a, const char16_t* b) {
    const std::size_t at = find_difference(a, b);
    if (a[at] == b[at]) return 0;
    if (!stands_alone(a + at) || !stands_alone(b + at) || ranks[a[at]] == ranks[b[at]]) return undecided;
    return ranks[a[at]] < ranks[b[at]] ? -1 : 1;
}

}  // namespace shr
