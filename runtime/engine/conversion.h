// Conversions of an operand in its place.
#pragma once

#include "engine/errornumbers.h"
#include "operands.h"

// Expands to EACH(source, target) for all pairs of number types, with their names in opcodes.
#define CONVERSIONS_OF(EACH, source, a, b, c, d, e, f, g, h, i) \
    EACH(source, a)                                             \
    EACH(source, b)                                             \
    EACH(source, c)                                             \
    EACH(source, d) EACH(source, e) EACH(source, f) EACH(source, g) EACH(source, h) EACH(source, i)
#define NUMBER_CONVERSIONS(EACH)                                                              \
    CONVERSIONS_OF(EACH, int, uint, byte, long, ulong, longptr, longlong, float, double, dec) \
    CONVERSIONS_OF(EACH, uint, int, byte, long, ulong, longptr, longlong, float, double, dec) \
    CONVERSIONS_OF(EACH, byte, int, uint, long, ulong, longptr, longlong, float, double, dec) \
    CONVERSIONS_OF(EACH, long, int, uint, byte, ulong, longptr, longlong, float, double, dec) \
    CONVERSIONS_OF(EACH, ulong, int, uint, byte, long, longptr, longlong, float, double, dec) \
    CONVERSIONS_OF(EACH, longptr, int, uint, byte, long, ulong, longlong, float, double, dec) \
    CONVERSIONS_OF(EACH, longlong, int, uint, byte, long, ulong, longptr, float, double, dec) \
    CONVERSIONS_OF(EACH, float, int, uint, byte, long, ulong, longptr, longlong, double, dec) \
    CONVERSIONS_OF(EACH, double, int, uint, byte, long, ulong, longptr, longlong, float, dec) \
    CONVERSIONS_OF(EACH, dec, int, uint, byte, long, ulong, longptr, longlong, float, double)

namespace engine {

inline constexpr std::uint16_t type_float = type_real, type_dec = type_decimal;

// Converts the number in an operand. Null decimals hold zero, and read as zero; a null number of another type
// is converted as it lies there.
template <std::uint16_t source, std::uint16_t target>
inline void convert_number(expr_stack_slot& slot) {
    using number = numbers::number<target>;
    bool null = slot.value.is_null();
    bool is_empty = null && (source == type_decimal || target == type_decimal);
    number converted = is_empty ? numbers::zero<number> : numbers::convert<number>(number_in<source>(slot));
    numbers::put<target>(slot, converted, null);
}

// Releases what the operand owns, so that it can take another value. With `frees` the data is freed even if
// the operand doesn't own it, as operand words of some opcodes demand.
inline void empty(COB_THIS* session, expr_stack_slot& slot, bool frees = false) {
    if (frees)
        free_value(session, slot);
    else
        objmgr::release_operand(session, slot);
    slot.flags = 0;
}

// Makes an empty operand own a text, blob or array. A null pointer is an error, unless the value is null.
inline std::int32_t put_data(COB_THIS* session, expr_stack_slot& slot, const void* data, std::uint16_t type,
                             bool null) {
    std::int32_t status = data || null ? go_on : fail(session, error::out_of_memory);
    slot.value = {0, static_cast<std::uint16_t>(value_word::heap | (data ? 0 : value_flag::null)), type};
    slot.value.set_pointer(data);
    own(slot);
    return status;
}

}  // namespace engine
