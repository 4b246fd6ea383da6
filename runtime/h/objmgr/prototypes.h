// Prototypes: what a class's functions and events look like, the tables that lead from a slot or an event
// token to the routine, and the search for the routine that fits a call.
//
// Prototypes are declared one by one into a table of the session, which then replaces those of the class.
// With them the class gets its virtual table: the slots of the ancestor, where a prototype that overrides
// takes the place of the other one, then a new slot for each that overrides nothing. So a slot means the same
// in all descendants. The event table leads from event tokens to slots.
//
// Names, arguments and signatures lie in the pools of the class's group; adding to a pool may move them.
#pragma once

#include <span>

#include "objmgr/arrays.h"
#include "objmgr/group.h"

struct ob_prototype_declaration {
    const char16_t* name;
    bool is_event = false;
    std::uint16_t return_type = 0;
    std::uint16_t module_index = no_index;
    const ob_prototype_argument* arguments = nullptr;
    std::uint32_t argument_count = 0;
    std::uint16_t kind = routine_script;
    const char16_t* external_name = nullptr;
    const char16_t* alias = nullptr;
    std::uint16_t kind3_value = no_index;
    std::uint16_t declaration_kind = 0;
    std::uint16_t access = access_public;
    bool returns_array = false;
    bool declared = false;
    std::uint16_t token = no_index;
    bool external_event = false;
    bool only_computes = false;
    const std::uint16_t* throws = nullptr;
    std::uint32_t throws_count = 0;
    std::uint16_t extra = 0;
};

enum proto_declaration_status : std::uint32_t {
    proto_declared = 0,
    proto_declared_before = 1,  // the index is that of the earlier declaration
    proto_refused = 2           // no room, or a type that the group can't express
};

// Adds a prototype to the session's table, and returns its index.
OV_EXPORT ob_index ob_type_proto_decl(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                      const ob_prototype_declaration* declaration, std::uint32_t* status);
// Codes of the return type and of each argument with its mode and bounds: "LRSI" gives a long for a string by
// reference and an integer. The caller frees the text.
OV_EXPORT char16_t* ob_build_proto_signature(COB_THIS* session, ob_group* group, const char16_t* name,
                                             std::uint16_t return_type,
                                             const ob_prototype_argument* arguments, std::uint32_t count);
// Gives the class the prototypes of the session's table. Returns what ob_build_proto_vtable returns.
OV_EXPORT std::uint32_t ob_type_process_protos(COB_THIS* session, ob_group* group, ob_class_id class_id);
// Copies the class's prototypes to the session's table, except one and, on demand, those of declaration kind
// 1.
OV_EXPORT std::uint32_t ob_type_reprocess_protos(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                                 const char16_t* except, std::uint32_t is_event,
                                                 const ob_prototype_argument* arguments, std::uint32_t count,
                                                 std::uint32_t leave_out_kind1);
// These change one prototype of a class; the others keep their order.
ob_index ob_type_proto_add(COB_THIS* session, ob_group* group, ob_class_id class_id,
                           const ob_prototype_declaration* declaration, std::uint32_t* status);
OV_EXPORT ob_index ob_type_proto_clone(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                       std::uint16_t slot, ob_group* target_group, ob_class_id target,
                                       std::uint32_t* status);
OV_EXPORT ob_flag ob_type_proto_delete(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                       std::uint16_t prototype);
// Change a prototype in the session's table. Return null when it has no such prototype.
OV_EXPORT ob_prototype* ob_update_proto_mod_id(COB_THIS* session, std::uint16_t prototype,
                                               std::uint16_t module_index);
OV_EXPORT ob_prototype* ob_update_proto_rout_id(COB_THIS* session, std::uint16_t prototype,
                                                std::uint16_t routine_id);
std::uint32_t ob_protolist_write(COB_THIS* session, ob_class_entry* record);
ob_flag ob_protolist_read(COB_THIS* session, ob_class_entry* record, shr_subpool subpool);

enum proto_names_kind : std::uint32_t { proto_functions = 0, proto_events = 1, proto_all = 2 };
struct ob_proto_name {
    std::uint16_t group_id;
    std::uint16_t class_id;
    std::uint16_t prototype;
    std::uint16_t slot;
    std::uint32_t is_event;
    const char16_t* name;
    const char16_t* class_name;
    std::uint32_t is_external;
    std::uint32_t is_rpc;
    std::uint16_t token;
    std::uint16_t return_type;
    const ob_prototype_argument* arguments;
    std::uint32_t argument_count;
};
// Return the prototypes of a class, inherited ones first. The caller frees the array in the session's heap.
// Status 1: the class is missing. The second function leaves out external functions of the class.
OV_EXPORT ob_proto_name* ob_get_type_proto_names(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                                 std::uint32_t kind, std::uint32_t with_ancestors,
                                                 std::uint32_t declared_only, std::uint32_t* count,
                                                 std::uint32_t* status);
OV_EXPORT ob_proto_name* ob_get_type_proto_names_for_ide(COB_THIS* session, ob_group* group,
                                                         ob_class_id class_id, std::uint32_t kind,
                                                         std::uint32_t with_ancestors,
                                                         std::uint32_t declared_only, std::uint32_t* count,
                                                         std::uint32_t* status);

// Builds the virtual table and the event table. Returns 1 for success.
OV_EXPORT std::uint32_t ob_build_proto_vtable(COB_THIS* session, ob_group* group, ob_class_entry* record);
// Lists the slots that a class implements itself: only these are stored. The list belongs to the record.
OV_EXPORT ob_vtable_override* ob_collect_own_vtable_entries(COB_THIS* session, ob_group* group,
                                                            ob_class_entry* record);
// Builds the virtual table from the slots that the class has stored, unless there is one.
std::uint32_t ob_load_class_vtable(COB_THIS* session, ob_group* group, ob_class_entry* record,
                                   bool free_overrides);
// Returns the prototype that implements the slot. Group and class become those that it belongs to.
OV_EXPORT ob_index ob_type_vtable_module_srch(COB_THIS* session, ob_group** group, ob_class_id* class_id,
                                              std::uint16_t slot);
// Returns the prototype that implements the slot. If that is a script without a declaration of its own,
// returns the one of the class that introduced the slot.
OV_EXPORT ob_prototype_slot* ob_get_prototype(COB_THIS* session, ob_group** group, ob_class_id* class_id,
                                              std::uint16_t slot);
// Returns 1 for an event, 0 for a function, 2 for none.
OV_EXPORT std::uint32_t ob_get_routine_type(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot);

// Events. Names may begin with "+", as they are stored. A system event is given by name (ovm_...), and its
// arguments are used when no others are given.
OV_EXPORT ob_index ob_new_event(COB_THIS* session, ob_class_hndl handle, const char16_t* name,
                                const char16_t* system_event, const char16_t* return_type,
                                std::uint32_t count, const std::uint16_t* modes, const char16_t* const* types,
                                const char16_t* const* names, const std::uint16_t* arrays,
                                std::uint32_t external);
ob_flag ob_delete_event(COB_THIS* session, ob_class_hndl handle, const char16_t* name);
// The token of the class or the nearest ancestor that has the event.
OV_EXPORT ob_index ob_get_event_token_id(COB_THIS* session, ob_class_hndl handle, const char16_t* name,
                                         std::uint16_t* slot);
// The slot that handles a token.
OV_EXPORT ob_index ob_get_event_id_from_token(COB_THIS* session, ob_class_hndl handle, std::uint16_t token);
// The slot; the handle becomes that of the highest class that has the event.
OV_EXPORT ob_index ob_find_first_event(COB_THIS* session, ob_class_hndl* handle, const char16_t* name);
// The module index in the nearest class that has a routine for the event.
OV_EXPORT ob_index ob_type_event_script_srch(COB_THIS* session, ob_group** group, ob_class_id* class_id,
                                             const char16_t* name, std::uint32_t* found);
OV_EXPORT const char16_t* ob_event_module_name(COB_THIS* session, ob_group* group, ob_class_entry* record,
                                               std::uint16_t module_index);
OV_EXPORT ob_flag ob_has_events(COB_THIS* session, ob_class_hndl handle);
// Whether the class itself has a routine with a source text, other than those for `create` and `destroy`.
OV_EXPORT ob_flag ob_has_scripts(COB_THIS* session, ob_class_hndl handle);
OV_EXPORT ob_index ob_get_routid_from_vtable_id(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot);
OV_EXPORT ob_flag ob_does_event_script_exist(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot);

// How a search ended.
enum proto_status : std::uint32_t {
    proto_found = 0,
    proto_no_name = 1,         // from ob_proto_overload_search: a pass mode differs
    proto_argument_count = 2,  // from ob_proto_overload_search: the return type differs
    proto_argument_type = 3,
    proto_not_accessible = 4,
    proto_not_by_reference = 5,  // the argument must be a variable
    proto_group_unusable = 6,
    proto_reference_type = 7,  // the argument must be a variable of another type
    proto_conflict = 8,        // an ancestor's function differs in the return type or the pass modes
    proto_reference_ancestor = 9,
    proto_ambiguous = 10
};
// Returns the more severe of two results.
OV_EXPORT std::uint32_t ob_proto_error_upgrade(COB_THIS* session, std::uint32_t current,
                                               std::uint32_t status);

// A return type that fits any.
inline constexpr std::uint16_t any_return_type = 0xFFFF;
// Whether an ancestor has the same function with another return type or other pass modes: proto_found when
// not.
OV_EXPORT std::uint32_t ob_proto_overload_search(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                                 const char16_t* name, std::uint32_t kind,
                                                 std::uint16_t return_type,
                                                 const ob_prototype_argument* arguments, std::uint32_t count);

// An argument of a call, for the search for the routine that fits the call best.
struct ob_given_argument {
    std::uint16_t type;
    std::uint16_t group_id;  // whose class numbers `type` uses; 65535 for simple types
    std::uint16_t flags;     // bit 0 array, bit 1 by reference
    std::uint32_t dimensions;
    const ob_array_bound* bounds;
};
struct ob_routine_search {
    ob_group* group;  // of the class that is searched
    ob_class_id class_id;
    const char16_t* name;  // may be qualified
    bool is_event = false;
    std::span<const ob_given_argument> arguments = {};
    std::uint32_t situation = 0;     // the caller's reference_situation
    bool refuses_conflicts = false;  // with a function of an ancestor, as a compiler does
    bool exact_bounds = true;
};
struct ob_found_routine {
    std::uint32_t status;  // a proto_status; the other members are only valid for proto_found
    ob_group* group;       // whose class has the routine
    ob_class_id class_id;
    std::uint16_t prototype;
    std::uint16_t slot;
    ob_prototype_slot* routine;
};
OV_EXPORT ob_flag ob_find_called_routine(COB_THIS* session, const ob_routine_search* search,
                                         ob_found_routine* found);
// ob_find_called_routine for hosts. Kind 1 means events; group and class become those of the routine.
OV_EXPORT ob_prototype_slot* ob_type_proto_search(
    COB_THIS* session, ob_group** group, ob_class_id* class_id, const char16_t* name, std::uint32_t kind,
    std::uint32_t situation, const ob_given_argument* const* arguments, std::uint32_t count,
    std::uint32_t* status, std::uint16_t* prototype, std::uint16_t* slot, std::uint32_t exact_bounds);
// Like ob_type_proto_search, but refuses conflicts with an ancestor's function. Returns the module index.
OV_EXPORT ob_index ob_type_proto_ref(COB_THIS* session, ob_group** group, ob_class_id* class_id,
                                     const char16_t* name, std::uint32_t kind, std::uint32_t situation,
                                     const ob_given_argument* const* arguments, std::uint32_t count,
                                     std::uint16_t* return_type, std::uint32_t* routine_kind,
                                     const char16_t** external_name, std::uint16_t* prototype,
                                     std::uint16_t* slot, std::uint32_t* status, std::uint32_t exact_bounds);
// The reference_situation of a class that names a member of the target; 0 when its group is missing.
OV_EXPORT std::uint32_t ob_get_proto_access_type(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                                 ob_group* target_group, ob_class_id target);

// Finds a routine by name and signature. An empty signature fits any.
OV_EXPORT ob_status ob_find_class_routine_by_signature(COB_THIS* session, ob_group** group,
                                                       ob_class_id* class_id, const char16_t* name,
                                                       const char16_t* signature, std::uint16_t* slot,
                                                       ob_group** routine_group,
                                                       ob_prototype_slot** prototype, std::uint32_t* status,
                                                       std::uint32_t public_only);
// The types are the caller's, to be freed with shr_delete.
OV_EXPORT ob_status ob_lookup_routine_by_name(COB_THIS* session, OB_OBJECT* object, const char16_t* name,
                                              std::uint16_t* slot, std::uint32_t* match_count,
                                              std::uint32_t* is_event, std::uint32_t* argument_count,
                                              std::uint16_t** argument_types, std::uint32_t* variable_list);
// Fails when several routines have the name.
OV_EXPORT ob_status ob_find_object_routine_by_name(OB_ILOCAL_SESSION* session, OB_OBJECT* object,
                                                   const char16_t* name, ob_group** group,
                                                   ob_prototype_slot** prototype, std::uint32_t public_only);

// What a name in an expression means, seen from a class.
enum symbol_kind : std::uint32_t {
    symbol_global_variable = 1,
    symbol_shared_variable = 2,
    symbol_field = 3,
    symbol_outer_field = 4
};
OV_EXPORT ob_flag ob_symbol_search(COB_THIS* session, ob_class_hndl handle, std::uint32_t qualified,
                                   const char16_t* name, std::uint32_t skip_variables,
                                   std::uint32_t from_ancestor, std::uint32_t* kind,
                                   std::uint32_t* is_constant);
// The qualified name is the caller's, to be freed in the session's heap.
OV_EXPORT ob_flag ob_symbol_search_extended(COB_THIS* session, ob_class_hndl handle, std::uint32_t qualified,
                                            const char16_t* name, std::uint32_t skip_variables,
                                            std::uint32_t from_ancestor, std::uint32_t* kind,
                                            std::uint32_t* is_constant, std::uint32_t* is_private,
                                            char16_t** qualified_name);

enum function_scope : std::uint32_t { system_function = 0, application_function = 1, global_function = 2 };
struct ob_funccall_info {
    char16_t* name;
    std::uint16_t* argument_types;
    std::uint32_t argument_count;
    std::uint16_t return_type;
    std::uint32_t module_index;
    std::uint32_t scope;
    char16_t* external_name;  // only for application functions
    std::uint16_t group_id;
    std::uint16_t class_id;
};
// The function that a call without an object means.
OV_EXPORT ob_funccall_info* ob_func_search(COB_THIS* session, const char16_t* name,
                                           const std::uint16_t* types, std::uint32_t count,
                                           std::uint32_t* status, std::uint16_t* return_type);
OV_EXPORT void ob_del_funccall_info(COB_THIS* session, ob_funccall_info* call);

// Texts and arguments that prototypes refer to.
namespace objmgr {

inline const char16_t* name_of(const ob_group* group, const ob_prototype& prototype) {
    return group->types->name_pool->text(prototype.name);
}
// Names of events are stored with a mark in front.
inline const char16_t* without_mark(const char16_t* event) { return event + (*event == u'+'); }
inline const char16_t* plain_name(const ob_group* group, const ob_prototype& prototype) {
    return name_of(group, prototype) + prototype.is_event();
}
inline const ob_prototype_argument* arguments_of(const ob_group* group, const ob_prototype& prototype) {
    if (prototype.argument_count() == 0) return nullptr;
    return reinterpret_cast<const ob_prototype_argument*>(
        group->types->prototype_pool->item(prototype.arguments));
}
// Null for an argument without bounds, as an unbounded array.
const ob_arraydef* bounds_of(const ob_group* group, const ob_prototype_argument& argument);

// Whether the event would run a script: one of the class or of an ancestor.
bool has_event_script(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot);

}  // namespace objmgr
