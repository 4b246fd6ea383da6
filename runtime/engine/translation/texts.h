// How the steps for texts read those that their instructions name (textsteps.h).
#pragma once

#include "convert.h"
#include "shr/text.h"
#include "steps.h"
#include "textsteps.h"

namespace engine::texts {

struct text {
    const char16_t* units;  // null for null, and without a text
    std::uint32_t length;
};

// Texts of one letter, and the empty one.
inline constexpr unsigned letter_count = 128;
struct letter {
    char16_t unit, end;
};
alignas(letter_count * sizeof(letter)) inline constexpr auto letters = [] {
    std::array<letter, letter_count> all{};
    for (char16_t unit = 0; unit < letter_count; ++unit) all[unit].unit = unit;
    return all;
}();

inline bool is_letter(const char16_t* text) {
    return reinterpret_cast<std::uintptr_t>(text) - reinterpret_cast<std::uintptr_t>(&letters) <
           sizeof letters;
}
inline void lend_letter(expr_stack_slot& to, char16_t unit) {
    to.value.set_pointer(&letters[unit]);
    put_type(to, type_string, value_word::heap);
    to.group_id = no_index;
    to.flags = 0;
}

inline const char16_t* units_at(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (ip->b == text_constant) return static_cast<const char16_t*>(ip->data);
    const value_record& value = slot(at, ip->a).value;
    if (value.is_null()) return nullptr;
    if (value.kind() == storage_kind::heap) return value.pointer<char16_t>();
    return static_cast<const char16_t*>(ot_get_valptr(session, &value));
}
// Null for a text that takes a closer look, or that its operand owns.
inline const char16_t* lent_units(const rt_instruction* ip, frame* at) {
    if (ip->b == text_constant) return static_cast<const char16_t*>(ip->data);
    const expr_stack_slot& from = slot(at, ip->a);
    constexpr std::uint16_t kind = value_flag::storage | value_flag::null;
    if ((from.value.flags & kind) != (value_word::heap & kind)) return nullptr;
    if (ip->b == text_operand && from.flags & expr_stack_slot::owns_value) return nullptr;
    return from.value.pointer<char16_t>();
}
inline bool is_owned(const rt_instruction* ip, frame* at) {
    return ip->b == text_operand && slot(at, ip->a).flags & expr_stack_slot::owns_value;
}
// Null for a plain block. Unlike shr_heap_measure it never calls anything.
inline const std::uint32_t* measured_length(char16_t* cell) {
#if OV_HEAP_CHECKED
    return shr_heap_measure(cell).number;
#else
    return shr::heap_part::is_measured(cell) ? &shr::heap_part::measure_of(cell).number : nullptr;
#endif
}
// Length of a text in a block of a heap.
inline std::uint32_t length_of(char16_t* cell) {
    const std::uint32_t* length = measured_length(cell);
    return length && *length != values::unknown_length ? *length : shr_text_length(cell);
}
// Whether the text of a record or an operand lies in a block, whoever owns that.
inline bool is_in_block(const rt_instruction* ip, const expr_stack_slot& from) {
    constexpr std::uint16_t in_heap = expr_stack_slot::owns_value | expr_stack_slot::shares_value;
    if (is_null(from) || !from.value.bits) return false;
    if (ip->b == text_record) return values::owns_text(from.value) || borrows_block(from);
    return values::owns_text(from.value) && from.flags & in_heap;
}
// Nearly all texts. It calls nothing, so that quick steps save no registers; without units when it takes
// more.
inline text known_text(const rt_instruction* ip, frame* at) {
    if (ip->b == text_constant)
        return {static_cast<const char16_t*>(ip->data), static_cast<std::uint32_t>(ip->c)};
    const expr_stack_slot& from = slot(at, ip->a);
    auto* units = from.value.pointer<char16_t>();
    if (is_in_block(ip, from)) {
        const std::uint32_t* length = measured_length(units);
        return length && *length != values::unknown_length ? text{units, *length} : text{};
    }
    return ip->b == text_operand && is_letter(units) ? text{units, *units != 0} : text{};
}
inline text text_at(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (const text known = known_text(ip, at); known.units) return known;
    const char16_t* units = units_at(session, ip, at);
    return {units, shr_text_length(units)};
}

inline void release(COB_THIS* session, const rt_instruction* texts, std::int32_t count, frame* at) {
    for (std::int32_t i = 0; i < count; ++i) {
        if (!is_owned(texts + i, at)) continue;
        expr_stack_slot& operand = slot(at, texts[i].a);
        shr_heap_free(session->heap, operand.value.pointer<void>());
        operand.value.bits = 0;
        operand.flags = 0;
    }
}

// Without a call. The last pieces may overlap those before them.
inline constexpr std::uint32_t short_length = 64;
inline void copy_short(char16_t* to, const char16_t* from, std::uint32_t length) {
    auto copy = [&]<std::uint32_t units>(std::uint32_t first) {
        std::memcpy(to + first, from + first, units * sizeof(char16_t));
    };
    auto copy_ends = [&]<std::uint32_t units> {
        copy.template operator()<units>(0);
        copy.template operator()<units>(length - units);
    };
    if (length >= 8) {
        for (std::uint32_t i = 0; i + 8 < length; i += 8) copy.operator()<8>(i);
        copy.operator()<8>(length - 8);
    } else if (length >= 4) {
        copy_ends.operator()<4>();
    } else if (length >= 2) {
        copy_ends.operator()<2>();
    } else if (length) {
        *to = *from;
    }
}
inline void copy_units(char16_t* to, const char16_t* from, std::uint32_t length) {
    if (length <= short_length)
        copy_short(to, from, length);
    else
        std::memcpy(to, from, length * sizeof(char16_t));
}

// The operand owns it. Null for null.
inline void put_text(expr_stack_slot& to, char16_t* cell) {
    to.value.set_pointer(cell);
    put_type(to, type_string, value_word::heap | (cell ? 0 : value_flag::null));
    to.group_id = no_index;
    to.flags = cell ? expr_stack_slot::owns_value : 0;
}

}  // namespace engine::texts
