// Functions that the operations on values of type any share.
#pragma once

#include <algorithm>
#include <array>
#include <utility>

#include "engine/engine.h"
#include "values/any.h"
#include "values/convert.h"

namespace values {

// The type in which two numbers are computed, by their types; 0 when one is no number.
inline constexpr auto common_types = [] {
    // Of two types, the one that stands later in this list decides.
    constexpr std::pair<std::uint8_t, std::uint8_t> computed_as[] = {
        {type_int, type_long},          {type_uint, type_long},       {type_byte, type_long},
        {type_long, type_long},         {type_ulong, type_longlong},  {type_longptr, type_longlong},
        {type_longlong, type_longlong}, {type_decimal, type_decimal}, {type_real, type_double},
        {type_double, type_double}};
    std::array<std::array<std::uint8_t, simple_type_count>, simple_type_count> types{};
    for (const auto& a : computed_as)
        for (const auto& b : computed_as) types[a.first][b.first] = std::max(&a, &b)->second;
    return types;
}();
inline std::uint16_t common_type(std::uint16_t a, std::uint16_t b) {
    return a < simple_type_count && b < simple_type_count ? common_types[a][b] : std::uint16_t{type_void};
}

inline bool is_number(const value_record& record) { return common_type(record.type, record.type); }

inline bool is_text(const value_record& record) {
    return record.type == type_string || record.type == type_char;
}
// Turns a char into a string; a string stays one.
inline void become_string(COB_THIS* session, value_record& text) {
    if (text.type == type_char) find_conversion(type_char, type_string)(session, &text);
}
// Returns the text of a string that is not null.
const char16_t* text_of(COB_THIS* session, const value_record& record);

// Frees a text, blob, date or time that an operand owns and leaves it null.
void use_up(COB_THIS* session, value_record* operand);

// These use up the operands, raise an error about them, and return the status of raising it.
std::uint32_t refuse_array(COB_THIS* session, value_record* a, value_record* b);
std::uint32_t refuse_pair(COB_THIS* session, value_record* a, value_record* b);
std::uint32_t refuse_type(COB_THIS* session, value_record* operand);

// Ends an operation without meaning: uses up the operands, except for the one in the result's slot.
std::uint32_t leave(COB_THIS* session, const expr_stack_slot* result, value_record* a, value_record* b);

inline void put_value(expr_stack_slot* slot, const value_record& value) {
    slot->value = value;
    slot->flags &= ~expr_stack_slot::holds_address;
}

}  // namespace values
