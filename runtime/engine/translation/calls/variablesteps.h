// Steps that begin and end the variables of a routine that translated code calls. They do what
// objmgr::open_routine and ob_pop_routine do for other callers, without needing a complete frame.
#pragma once

#include "../translation.h"
#include "objmgr/constantpool.h"

namespace engine {

// Whether numbers of the type lie in the cell of their slot.
inline bool lies_in_cell(std::uint16_t type) {
    return type == type_double || type == type_longlong || type == type_decimal;
}
// Whether a variable with this declaration holds its value in the record.
bool is_inline(const value_record& declared);

// What an argument needs to become a parameter with this declaration. `item` is for an item of an
// enumeration, `converted` for what a light call can't do (call_target::is_light).
enum class passing { nothing, decimal, item, object, data, any, packet, converted };
passing passing_of(const value_record& declared);
// Whether a variable with this declaration owns nothing.
inline bool is_like_number(const value_record& declared) {
    const passing passed = passing_of(declared);
    return passed == passing::nothing || passed == passing::decimal || passed == passing::item;
}
// Returns the step that makes a parameter of the argument at a, or null. b: declared type and flags.
step* step_of_passing(passing passed);

inline const void* constant_at(const rt_translation& code, std::uint32_t reference) {
    return (reference & group_pool_reference ? code.group->pool : code.routine->pool)->item(reference);
}

// Fills in `initial` and `made_later`.
void describe_variables(COB_THIS* session, rt_translation& code);

// Give the variables behind the parameters their first values, then their data. bits: the translation.
step open_variables, make_variables;
// Leaves it to the exact loop when one of the numbers at a, b and c is null.
step expect_values;
// Releases the variables before a return. bits: the translation.
step release_variables;
// Does what release_variables does when only objects need to be released.
step release_objects;
// Releases the variables. Stops, and returns false, at one whose release may run a script.
bool release_quietly(COB_THIS* session, frame* at, const rt_translation& code);

}  // namespace engine
