// The quick part of comparing texts: where they part.
#pragma once

#include <emmintrin.h>

#include <array>
#include <bit>
#include <cstdint>
#include <string_view>

#include "shr/heap.h"

// Reading eight units at a time takes a few behind the end of a text, but never on another page. A sanitizer
// would not understand that.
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

// The answer of a quick look that does not tell.
inline constexpr int undecided = 2;

// Where a text ends, or has a character that counts whatever follows.
inline bool stands_alone(const char16_t* at) { return !*at || ((*at | at[1]) < ascii_end && ranks[*at]); }

#if OV_READS_BEHIND_TEXTS
// What the first eight units of two texts tell, a bit for each.
struct glance {
    unsigned unlike, ends;
    unsigned odd;  // neither a printable ASCII character nor an end, in one of the texts
};
inline glance look_at(const char16_t* a, const char16_t* b) {
    const auto load = [](const char16_t* at) {
        return _mm_loadu_si128(reinterpret_cast<const __m128i*>(at));
    };
    const auto bits = [](__m128i bytes) { return static_cast<unsigned>(_mm_movemask_epi8(bytes)); };
    // A byte for each unit, those of the first text below: what is no ASCII becomes 0x7F or negative.
    const __m128i both = _mm_packs_epi16(load(a), load(b)), others = _mm_shuffle_epi32(both, 0x4E),
                  end = _mm_cmpeq_epi8(both, _mm_setzero_si128()),
                  printable = _mm_cmpgt_epi8(_mm_add_epi8(both, _mm_set1_epi8(1)), _mm_set1_epi8(0x20));
    const unsigned plain = bits(_mm_or_si128(printable, end)), same = bits(_mm_cmpeq_epi8(both, others));
    return {~same & 0xFF, bits(end) & 0xFF, ~(plain & plain >> 8) & 0xFF};
}
#endif

// Where both texts end, or have different units that decide by themselves; nothing for all that is rare.
inline std::size_t find_plain_difference([[maybe_unused]] const char16_t* a,
                                         [[maybe_unused]] const char16_t* b) {
#if OV_READS_BEHIND_TEXTS
    constexpr unsigned last = 0x80;
    for (std::size_t same = 0; !may_leave_page(a + same) && !may_leave_page(b + same);) {
        const glance seen = look_at(a + same, b + same);
        const unsigned stops = seen.unlike | seen.ends, stop = stops & -stops;
        // The character behind a different one counts, too.
        const unsigned read = seen.unlike & stop ? 4 * stop - 1 : stop - 1;
        if (seen.odd & read) break;
        if (stop && !(seen.unlike & stop & last)) return same + static_cast<unsigned>(std::countr_zero(stop));
        same += stop ? 4 : 8;
    }
#endif
    return std::u16string_view::npos;
}

// Whether the texts are equal in the order of people. The same ones are, whatever they consist of.
inline int tell_equality([[maybe_unused]] const char16_t* a, [[maybe_unused]] const char16_t* b) {
#if OV_READS_BEHIND_TEXTS
    for (; !may_leave_page(a) && !may_leave_page(b); a += 8, b += 8) {
        const __m128i left = _mm_loadu_si128(reinterpret_cast<const __m128i*>(a)),
                      right = _mm_loadu_si128(reinterpret_cast<const __m128i*>(b));
        // Two bits for each unit.
        const auto like = static_cast<unsigned>(_mm_movemask_epi8(_mm_cmpeq_epi16(left, right))),
                   ends =
                       static_cast<unsigned>(_mm_movemask_epi8(_mm_cmpeq_epi16(left, _mm_setzero_si128())));
        const unsigned stops = (like ^ 0xFFFF) | ends;
        if (!stops) continue;
        const auto stop = static_cast<unsigned>(std::countr_zero(stops));
        if (like >> stop & 1) return true;
        return stands_alone(a + stop / 2) && stands_alone(b + stop / 2) ? false : undecided;
    }
#endif
    return undecided;
}

// Which one comes first: -1, 0 or 1. Letters that differ in case alone don't decide that.
inline int tell_order(const char16_t* a, const char16_t* b) {
    const std::size_t at = find_plain_difference(a, b);
    if (at == std::u16string_view::npos) return undecided;
    if (a[at] == b[at]) return 0;
    const int left = ranks[a[at]], right = ranks[b[at]];
    return left == right ? undecided : left < right ? -1 : 1;
}

}  // namespace shr
