// Reads the texts that instructions name (textsteps.h), and makes new ones.
#pragma once

#include "../steps/steps.h"
#include "shr/text.h"
#include "textsteps.h"
#include "values/convert.h"
#include "values/lastingtexts.h"

namespace engine::texts {

struct text {
    const char16_t* units;  // null for a null text, or when there is none
    std::uint32_t length;
};

// Whether the instruction names a text, and no value of another type.
inline bool names_text(const rt_instruction* ip, frame* at) {
    if (ip->b == text_constant) return true;
    const value_record& value = slot(at, ip->a).value;
    return value.type == type_string && !value.is_array();
}
// Whether the text has to be freed with its operand.
inline bool is_owned(const rt_instruction* ip, frame* at) {
    if (ip->b != text_operand) return false;
    const expr_stack_slot& operand = slot(at, ip->a);
    return operand.flags & expr_stack_slot::owns_value && operand.value.bits &&
           !values::is_lasting(operand.value.pointer<char16_t>());
}
inline const char16_t* units_at(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (ip->b == text_constant) return static_cast<const char16_t*>(ip->data);
    const value_record& value = slot(at, ip->a).value;
    if (value.is_null()) return nullptr;
    if (value.kind() == storage_kind::heap) return value.pointer<char16_t>();
    return static_cast<const char16_t*>(ot_get_valptr(session, &value));
}
// Returns null for a text that its operand owns, or that takes a closer look.
inline const char16_t* lent_units(const rt_instruction* ip, frame* at) {
    if (ip->b == text_constant) return static_cast<const char16_t*>(ip->data);
    const expr_stack_slot& from = slot(at, ip->a);
    constexpr std::uint16_t kind = value_flag::storage | value_flag::null;
    if ((from.value.flags & kind) != (value_word::heap & kind)) return nullptr;
    return is_owned(ip, at) ? nullptr : from.value.pointer<char16_t>();
}
// Length of a text in a block of a heap.
inline std::uint32_t length_of(char16_t* cell) {
    const std::uint32_t* length = shr_heap_own_measure(cell).number;
    return length && *length != values::unknown_length ? *length : shr_text_length(cell);
}
// Whether the text of a record or an operand lies in a block, owned or not.
inline bool is_in_block(const rt_instruction* ip, const expr_stack_slot& from) {
    constexpr std::uint16_t in_heap = expr_stack_slot::owns_value | expr_stack_slot::shares_value;
    if (is_null(from) || !from.value.bits) return false;
    if (ip->b == text_record) return values::owns_text(from.value) || borrows_block(from);
    return values::owns_text(from.value) && from.flags & in_heap;
}
// Returns most texts, without a call, so that quick steps save no registers. Others have no `units` then.
inline text known_text(const rt_instruction* ip, frame* at) {
    if (ip->b == text_constant)
        return {static_cast<const char16_t*>(ip->data), static_cast<std::uint32_t>(ip->c)};
    const expr_stack_slot& from = slot(at, ip->a);
    auto* units = from.value.pointer<char16_t>();
    const std::uint32_t* length = is_in_block(ip, from) ? shr_heap_own_measure(units).number : nullptr;
    return length && *length != values::unknown_length ? text{units, *length} : text{};
}
inline text text_at(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (const text known = known_text(ip, at); known.units) return known;
    const char16_t* units = units_at(session, ip, at);
    return {units, shr_text_length(units)};
}

// Writes a text_part into a slot.
inline void put_part(expr_stack_slot& to, std::u16string_view part) {
    const auto length = static_cast<std::uint32_t>(part.size());
    to.value.bits = bits_of(part.data());
    to.flags = 0;
    std::memcpy(to.cell, &length, sizeof length);
}
inline text part_at(const rt_instruction* ip, frame* at) {
    const expr_stack_slot& from = slot(at, ip->a);
    text part{reinterpret_cast<const char16_t*>(from.value.bits), 0};
    std::memcpy(&part.length, from.cell, sizeof part.length);
    return part;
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

// Runs `work`, or bails out when it returns false. `behind`: how many instructions belong to this one.
template <auto* work, std::int32_t behind>
[[gnu::always_inline]] inline position attempt(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!work(session, ip, at)) [[unlikely]]
        return bail_out(session, ip, at);
    NEXT(ip + 1 + behind, at);
}

// Copies without a call. The last piece may overlap the one before it.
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

// Makes an operand that owns the text. A null pointer gives a null text.
inline void put_text(expr_stack_slot& to, char16_t* cell) {
    to.value.set_pointer(cell);
    put_type(to, type_string, value_word::heap | (cell ? 0 : value_flag::null));
    to.group_id = no_index;
    to.flags = cell ? expr_stack_slot::owns_value : 0;
}

// Returns the room for a text that will get more units behind it.
inline std::uint64_t room_to_grow(std::uint64_t length) {
    constexpr std::uint64_t least = 11;
    return std::min<std::uint64_t>(std::max(length + length / 2, least), values::longest_text);
}

// Writes a text of `length` units to c, filled in by `write`. False, and nothing happens, without memory.
template <typename Write>
inline bool make_text(COB_THIS* session, const rt_instruction* ip, std::int32_t texts, frame* at,
                      std::uint64_t length, Write write, bool grows = false) {
    char16_t letter = 0;
    if (length <= 1) write(&letter);
    const bool lasts = length <= 1 && letter < ob_lasting_texts::letter_count;
    if (length > values::longest_text) return false;
    char16_t* cell = lasts ? values::lasting_letter(session, letter)
                           : new_text(session, grows ? room_to_grow(length) : length);
    if (!cell) return false;
    if (!lasts) {
        write(cell);
        cell[length] = 0;
        *shr_heap_measure(cell).number = static_cast<std::uint32_t>(length);
    }
    release(session, ip + 1, texts, at);
    put_text(slot(at, ip->c), cell);
    return true;
}
// Writes a copy of these units to c.
inline bool make_text(COB_THIS* session, const rt_instruction* ip, std::int32_t texts, frame* at,
                      std::u16string_view units) {
    return make_text(session, ip, texts, at, units.size(), [=](char16_t* to) {
        copy_units(to, units.data(), static_cast<std::uint32_t>(units.size()));
    });
}

}  // namespace engine::texts
