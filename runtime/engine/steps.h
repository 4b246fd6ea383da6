// What the steps of translated code are written with (translation.h tells the rules).
#pragma once

#include "arithmetic.h"
#include "comparison.h"
#include "frames.h"

// Without optimisation, and where a sanitizer watches, calls don't become jumps: the steps return to the loop
// then.
#if defined(__OPTIMIZE__) && !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__) && \
    !defined(__clang__)
#define NEXT(instruction, frame) return (instruction)->run(session, (instruction), (frame))
#else
#define NEXT(instruction, frame) \
    return static_cast<void>(session), position { (instruction), (frame) }
#endif

namespace engine {

inline bool is_null(const expr_stack_slot& slot) { return slot.value.flags & value_flag::null; }
inline bool is_null(const expr_stack_slot& a, const expr_stack_slot& b) {
    return (a.value.flags | b.value.flags) & value_flag::null;
}

// A number that stands in the instruction.
template <typename T>
inline T constant_of(const rt_instruction* ip) {
    T value;
    std::memcpy(&value, &ip->bits, sizeof value);
    return value;
}

// Writes the number alone; who reads the flags of the slot finds them as they were.
template <std::uint16_t type>
inline void put_bare(expr_stack_slot& slot, numbers::number<type> value) {
    if constexpr (numbers::storage_of<type>::in_cell)
        std::memcpy(slot.cell, &value, sizeof value);
    else
        numbers::put_inline<type>(slot.value, value);
}
// Type and flags are one word.
inline void put_type(expr_stack_slot& slot, std::uint16_t type, std::uint16_t flags) {
    std::uint32_t both = std::uint32_t{type} << 16 | flags;
    std::memcpy(&slot.value.flags, &both, sizeof both);
}
template <std::uint16_t type>
inline void put_complete(expr_stack_slot& slot, numbers::number<type> value, std::uint16_t null) {
    put_bare<type>(slot, value);
    if constexpr (numbers::storage_of<type>::in_cell) slot.value.set_pointer(slot.cell);
    put_type(slot, type, numbers::storage_of<type>::flags | null);
}

// The number in the slot's own cell, of 8 bytes.
inline void copy_cell(expr_stack_slot& to, const expr_stack_slot& from) {
    std::uint64_t bits;
    std::memcpy(&bits, from.cell, sizeof bits);
    std::memcpy(to.cell, &bits, sizeof bits);
}

}  // namespace engine
