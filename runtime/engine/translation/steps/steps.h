// Helpers for writing steps of translated code. translation.h has the rules for steps.
#pragma once

#include "../../arithmetic.h"
#include "../../comparison.h"
#include "../../loop.h"
#include "../calls/frames.h"
#include "shr/smalldecimal.h"

// NEXT ends a step and goes on with an instruction. g++ makes a jump of the call, but only in optimised
// builds without sanitizers; in all others the step returns to the loop, which calls the next one.
#if defined(__OPTIMIZE__) && !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__) && \
    !defined(__clang__)
#define NEXT(instruction, frame) return (instruction)->run(session, (instruction), (frame))
#else
#define OV_STEPS_RETURN
#define NEXT(instruction, frame) return static_cast<void>(session), go_to((instruction), (frame))
#endif

namespace engine {

#ifdef OV_STEPS_RETURN
inline constexpr bool steps_return = true;
#else
inline constexpr bool steps_return = false;
#endif

inline bool is_null(const expr_stack_slot& slot) { return slot.value.flags & value_flag::null; }
inline bool is_null(const expr_stack_slot& a, const expr_stack_slot& b) {
    return (a.value.flags | b.value.flags) & value_flag::null;
}

// Returns null when the value is no object.
inline const OB_RUNTIME_CLASS* class_of(const value_record& value) {
    return value.bits && holds_object(value) ? value.pointer<OB_OBJECT>()->runtime_class : nullptr;
}

// Returns the number that stands in the instruction's bits.
template <typename T>
inline T constant_of(const rt_instruction* ip) {
    T value;
    std::memcpy(&value, &ip->bits, sizeof value);
    return value;
}

// Copies a decimal, rounded to the places that the variable `declared` has.
[[gnu::flatten, gnu::noinline]] inline void round_decimal(void* to, const void* from,
                                                          const value_record& declared) {
    auto* result = static_cast<shr_dec*>(to);
    const auto* value = static_cast<const shr_dec*>(from);
    if (declared.detail() == no_places)
        copy_decimal(to, from);
    else if (!shr::small_decimal::round(*result, *value, declared.detail())) [[unlikely]]
        shr_dec_round(result, value, static_cast<int>(declared.detail()));
}
template <std::uint16_t type>
inline decltype(auto) number_at(const expr_stack_slot& slot) {
    if constexpr (type == type_decimal)
        return reinterpret_cast<const shr_dec&>(slot.cell);
    else
        return number_in<type>(slot);
}

// Writes only the number, and leaves type and flags of the slot as they were.
template <std::uint16_t type>
inline void put_bare(expr_stack_slot& slot, const numbers::number<type>& value) {
    if constexpr (type == type_decimal)
        copy_decimal(slot.cell, &value);
    else if constexpr (numbers::storage_of<type>::in_cell)
        std::memcpy(slot.cell, &value, sizeof value);
    else
        numbers::put_inline<type>(slot.value, value);
}
// Writes type and flags at once, as one word of 32 bits.
inline void put_type(value_record& record, std::uint16_t type, std::uint16_t flags) {
    std::uint32_t both = std::uint32_t{type} << 16 | flags;
    std::memcpy(&record.flags, &both, sizeof both);
}
inline void put_type(expr_stack_slot& slot, std::uint16_t type, std::uint16_t flags) {
    put_type(slot.value, type, flags);
}
inline void put_truth(expr_stack_slot& slot, bool value, std::uint16_t null = 0) {
    slot.value.bits = value;
    put_type(slot, type_boolean, value_word::inline16 | null);
}
// Copies the null bit of the flags to the record, and nothing else.
inline void take_null(value_record& to, std::uint16_t flags) {
    std::uint32_t word;
    std::memcpy(&word, &to.flags, sizeof word);
    word = (word & ~std::uint32_t{value_flag::null}) | (flags & value_flag::null);
    std::memcpy(&to.flags, &word, sizeof word);
}
template <std::uint16_t type>
inline void put_complete(expr_stack_slot& slot, const numbers::number<type>& value, std::uint16_t null) {
    put_bare<type>(slot, value);
    if constexpr (numbers::storage_of<type>::in_cell) slot.value.set_pointer(slot.cell);
    put_type(slot, type, numbers::storage_of<type>::flags | null);
}

// Makes an operand of a record, as a push does: it shares the record's data, and is counted by its object.
inline void share_record(expr_stack_slot& to, const value_record& record) {
    to.flags = record.reference_mode() ? 0 : expr_stack_slot::shares_value;
    if (record.bits && holds_object(record)) {
        ++record.pointer<OB_OBJECT>()->on_stack.operands;
        __builtin_prefetch(record.pointer<OB_OBJECT_LOCAL>() + 1);  // the object's fields
    }
    copy_record(to.value, record);
}
// Whether a read-only parameter borrows data that lies in a block of a heap.
inline bool borrows_block(const expr_stack_slot& variable) {
    constexpr std::uint16_t both = expr_stack_slot::variable | expr_stack_slot::shares_value;
    return variable.value.reference_mode() == value_flag::read_only && (variable.flags & both) == both;
}
inline void share_variable(expr_stack_slot& to, const expr_stack_slot& variable) {
    const bool is_in_block = borrows_block(variable);
    share_record(to, variable.value);
    if (is_in_block) to.flags = expr_stack_slot::shares_value;
}

// After other code has run: goes on, or leaves translated code when the session's state asks for it.
inline position proceed(COB_THIS* session, const rt_instruction* next, frame* at) {
    // Native code may have called a routine without taking its result.
    if (expr_stack_slot* result = session->last_return_record; result && result->value.bits) [[unlikely]]
        objmgr::release_result(session, *result);
    bool leaves = session->pending_exception || session->stop_requested || session->routine_failed ||
                  is_watched(session) || at->translated->is_outdated;
    if (leaves) [[unlikely]]
        return leave(at);
    NEXT(next, at);
}

}  // namespace engine
