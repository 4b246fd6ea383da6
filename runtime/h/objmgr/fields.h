// Fields of a class, and the instance image: the initial value of every field, own and inherited, in field
// order.
#pragma once

#include <vector>

#include "objmgr/arrays.h"
#include "objmgr/group.h"

namespace field_attribute {
inline constexpr std::uint16_t indirect = 0x0002;
inline constexpr std::uint16_t constant = 0x0004;
inline constexpr std::uint16_t redeclared = 0x0008;
// An entry with any of these has no field number.
inline constexpr std::uint16_t unnumbered = 0x000E;
// Declared by the compiler for its own use, and not shown to scripts and tools.
inline constexpr std::uint16_t hidden = 0x0100;
}  // namespace field_attribute

namespace field_flag {
// Bits in the flags of an entry's value; the two highest are the member_access.
inline constexpr std::uint16_t instance_variable = 0x0200;  // declared in the class's instance variables
inline constexpr unsigned access_shift = 14;
}  // namespace field_flag

// The functions of an indirect attribute, each with its kind in the last word, are stored in the order set,
// get, lower bound, upper bound, item. Those that it lacks have no name.
enum attribute_function_kind : std::uint16_t {
    attribute_get = 0,
    attribute_set = 1,
    attribute_lower_bound = 2,
    attribute_upper_bound = 3,
    attribute_item = 4
};

// Where the code stands that uses a member, as seen from the member's class.
enum reference_situation : std::uint32_t {
    from_anywhere = 0,  // nothing is hidden
    from_class = 1,     // the class itself, or one nested in it
    from_descendant = 2,
    from_elsewhere = 3
};

enum field_info_flag : std::uint32_t {
    field_is_constant = 0x01,
    field_is_indirect = 0x02,
    field_can_be_written = 0x04,  // an indirect field has a set function
    field_can_be_read = 0x08,     // an indirect field has a get function
    field_is_inherited = 0x10,
    field_is_of_system_class = 0x20
};

// `initial` refers to constants of the declaring group by address, except for cursors and procedures.
struct ob_field_info {
    const char16_t* name;
    value_record initial;
    std::uint16_t declaring_group;
    std::uint16_t asked_group;
    std::uint16_t asked_class;
    const ob_arraydef* bounds;
    std::uint32_t access;
    std::uint32_t read_access;
    std::uint32_t write_access;
    std::uint32_t flags;
    const char16_t* functions[5];
};

struct ob_field_reference {
    std::uint16_t type;  // in the class numbers of the class that was asked
    std::uint32_t is_array;
    std::uint16_t attributes;
    value_record* initial;
    std::uint16_t entry;
    std::uint32_t situation;
    // number of steps from the class that was asked up to the one that declares the field
    std::uint32_t levels;
    std::uint32_t status;  // 2 a class is missing, 3 the field is hidden
};

// Returns 65535 when the class has the field already or may not declare it so. The status is 1 when the table
// had no room and 2 when the class is missing.
OV_EXPORT ob_index ob_type_field_decl(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                      const char16_t* name, std::uint16_t value_flags,
                                      std::uint16_t attributes, std::uint16_t type, const ob_arraydef* bounds,
                                      std::uint32_t* is_instance_variable, std::uint32_t* status);
OV_EXPORT std::uint32_t ob_type_field_add(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                          const char16_t* name, std::uint16_t type);
ob_index ob_type_field_search(COB_THIS* session, ob_group* group, ob_class_id class_id, const char16_t* name,
                              std::uint16_t* type, std::uint16_t* field);
// Returns the number of the class's field that the name means to the class `from_class`; 65535 for none.
// Group and class become those that declare the field.
OV_EXPORT ob_index ob_type_field_ref(COB_THIS* session, ob_group** group, ob_class_id* class_id,
                                     const char16_t* name, ob_group* from_group, ob_class_id from_class,
                                     ob_field_reference* reference);
void ob_type_field_delete(COB_THIS* session, ob_group* group, ob_class_id class_id, const char16_t* name);
ob_flag ob_type_field_rename(COB_THIS* session, ob_group* group, ob_class_id class_id, const char16_t* name,
                             const char16_t* new_name);
// Whether code in this situation may use the member. `permission` says whether members with the access
// `system` are allowed, too.
OV_EXPORT ob_flag ob_is_class_member_accessable(COB_THIS* session, std::uint32_t access,
                                                std::uint32_t situation, std::uint32_t levels,
                                                std::uint32_t permission);
// Returns every field once, inherited ones first; in instance mode only those that instances have, sorted by
// number. The caller frees the array in the session's heap.
OV_EXPORT ob_field_info* ob_get_type_field_info(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                                std::uint32_t* count, std::uint32_t* status,
                                                std::uint32_t instance_mode);
namespace objmgr {
// The same, as a list; empty when the class is missing.
std::vector<ob_field_info> fields_of(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                     bool only_numbered);
std::vector<ob_field_info> fields_of(COB_THIS* session, const OB_RUNTIME_CLASS& its_class,
                                     bool only_numbered = true);
}  // namespace objmgr
OV_EXPORT void ob_set_field_init_value(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                       std::uint16_t entry, std::uint32_t constant);
OV_EXPORT value_record* ob_get_field_init_value(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                                std::uint16_t entry);
OV_EXPORT void ob_type_field_clear_instvars(COB_THIS* session, ob_group* group, ob_class_id class_id);
OV_EXPORT ob_flag ob_convert_fields_to_const(COB_THIS* session, ob_group* group, ob_class_id class_id);
std::uint32_t ob_field_decl_indattr_funcs(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                          std::uint16_t entry, const ob_indattr_item* functions,
                                          std::uint32_t count);
OV_EXPORT ob_flag ob_field_requires_update_notification(COB_THIS* session, ob_group* group,
                                                        ob_class_id class_id, std::uint32_t field);
OV_EXPORT ob_looksym* ob_get_field_symtab(COB_THIS* session, ob_group* group, ob_class_id class_id);
// Builds the initial field values, which all sessions use. A value that does not fit in a record is a
// constant of the class's group there; instances get a copy in the heap. Returns 0 when built, 1 when a value
// could not become a constant, 2 when the class can't be resolved.
OV_EXPORT std::uint32_t ob_build_instance_image(COB_THIS* session, ob_group* group, ob_class_id class_id);

// The flags that a field has in a new instance, by its record in the image.
inline std::uint16_t ob_flags_in_instance(const value_record& declared) {
    auto flags = static_cast<std::uint16_t>(declared.flags & ~value_flag::declared);
    if (declared.kind() != storage_kind::constant) return flags;
    constexpr std::uint16_t heap = value_word::heap & value_flag::storage;
    return static_cast<std::uint16_t>((flags & ~value_flag::storage) | heap);
}

namespace objmgr {
// Stores a value of the field's declared type and uses it up.
ob_flag store_in_field(COB_THIS* session, OB_OBJECT* object, std::uint32_t field, value_record* value);
}  // namespace objmgr
