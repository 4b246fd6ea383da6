// Conversions of an operand in its place.
#pragma once

#include "operands.h"

namespace engine {

// Null decimals hold zero, and read as zero; a null number of another type is converted as it lies there.
template <std::uint16_t source, std::uint16_t target>
inline void convert_number(expr_stack_slot& slot) {
    using number = numbers::number<target>;
    bool null = slot.value.is_null();
    bool is_empty = null && (source == type_decimal || target == type_decimal);
    number converted = is_empty ? numbers::zero<number> : numbers::convert<number>(number_in<source>(slot));
    numbers::put<target>(slot, converted, null);
}

// Ends what the operand owns, so that another value can take its place. Some opcodes say themselves whose
// data they free.
inline void empty(COB_THIS* session, expr_stack_slot& slot, bool frees = false) {
    if (frees)
        free_value(session, slot);
    else
        objmgr::release_operand(session, slot);
    slot.flags = 0;
}

// The operand, which is empty, takes over a text, blob or array. There must be one unless it is null.
inline std::int32_t put_data(COB_THIS* session, expr_stack_slot& slot, const void* data, std::uint16_t type,
                             bool null) {
    constexpr std::uint32_t out_of_memory = 20608;
    std::int32_t status = data || null ? go_on : fail(session, out_of_memory);
    slot.value = {0, static_cast<std::uint16_t>(value_word::heap | (data ? 0 : value_flag::null)), type};
    slot.value.set_pointer(data);
    own(slot);
    return status;
}

}  // namespace engine
