// The quick part of comparing texts: where they part.
#pragma once

#include <emmintrin.h>

#include <array>
#include <bit>
#include <cstdint>
#include <string_view>

#include "shr/heap.h"

namespace shr {

inline constexpr unsigned ascii_end = 0x80;

// Ranks of the characters in the order of ICU's root collation; both cases of a letter share one, and 0
// stands for what does not count.
inline constexpr std::array<std::uint8_t, ascii_end> ranks = [] {
    std::array<std::uint8_t, ascii_end> table{};
    std::uint8_t rank = 0;
    for (const char unit : std::string_view("\t\n\v\f\r _-,;:!?.'\"()[]{}@*/\\&#%`^+<=>|~$0123456789"))
        table[static_cast<std::size_t>(unit)] = ++rank;
    for (std::size_t letter = 'a'; letter <= 'z'; letter++) table[letter] = table[letter - 32] = ++rank;
    return table;
}();

struct parting {
    std::size_t at;  // the first unit that differs, or the end of both texts
    bool is_ascii;   // what they share up to there
};

// After the first one, eight units at a time. It reads a few units behind a text, but never on another page,
// which a sanitizer would not understand.
inline parting find_parting(const char16_t* a, const char16_t* b) {
    if (*a != *b) return {0, true};
    std::size_t same = 0;
    unsigned beyond_ascii = 0;
#if !OV_HEAP_CHECKED && !defined(__SANITIZE_THREAD__) && !defined(__clang__)
    constexpr std::uintptr_t page = 4096;
    auto may_leave_page = [](const char16_t* at) {
        return reinterpret_cast<std::uintptr_t>(at) % page > page - sizeof(__m128i);
    };
    auto bytes_where = [](__m128i units, __m128i others) {
        return static_cast<unsigned>(_mm_movemask_epi8(_mm_cmpeq_epi16(units, others)));
    };
    const __m128i zero = _mm_setzero_si128(), high = _mm_set1_epi16(static_cast<short>(-int{ascii_end}));
    for (; !may_leave_page(a + same) && !may_leave_page(b + same); same += sizeof(__m128i) / sizeof *a) {
        const __m128i left = _mm_loadu_si128(reinterpret_cast<const __m128i*>(a + same)),
                      right = _mm_loadu_si128(reinterpret_cast<const __m128i*>(b + same));
        const unsigned all = 0xFFFF, stops = (bytes_where(left, right) ^ all) | bytes_where(left, zero),
                       others = bytes_where(_mm_and_si128(left, high), zero) ^ all;
        if (stops) {
            const unsigned before = (stops & -stops) - 1;
            return {same + static_cast<unsigned>(std::countr_zero(stops)) / sizeof *a,
                    !(beyond_ascii | (others & before))};
        }
        beyond_ascii |= others;
    }
#endif
    for (; a[same] == b[same] && a[same]; ++same) beyond_ascii |= a[same] / ascii_end;
    return {same, !beyond_ascii};
}

// The two answers below are `undecided` when it takes a closer look. An equal start plays no part as long as
// all of it is ASCII. What is no ASCII may be written in several ways, and act together with the character
// before it.
inline constexpr int undecided = 2;

// Where a text ends, or has a character that counts whatever follows.
inline bool stands_alone(const char16_t* at) { return !*at || ((*at | at[1]) < ascii_end && ranks[*at]); }

// Whether the texts are equal in the order of people.
inline int tell_equality(const char16_t* a, const char16_t* b) {
    const auto [at, is_ascii] = find_parting(a, b);
    if (a[at] == b[at]) return 1;
    return is_ascii && stands_alone(a + at) && stands_alone(b + at) ? 0 : undecided;
}

// Which one comes first: -1, 0 or 1. Letters that differ in case alone don't decide that.
inline int tell_order(const char16_t* a, const char16_t* b) {
    const auto [at, is_ascii] = find_parting(a, b);
    if (a[at] == b[at]) return 0;
    if (!is_ascii || !stands_alone(a + at) || !stands_alone(b + at)) return undecided;
    const int left = ranks[a[at]], right = ranks[b[at]];
    return left == right ? undecided : left < right ? -1 : 1;
}

}  // namespace shr
