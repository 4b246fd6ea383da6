// Classes by handle, by name and by descent, across groups.
#pragma once

#include "objmgr/group.h"

// Returned by functions that take a class handle, when it names no class.
inline constexpr ob_class_hndl no_handle = 0xFFFFFFFF;

// Turns a reference to a class into the group and id under which the class record lies. Returns 1 when it is
// resolved; otherwise the class id is 0xC000 and the group null.
OV_EXPORT std::uint32_t ob_class_indirect(COB_THIS* session, ob_group** group, ob_class_id* class_id);
namespace objmgr {
// Returns the group that a global class symbol refers to; null when it can't be loaded.
ob_group* group_of_symbol(COB_THIS* session, ob_group* group, std::uint32_t symbol);
// Finds what a global symbol refers to, the first time by a search. Returns 1, or the status of the search.
std::uint32_t target_of_symbol(COB_THIS* session, ob_group* group, std::uint32_t symbol,
                               ob_glbsym_entry* found);
}  // namespace objmgr
OV_EXPORT ob_class_hndl ob_classhndl_indirect(COB_THIS* session, ob_class_hndl handle);
OV_EXPORT ob_class_hndl ob_class_declare(COB_THIS* session, std::uint16_t group_id, const char16_t* name,
                                         ob_class_id ancestor, ob_class_id outer);
OV_EXPORT ob_class_hndl ob_class_declare_inh(COB_THIS* session, std::uint16_t group_id, const char16_t* name,
                                             ob_class_hndl ancestor, ob_class_id outer);
OV_EXPORT ob_class_hndl ob_class_reference(COB_THIS* session, std::uint16_t group_id, const char16_t* name);
OV_EXPORT ob_flag ob_class_rename(COB_THIS* session, ob_class_hndl handle, const char16_t* new_name);
OV_EXPORT void ob_class_delete(COB_THIS* session, ob_class_hndl handle);
OV_EXPORT void ob_class_delete_and_withinclass(COB_THIS* session, ob_class_hndl handle,
                                               std::uint16_t ancestor_type);
OV_EXPORT ob_class_hndl ob_get_parent_class(COB_THIS* session, ob_class_hndl handle);
OV_EXPORT ob_class_hndl ob_get_within_class(COB_THIS* session, ob_class_hndl handle);
OV_EXPORT ob_class_id ob_get_primary_class(COB_THIS* session, ob_group** group, ob_class_id class_id);
OV_EXPORT ob_class_hndl ob_get_sec_class_ancestor(COB_THIS* session, ob_class_hndl handle);
OV_EXPORT ob_flag ob_is_inh_from_user_class(COB_THIS* session, ob_class_hndl handle);
OV_EXPORT ob_flag ob_is_class_inherited(COB_THIS* session, ob_class_hndl handle);
OV_EXPORT const char16_t* ob_class_name(COB_THIS* session, ob_class_hndl handle);
OV_EXPORT const char16_t* ob_class_name_not_indirect(COB_THIS* session, ob_class_hndl handle);
OV_EXPORT const char16_t* ob_get_type_name(COB_THIS* session, const value_record* value);
// Callers don't free the name, which lies in a group's pools or in the session's heap.
OV_EXPORT const char16_t* ob_get_full_qualified_typename(COB_THIS* session, std::uint16_t group_id,
                                                         ob_class_id class_id);
OV_EXPORT OB_RUNTIME_CLASS* ob_get_system_func_class(COB_THIS* session);
OV_EXPORT OB_RUNTIME_CLASS* ob_get_global_func_class(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                                     std::uint16_t module_index);
OV_EXPORT std::uint16_t ob_update_glob_class_instflag(COB_THIS* session, ob_group* group,
                                                      ob_class_id class_id, std::uint32_t flag);
OV_EXPORT void ob_update_class_ref(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                   std::uint16_t level, std::uint16_t flag);
ob_flag ob_type_matches_filter(COB_THIS* session, ob_group* group, std::uint16_t type, ob_group* wanted_group,
                               std::uint16_t wanted_type);

// How the search for a class by name ended. The functions look from a group's point of view. `level` says
// what the class is needed for: 0 as an ancestor, 2 as a type.
enum class_lookup_status : std::uint32_t {
    class_found = 0,
    class_without_group = 1,
    class_not_found = 2,
    class_not_recorded = 3
};
OV_EXPORT ob_class_id ob_get_local_class(COB_THIS* session, ob_group* group, const char16_t* name,
                                         std::uint16_t level, std::uint32_t* status);
OV_EXPORT ob_class_hndl ob_get_class_from_name(COB_THIS* session, const char16_t* name,
                                               std::uint32_t* enumeration);
OV_EXPORT ob_class_id ob_find_type_by_name(COB_THIS* session, ob_group* group, const char16_t* name);
OV_EXPORT ob_class_id ob_decl_indirect_sec_class(COB_THIS* session, ob_group* group, const char16_t* outer,
                                                 const char16_t* nested, std::uint32_t* status);
OV_EXPORT ob_class_id ob_promote_class(COB_THIS* session, ob_group* source, ob_class_id class_there,
                                       ob_group* target, shr_list* enclosing, std::uint32_t* status);

OV_EXPORT ob_flag ob_is_an_ancestor(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                    ob_group* other_group, ob_class_id other, std::uint32_t* status);
ob_flag ob_is_an_ancestor_excl(COB_THIS* session, ob_group* group, ob_class_id class_id,
                               ob_group* other_group, ob_class_id other, std::uint32_t* status);
OV_EXPORT ob_flag ob_is_class_descendant(COB_THIS* session, ob_class_hndl ancestor, ob_class_hndl descendant);
// Returns 1 when the first class is the second or its ancestor, 2 the other way round, 0 for unrelated
// classes; a negative number when both autoinstantiate.
OV_EXPORT std::int32_t ob_find_type_ancestor(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                             ob_group* other_group, ob_class_id other);
std::int32_t ob_compare_class_relation(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                       ob_group* other_group, ob_class_id other);
ob_class_id ob_find_sec_class_in_ancestors(COB_THIS* session, ob_group** group, ob_class_id class_id,
                                           ob_group* other_group, ob_class_id other);
OV_EXPORT ob_class_id ob_get_ancestor_system_class(COB_THIS* session, ob_group** group, ob_class_id class_id);
OV_EXPORT ob_flag ob_is_ancestor_newer(COB_THIS* session, ob_group* group, ob_class_id class_id);
std::uint32_t ob_type_declare_vtab(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                   ob_class_id ancestor, std::uint32_t* error);
std::uint32_t ob_set_inherited_field_types(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                           ob_class_id ancestor);
std::uint32_t ob_set_inherited_struct_types(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                            ob_class_id ancestor);
std::uint32_t ob_set_inherited_type_by_name(COB_THIS* session, const char16_t* name, ob_group* group,
                                            ob_class_id class_id);
ob_class_id ob_declare_actual_inherited_class(COB_THIS* session, ob_group* group, const char16_t* ancestor,
                                              const char16_t* name, ob_class_id outer, std::uint32_t* error);

// Groups are compiled on their own, so a class may be loaded beside an ancestor that has changed since.
enum class_problem_kind : std::uint32_t { missing_ancestor = 8, conflicting_ancestor = 9 };
struct ob_class_problem {
    class_problem_kind kind;
    const char16_t* group;  // the group that was checked
    const char16_t* other_group;
    const char16_t* class_name;
};
// Checks a class against its ancestors, each group once unless it has problems. 0 after a runtime error.
OV_EXPORT std::uint32_t ob_validate_class_reference(COB_THIS* session, ob_group* group, ob_class_id class_id);
// These return the problems in a block of the session's heap, null when there are none.
ob_class_problem* ob_check_class(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                 std::uint32_t* count);
OV_EXPORT ob_class_problem* ob_validate_class(COB_THIS* session, ob_class_hndl handle, std::uint32_t* count);
OV_EXPORT ob_flag ob_is_ancestor_class_modified(COB_THIS* session, ob_class_hndl handle);
OV_EXPORT void ob_rebuild_instance_image(COB_THIS* session, ob_class_hndl handle);
ob_flag ob_group_declares_class(const ob_group* group, const char16_t* name);

// Functions of indirect attributes. The first returns those of the class or its nearest ancestor that has
// any; the second gives the class new ones, and the class owns the array.
OV_EXPORT ob_indattr_item* ob_type_indattr_search(COB_THIS* session, ob_group* group, ob_class_id* class_id,
                                                  std::uint32_t* count);
OV_EXPORT ob_class_entry* ob_type_decl_indattr_funcs(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                                     ob_indattr_item* items, std::uint16_t count);

// Enumerations are declared item by item, then finished. An item without a value gets its place as value.
OV_EXPORT ob_flag ob_enum_entry_decl(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                     const char16_t* name, std::uint32_t value_given, std::uint16_t value);
OV_EXPORT void ob_enum_decl_process(COB_THIS* session, ob_group* group, ob_class_id class_id);
// Finds an item of any enumeration by name, in the group, then in the system classes.
OV_EXPORT ob_flag ob_enum_reference(COB_THIS* session, ob_group* group, const char16_t* name,
                                    std::int32_t* value, std::uint16_t* class_id, std::uint16_t* group_id);
struct ob_enum_item_info {
    const char16_t* name;
    std::int32_t value;
};
// Returns the items, sorted by name. The caller frees the array in the session's heap.
OV_EXPORT ob_enum_item_info* ob_get_type_enum_info(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                                   std::uint32_t* count);
OV_EXPORT ob_flag ob_is_type_enum(COB_THIS* session, ob_group* group, std::uint16_t type);
