// Steps that begin and end the variables of a routine that translated code calls. They do what
// objmgr::open_routine and ob_pop_routine do for other callers, without needing a complete frame.
#pragma once

#include "../translation.h"
#include "objmgr/constantpool.h"

namespace engine {

// Numbers of these types lie in the cell of their slot.
inline bool lies_in_cell(std::uint16_t type) {
    return type == type_double || type == type_longlong || type == type_decimal;
}
// Whether a variable declared so holds its value itself.
bool is_inline(const value_record& declared);

// What it takes for an argument to become a parameter that is declared so.
enum class passing { nothing, decimal, item, object, data, any, packet, converted };
passing passing_of(const value_record& declared);
// Such a variable owns nothing.
inline bool is_like_number(const value_record& declared) {
    const passing passed = passing_of(declared);
    return passed == passing::nothing || passed == passing::decimal || passed == passing::item;
}
// For the parameter at a; b is the type and the flags that it is declared with. Null for nothing to do.
step* step_of_passing(passing passed);

inline const void* constant_at(const rt_translation& code, std::uint32_t reference) {
    return (reference & group_pool_reference ? code.group->pool : code.routine->pool)->item(reference);
}

// Fills in `initial` and `made_later`.
void describe_variables(COB_THIS* session, rt_translation& code);

// bits: the translation. The variables behind the parameters get their first values, then their data.
step open_variables, make_variables;
// The numbers at a, b and c are not null, or the exact loop takes over.
step expect_values;
// Before a return. bits: the translation.
step release_variables;
// The same where all that may have something to release are objects.
step release_objects;
// False when it has come to a variable that may run script, which stays.
bool release_quietly(COB_THIS* session, frame* at, const rt_translation& code);

}  // namespace engine
