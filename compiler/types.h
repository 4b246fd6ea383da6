// The entry that is being compiled, and its types. Each group has ids of its own for the types of other
// groups that it names.
#pragma once

#include <unordered_map>
#include <unordered_set>

#include "objmgr/classes.h"
#include "objmgr/names.h"
#include "syntax/syntax.h"

namespace quillon {

enum class type_family : std::uint8_t { simple, object, structure, enumeration };

// The group that an entry becomes, and what its compilation shares.
struct unit {
    COB_THIS* session;
    ob_group* group;
    name_table& names;
    arena& memory;
    report& errors;
    std::unordered_map<const name*, std::uint16_t> known_types = {};
    std::unordered_map<std::uint16_t, type_family> families = {};
    // The places of constants in the pool, by their content; texts are not among them.
    std::unordered_map<std::u16string, std::uint32_t> kept_constants = {};
    std::unordered_set<const name*> untyped = {};  // variables whose type is not known
    std::vector<const name*> namespaces = {};      // the entry's own one, then those that it uses
    std::uint32_t declared_cursors = 0;
};

// The `level` that tells the object manager to search for a class that is used as a type (objmgr/classes.h).
inline constexpr std::uint16_t as_type = 2;

// An entry of a namespace is called NAMESPACE::NAME; its main type has the name alone.
inline const char16_t* without_namespace(const char16_t* entry) {
    return entry ? entry + (std::u16string_view(entry).rfind(u':') + 1) : nullptr;
}

// Stores a text, which must have a terminating zero. Returns no_offset when the pool is full.
inline std::uint32_t keep_text(unit& unit, ob_conpool* pool, std::u16string_view text) {
    return ob_add_const_data(unit.session, pool, text.data(), conpool_text, 1,
                             static_cast<std::uint32_t>((text.size() + 1) * sizeof(char16_t)));
}

// Returns the group's variables: those of the session, if it has its own.
inline ob_looksym& variables_of(COB_THIS* session, ob_group* group) {
    ob_looksym* own =
        group->id < session->group_table_size ? session->group_table[group->id].shared_variables : nullptr;
    return own ? *own : group->shared_variables;
}

// Returns the name of the group's entry, with the namespace and without the extension.
inline std::u16string_view entry_of(const ob_group* group) {
    return group->entry_name ? objmgr::name_part(group->entry_name) : group->name();
}

// The type of that name, no_class when there is none.
std::uint16_t find_type(unit& unit, const type_name& named);
// Returns the type of that name. When there is none, reports that and returns void.
value_type type_of(unit& unit, const type_name& named, bool is_array = false,
                   std::span<const ob_array_bound> bounds = {});
type_family family_of(unit& unit, std::uint16_t type);
inline bool is_structure(unit& unit, const value_type& type) {
    return type.is_object() && family_of(unit, type.code) == type_family::structure;
}
inline bool is_enumeration(unit& unit, const value_type& type) {
    return type.is_object() && family_of(unit, type.code) == type_family::enumeration;
}
// Returns the id by which the compiled group names a type of another group.
std::uint16_t promote(unit& unit, ob_group* group, std::uint16_t type);
// Returns the type as sources write it.
std::u16string text_of(unit& unit, const value_type& type);
// The flags of a variable of the type.
std::uint16_t flags_of(unit& unit, const value_type& type);
// Stores the fixed length of a blob in a variable that was just declared.
void give_length(value_record& variable, const value_type& type);
// Convert array bounds to the form that variables have, and back. The results lie in the arena.
const ob_arraydef* bounds_of(unit& unit, const value_type& type);
std::span<const ob_array_bound> keep_bounds(unit& unit, const ob_arraydef& declared);

inline bool is_whole_number(std::uint16_t type) {
    return type == type_int || type == type_uint || type == type_long || type == type_ulong ||
           type == type_byte || type == type_longlong || type == type_longptr;
}
inline bool is_number(std::uint16_t type) {
    return is_whole_number(type) || type == type_real || type == type_double || type == type_decimal;
}
inline bool is_text(std::uint16_t type) { return type == type_string || type == type_char; }
// What both operands of a calculation or comparison become; void when they have nothing in common.
value_type common_type(unit& unit, const value_type& a, const value_type& b);

enum class object_relation : std::uint8_t { none, fits, may_fit };  // may_fit depends on the object's class
object_relation relation_of(unit& unit, std::uint16_t from, std::uint16_t to);
// Whether a value of the first type can be given to a variable of the second.
bool converts(unit& unit, const value_type& from, const value_type& to);
// Returns the call that converts a simple value where an assignment doesn't; empty when there is none.
std::u16string_view function_making(const value_type& from, const value_type& to);
// Return the function to call in place of an operator on dates and times, or of a member of a simple value;
// empty for none.
std::u16string_view function_computing(operation operation, const value_type& left, const value_type& right);
std::u16string_view function_taking(const value_type& type);
// Whether values of the two array types need no conversion.
bool is_same_array(unit& unit, const value_type& a, const value_type& b);

}  // namespace quillon
