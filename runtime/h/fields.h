// Fields of a class, and the instance image: the initial value of every field, own and inherited, in field
// order.
#pragma once

#include "arrays.h"
#include "group.h"

namespace field_attribute {
// Each flag is a single bit, and unnumbered is their union: 0x0002 | 0x0004 | 0x0008 = 0x000E. A
// value with just constant set gives 0x0004 & 0x000E = 0x0004, not zero, so one test against the
// mask covers all three. A further kind of entry without a number has to join the mask as well.
inline constexpr std::uint16_t indirect = 0x0002;
inline constexpr std::uint16_t constant = 0x0004;
inline constexpr std::uint16_t redeclared = 0x0008;
// An entry with any of these has no field number.
inline constexpr std::uint16_t unnumbered = 0x000E;
}  // namespace field_attribute

// Describes one field; ob_get_type_field_info hands these out by a bare pointer, so the length is
// known only through its count.
struct ob_field_info {
    const char16_t* name;
    // Held by value, whereas ob_field_reference has a pointer to a record.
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

// Passed to ob_type_field_ref, whose result is just a field number. Since indirect, constant and
// redeclared entries have no such number, entry and attributes are what can still tell them apart.
struct ob_field_reference {
    std::uint16_t type;
    std::uint32_t is_array;
    std::uint16_t attributes;
    value_record* initial;
    std::uint16_t entry;
    std::uint32_t situation;
    std::uint32_t levels;
    std::uint32_t status;
};

ob_index ob_type_field_decl(COB_THIS* session, ob_group* group, ob_class_id class_id, const char16_t* name,
                            std::uint16_t value_flags, std::uint16_t attributes, std::uint16_t type,
                            const ob_arraydef* bounds, std::uint32_t* is_instance_variable,
                            std::uint32_t* status);
// Takes neither attributes nor bounds, so arrays, constants and indirect fields have to go through
// ob_type_field_decl.
std::uint32_t ob_type_field_add(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                const char16_t* name, std::uint16_t type);
ob_index ob_type_field_search(COB_THIS* session, ob_group* group, ob_class_id class_id, const char16_t* name,
                              std::uint16_t* type, std::uint16_t* field);
// Number of the field that the name means in a class, as seen from another; 65535 for none.
OV_EXPORT ob_index ob_type_field_ref(COB_THIS* session, ob_group** group, ob_class_id* class_id,
                                     const char16_t* name, ob_group* from_group, ob_class_id from_class,
                                     ob_field_reference* reference);
void ob_type_field_delete(COB_THIS* session, ob_group* group, ob_class_id class_id, const char16_t* name);
ob_flag ob_type_field_rename(COB_THIS* session, ob_group* group, ob_class_id class_id, const char16_t* name,
                             const char16_t* new_name);
// Gets neither class nor field: the answer can rest only on these numbers and the session.
// ob_field_reference has members for situation and levels.
ob_flag ob_is_class_member_accessable(COB_THIS* session, std::uint32_t access, std::uint32_t situation,
                                      std::uint32_t levels, std::uint32_t permission);
OV_EXPORT ob_field_info* ob_get_type_field_info(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                                std::uint32_t* count, std::uint32_t* status,
                                                std::uint32_t instance_mode);
// Unlike ob_get_type_field_info, it takes the visited list from its caller.
ob_field_info* ob_type_field_info(COB_THIS* session, ob_group* group, ob_class_id class_id, shr_list* visited,
                                  std::uint32_t* count, std::uint32_t* status, std::uint32_t instance_mode);
// Addressed by entry and not by field number, so that constants, which have no number, can be
// reached too.
OV_EXPORT void ob_set_field_init_value(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                       std::uint16_t entry, std::uint32_t constant);
OV_EXPORT value_record* ob_get_field_init_value(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                                std::uint16_t entry);
OV_EXPORT void ob_type_field_clear_instvars(COB_THIS* session, ob_group* group, ob_class_id class_id);
OV_EXPORT ob_flag ob_convert_fields_to_const(COB_THIS* session, ob_group* group, ob_class_id class_id);
// The functions come untyped, so the compiler can't check their layout; caller and callee must
// agree on it, and on count.
std::uint32_t ob_field_decl_indattr_funcs(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                          std::uint16_t entry, const void* functions, std::uint32_t count);
void* ob_field_get_indattr_funcs(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                 std::uint16_t entry, std::uint32_t* value);
// Asks by field number, unlike the functions above that take an entry; the two must not be
// swapped, because unnumbered entries have no field number.
OV_EXPORT ob_flag ob_field_requires_update_notification(COB_THIS* session, ob_group* group,
                                                        ob_class_id class_id, std::uint32_t field);
// The table is indexed by entry; its entry() gives null for an index at or beyond the count.
OV_EXPORT ob_looksym* ob_get_field_symtab(COB_THIS* session, ob_group* group, ob_class_id class_id);
void ob_type_fields_rebuild(COB_THIS* session, ob_group* group, ob_class_id class_id);
// 0 built, 1 a value could not become a constant, 2 the class can't be resolved.
std::uint32_t ob_build_instance_image(COB_THIS* session, ob_group* group, ob_class_id class_id);
