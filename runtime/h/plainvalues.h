// Values that lie in a cell of their own and lead to nothing else. Their cells are made without running a
// script or raising an error, which translated code needs: null says that there is no memory.
#pragma once

#include "session.h"

namespace values {

inline bool has_plain_cell(const value_record& value) {
    constexpr std::uint32_t types = 1 << type_string | 1 << type_double | 1 << type_longlong |
                                    1 << type_decimal | 1 << type_date | 1 << type_time | 1 << type_datetime;
    return value.kind() == storage_kind::heap && !value.is_array() && !value.reference_mode() &&
           value.type < 32 && types >> value.type & 1;
}

// With what a variable starts that is declared so.
void* first_cell(COB_THIS* session, const value_record& declared, shr_subpool subpool);
// The value has one.
void* copy_of_cell(COB_THIS* session, const value_record& value);

// An unbounded array for the same items, without any.
ob_array* make_empty_twin(COB_THIS* session, const ob_array& array);
// The same with so many items, which are still to be written. Null when there is no memory.
ob_array* make_unwritten_twin(COB_THIS* session, const ob_array& array, std::uint32_t count);
// Whether free_plain_array can free it, once no operand shares anything.
bool is_plain_array(const ob_array& array);
// False when an item leads to something else: the array is still there then, though some items may be empty.
bool free_plain_array(COB_THIS* session, ob_array* array);

}  // namespace values
