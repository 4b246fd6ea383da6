// What debuggers, development tools and reflection ask about objects, arrays and enumerations. Results are
// blocks of the session's heap, which the caller frees.
#pragma once

#include "engine/debugger.h"
#include "objmgr/arrays.h"
#include "objmgr/classes.h"

#pragma pack(push, 4)
struct OB_ARRAYINFO {
    struct dimension {
        std::int32_t upper;
        std::int32_t lower;
    };

    ob_array* array;
    std::uint32_t dimension_count;
    dimension dimensions[1];  // an unbounded array has one, from 1 to the number of its items
};
#pragma pack(pop)

// Null for what is no array.
OV_EXPORT OB_ARRAYINFO* ob_get_array_info(COB_THIS* session, const value_record* value);
// The items of an enumeration by name; null for other types.
OV_EXPORT ob_enum_item_info* ob_get_enum_info(COB_THIS* session, ob_class_hndl handle, std::uint32_t* count);
// The class of an object; no_class when it has none.
OV_EXPORT ob_class_hndl ob_get_obinst_class_hndl(COB_THIS* session, OB_OBJECT* object);
// The fields of an object with their values, except those with internal names. Without `only_numbered`,
// constants and indirect attributes are there, too, with the number 65535 and their declared value. Texts and
// cells belong to the object.
OV_EXPORT OB_VARINFO* ob_get_obinst_field_info(COB_THIS* session, OB_OBJECT* object, std::uint32_t* count,
                                               std::uint32_t only_numbered);
// Includes fields with internal names.
OV_EXPORT OB_VARINFO* ob_get_obinst_all_field_info(COB_THIS* session, OB_OBJECT* object, std::uint32_t* count,
                                                   std::uint32_t only_numbered);
OV_EXPORT OB_VARINFO* ob_named_field_info(COB_THIS* session, OB_OBJECT* object, const char16_t* name);
// Fields of a class, with the values that objects begin with: instance variables alone, or all fields.
OV_EXPORT OB_VARINFO* ob_get_instance_field_info(COB_THIS* session, ob_class_hndl handle,
                                                 std::uint32_t* count);
OV_EXPORT OB_VARINFO* ob_get_class_field_info(COB_THIS* session, ob_class_hndl handle, std::uint32_t* count);
// Finds the fields for objects of classes that descend from the wanted one, and returns their number.
enum class field_choice : std::uint32_t { all = 0, instance_variables = 1, others = 2 };
OV_EXPORT std::uint32_t ob_fetch_fields_of_class(COB_THIS* session, ob_class_hndl handle, ob_class_id wanted,
                                                 field_choice choice, const char16_t*** names,
                                                 std::uint16_t** types);
OV_EXPORT std::uint32_t ob_get_fields_of_class(COB_THIS* session, ob_class_hndl handle, ob_class_id wanted,
                                               const char16_t*** names, std::uint16_t** types);
OV_EXPORT std::uint16_t ob_get_obinst_group_hndl(COB_THIS* session, OB_OBJECT* object);
OV_EXPORT const char16_t* ob_get_obinst_class_name(COB_THIS* session, OB_OBJECT* object);

// Variables, all with their present values: those of the running routine, those of a group, or one by name.
OV_EXPORT OB_VARINFO* ob_get_local_var_info(COB_THIS* session, std::uint32_t* count);
OV_EXPORT OB_VARINFO* ob_named_local_var_info(COB_THIS* session, const char16_t* name);
OV_EXPORT OB_VARINFO* ob_get_shared_var_info(COB_THIS* session, std::uint16_t group_id, std::uint32_t shared,
                                             std::uint32_t global, std::uint32_t* count);
OV_EXPORT OB_VARINFO* ob_get_shared_vars_of_class(COB_THIS* session, ob_class_hndl handle,
                                                  std::uint32_t shared, std::uint32_t global,
                                                  std::uint16_t type, std::uint32_t* count);
OV_EXPORT OB_VARINFO* ob_named_shared_var_info(COB_THIS* session, std::uint16_t group_id,
                                               const char16_t* name);
OV_EXPORT OB_VARINFO* ob_named_global_var_info(COB_THIS* session, const char16_t* name);
// Describes `this` or `parent`.
OV_EXPORT OB_VARINFO* ob_named_special_var_info(COB_THIS* session, const char16_t* name);
OV_EXPORT rt_watchpoint* ob_get_info_watchpoint(COB_THIS* session, const OB_VARINFO* variable);
// What a watchpoint on the variable would watch.
OV_EXPORT value_record* ob_get_watchpoint_lvalue(COB_THIS* session, const OB_VARINFO* variable);
// Whether a value is an object, and whether it is an item of an enumeration.
OV_EXPORT ob_flag ob_is_a_typedef(COB_THIS* session, const value_record* value);
OV_EXPORT ob_flag ob_is_an_enum(COB_THIS* session, std::uint16_t group_id, const value_record* value);
// As in "[1 TO 5, 3]"; null for what is no array.
OV_EXPORT char16_t* ob_get_array_bounds_string(COB_THIS* session, const void*, const value_record* value);
OV_EXPORT char16_t* ob_get_array_bounds_string_from_field_info(COB_THIS* session, const OB_VARINFO* variable);

// Events and functions of a class, by slot.
#pragma pack(push, 4)
struct OB_ARGINFO {
    const char16_t* name;
    const char16_t* type;
    std::uint32_t mode;  // an argument list of any length has nothing but this
    std::uint32_t is_array;
    char16_t* bounds;  // the caller frees it; null for what is no array
};
#pragma pack(pop)
static_assert(sizeof(OB_ARGINFO) == 32);
#pragma pack(push, 2)
struct OB_EVENTINFO {
    const char16_t* name;
    const char16_t* system_event;  // "" for none
    std::uint16_t slot;
    std::uint16_t token;
    std::uint16_t prototype;
};
#pragma pack(pop)
static_assert(sizeof(OB_EVENTINFO) == 22);
struct ob_proto_info {
    std::uint32_t argument_count;
    const char16_t* name;
    const char16_t* return_type;
    std::uint32_t access;
    const char16_t* library;  // of an external function
    std::uint16_t event_token;
    std::uint32_t is_event;
    std::uint32_t is_inherited;
};
OV_EXPORT OB_EVENTINFO* ob_get_class_event_info(COB_THIS* session, ob_class_hndl handle,
                                                std::uint32_t* count);
// Returns the arguments; null for none. If there is no such slot, the name in `info` is null, too.
OV_EXPORT OB_ARGINFO* ob_get_proto_info(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot,
                                        ob_proto_info* info);
OV_EXPORT OB_ARGINFO* ob_get_protoarg_info(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot,
                                           std::uint32_t* count, const char16_t** return_type,
                                           std::uint32_t* access);
// Returns 0, since no declaration makes a routine obsolete.
OV_EXPORT ob_flag ob_get_proto_name_info(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot,
                                         const char16_t** name);
// Returns the classes that a routine throws, as the group knows them.
OV_EXPORT void ob_get_proto_throws_info(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot,
                                        const std::uint16_t** classes, std::uint32_t* count,
                                        std::uint16_t* group_id);
OV_EXPORT ob_flag ob_get_proto_is_external_event(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot);
OV_EXPORT const char16_t* ob_get_method_signature(COB_THIS* session, ob_class_hndl handle,
                                                  std::uint16_t slot);
// Whether an event that the class inherits has got other arguments than its script was written for.
OV_EXPORT ob_flag ob_was_event_prototype_changed(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot);

// Enumerations that a group declares.
OV_EXPORT ob_group_type* ob_get_enums_within_group(COB_THIS* session, std::uint16_t group_id,
                                                   std::uint32_t* count);
// External functions and remote procedures of the application.
OV_EXPORT const char16_t** ob_get_dll_func_names(COB_THIS* session, std::uint32_t* count);
// Where a global function is. The functions return its routine number; 65535 and no_class for none.
struct ob_function_place {
    std::uint16_t group_id;
    std::uint16_t function_class;
};
OV_EXPORT ob_index ob_get_global_func_index(COB_THIS* session, const char16_t* name,
                                            ob_function_place* place);
OV_EXPORT ob_index ob_get_func_index_in_lib(COB_THIS* session, const char16_t* name, const char16_t* library,
                                            ob_function_place* place);

// Finds a global class that has an entry of its own in the library; `system_class` tells the kind of entry.
OV_EXPORT ob_class_hndl ob_global_reference_in_lib(COB_THIS* session, const char16_t* name,
                                                   const char16_t* library, std::uint16_t* group_id,
                                                   ob_class_id system_class);
