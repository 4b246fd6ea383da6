// What the operations on values of type any share.
#pragma once

#include <algorithm>
#include <array>

#include "engine/engine.h"
#include "values/any.h"

namespace values {

// The type in which two numbers meet, by their types; 0 for what is no number.
inline constexpr auto common_types = [] {
    constexpr std::uint16_t strongest_first[] = {type_double,   type_real,  type_decimal, type_longptr,
                                                 type_longlong, type_ulong, type_uint,    type_byte,
                                                 type_long,     type_int};
    std::array<std::array<std::uint8_t, simple_type_count>, simple_type_count> types{};
    for (std::uint16_t a : strongest_first)
        for (std::uint16_t b : strongest_first) {
            std::uint16_t type =
                *std::ranges::find_if(strongest_first, [=](auto t) { return t == a || t == b; });
            if (type == type_uint || type == type_byte) type = type_ulong;
            types[a][b] = static_cast<std::uint8_t>(type == type_int ? std::uint16_t{type_long} : type);
        }
    return types;
}();
inline std::uint16_t common_type(std::uint16_t a, std::uint16_t b) {
    return a < simple_type_count && b < simple_type_count ? common_types[a][b] : std::uint16_t{type_void};
}

// What is computed with a number that has no sign may have one: 5 - 6, and -1 * 5.
constexpr std::uint16_t signed_type(std::uint16_t type) {
    return type == type_ulong                       ? std::uint16_t{type_longlong}
           : type == type_uint || type == type_byte ? std::uint16_t{type_long}
                                                    : type;
}
// The type in which two numbers are computed and compared.
inline std::uint16_t computed_type(std::uint16_t a, std::uint16_t b) {
    return common_type(signed_type(a), signed_type(b));
}

inline bool is_number(const value_record& record) { return common_type(record.type, record.type); }

// Text of a string that is not null.
const char16_t* text_of(COB_THIS* session, const value_record& record);

// Frees a text, blob, date or time that an operand owns and leaves it null.
void use_up(COB_THIS* session, value_record* operand);

// These raise an error about operands, which are used up, and give its status.
std::uint32_t refuse_array(COB_THIS* session, value_record* a, value_record* b);
std::uint32_t refuse_pair(COB_THIS* session, value_record* a, value_record* b);
std::uint32_t refuse_type(COB_THIS* session, value_record* operand);

// For an operation without meaning: the operands are used up, except in the result's slot.
std::uint32_t leave(COB_THIS* session, const expr_stack_slot* result, value_record* a, value_record* b);

inline void put_value(expr_stack_slot* slot, const value_record& value) {
    slot->value = value;
    slot->flags &= ~expr_stack_slot::holds_address;
}

}  // namespace values
