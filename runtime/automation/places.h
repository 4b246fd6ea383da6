// Puts values into records that own them: results, variables and items.
#pragma once

#include "automation/values.h"
#include "values/numbers.h"

namespace automation {

template <std::uint16_t type>
outcome put_number(COB_THIS* session, const numbers::number<type>& number, value_record& place) {
    constexpr bool has_cell = numbers::storage_of<type>::in_cell;
    place = {0, numbers::storage_of<type>::flags, type};
    if (type == type_decimal) place.flags |= value_flag::detail;
    values::store_number<type>(session, &place, number, false);
    return has_cell && !place.bits ? outcome::no_memory : outcome::ok;
}

inline outcome put_cell(void* cell, std::uint16_t type, value_record& place) {
    if (!cell) return outcome::no_memory;
    place = {reinterpret_cast<std::uint64_t>(cell), value_word::heap, type};
    return outcome::ok;
}

// `present` is the object in the variable that gets the new one.
outcome put_object(COB_THIS* session, object_gate& objects, IUnknown* given, value_record& place,
                   bool is_item, OB_OBJECT* present = nullptr);

}  // namespace automation
