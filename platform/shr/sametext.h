// The quick part of comparing texts: finds where they differ.
#pragma once

#include <emmintrin.h>

#include <array>
#include <bit>
#include <cstdint>
#include <string_view>

#include "shr/heap.h"

// Reading eight units at a time may go past the text, but not into another page. Sanitizers report it.
#if !OV_HEAP_CHECKED && !defined(__SANITIZE_THREAD__) && !defined(__clang__)
#define OV_READS_BEHIND_TEXTS 1
#else
#define OV_READS_BEHIND_TEXTS 0
#endif

namespace shr {

inline bool may_leave_page(const char16_t* at) {
    constexpr std::uintptr_t page = 4096;
    return reinterpret_cast<std::uintptr_t>(at) % page > page - sizeof(__m128i);
}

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

// Returns where the texts differ, or end together; npos when that can't be told so quickly.
inline std::size_t find_difference(const char16_t* a, const char16_t* b) {
    // The first unit is compared alone: in a text that was just written, loading eight at once would stall.
    if (*a != *b) return 0;
#if OV_READS_BEHIND_TEXTS
    for (std::size_t same = 0; !may_leave_page(a + same) && !may_leave_page(b + same); same += 8) {
        const __m128i left = _mm_loadu_si128(reinterpret_cast<const __m128i*>(a + same)),
                      right = _mm_loadu_si128(reinterpret_cast<const __m128i*>(b + same)),
                      like = _mm_cmpeq_epi16(left, right), end = _mm_cmpeq_epi16(left, _mm_setzero_si128());
        // Two bits for each unit, set where both texts are equal and go on.
        const int goes_on = _mm_movemask_epi8(_mm_andnot_si128(end, like));
        if (goes_on != 0xFFFF)
            return same + static_cast<std::size_t>(std::countr_one(static_cast<unsigned>(goes_on))) / 2;
    }
#endif
    return std::u16string_view::npos;
}

// Returns whether the texts are equal in linguistic order, or `undecided`.
inline int tell_equality(const char16_t* a, const char16_t* b) {
    const std::size_t at = find_difference(a, b);
    if (at == std::u16string_view::npos) return undecided;
    if (a[at] == b[at]) return true;
    return stands_alone(a + at) && stands_alone(b + at) ? false : undecided;
}

// Returns -1, 0 or 1 by linguistic order, or `undecided`, as for letters that differ in case alone.
inline int tell_order(const char16_t* a, const char16_t* b) {
    const std::size_t at = find_difference(a, b);
    if (at == std::u16string_view::npos) return undecided;
    if (a[at] == b[at]) return 0;
    const auto rank = [](const char16_t* each) { return *each ? ranks[*each] : 0; };
    if (!stands_alone(a + at) || !stands_alone(b + at) || rank(a + at) == rank(b + at)) return undecided;
    return rank(a + at) < rank(b + at) ? -1 : 1;
}

}  // namespace shr
