// The quick part of comparing texts: how far they are the same.
#pragma once

#include <cstdint>
#include <cstring>

#include "shr/heap.h"

namespace shr {

// Bits that no ASCII unit has, in each of four.
inline constexpr std::uint64_t beyond_ascii = 0xFF80FF80FF80FF80;

// So many units at the start are the same, and in neither text the last; four at a time. It reads a few units
// behind a text, but never on another page, which a sanitizer would not understand.
inline std::size_t length_of_same([[maybe_unused]] const char16_t* a, [[maybe_unused]] const char16_t* b,
                                  [[maybe_unused]] std::uint64_t& units) {
    std::size_t same = 0;
#if !OV_HEAP_CHECKED && !defined(__SANITIZE_THREAD__) && !defined(__clang__)
    constexpr std::uintptr_t page = 4096;
    constexpr std::uint64_t ones = 0x0001000100010001, tops = ones << 15;
    auto may_leave_page = [](const char16_t* at) {
        return reinterpret_cast<std::uintptr_t>(at) % page > page - sizeof(std::uint64_t);
    };
    for (; !may_leave_page(a + same) && !may_leave_page(b + same); same += 4) {
        std::uint64_t left, right;
        std::memcpy(&left, a + same, sizeof left);
        std::memcpy(&right, b + same, sizeof right);
        if (left != right || ((left - ones) & ~left & tops)) break;
        units |= left;
    }
#endif
    return same;
}

// 1 when the texts are equal in the order of people, 0 when not, -1 when it takes a closer look: what is no
// ASCII may be written in several ways, and control characters don't count.
inline int tell_equality(const char16_t* a, const char16_t* b) {
    std::uint64_t units = 0;
    std::size_t same = length_of_same(a, b, units);
    for (; a[same] == b[same]; ++same) {
        if (!a[same]) return 1;
        units |= a[same];
    }
    auto counts = [&units](const char16_t* at) {
        constexpr unsigned first = 0x20, end = 0x7F;
        units |= *at ? at[0] | at[1] : 0;
        return !*at || *at - first < end - first;
    };
    return counts(a + same) && counts(b + same) && !(units & beyond_ascii) ? 0 : -1;
}

}  // namespace shr
