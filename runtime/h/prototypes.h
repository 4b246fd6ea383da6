// Prototypes: what a class's functions and events look like, the tables that lead from a slot or an event
// token to the routine, and the search for the routine that fits a call.
#pragma once

#include "arrays.h"
#include "group.h"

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
    bool flag = false;
    bool declared = false;
    std::uint16_t token = no_index;
    bool external_event = false;
    const std::uint16_t* throws = nullptr;
    std::uint32_t throws_count = 0;
    std::uint16_t extra = 0;
};

// Prototypes are declared one by one into the session's scratch table, which then replaces those of the
// class.
ob_index ob_type_proto_decl(COB_THIS* session, ob_group* group, ob_class_id class_id,
                            const ob_prototype_declaration* declaration, std::uint32_t* status);
ob_flag ob_create_proto_args(COB_THIS* session, ob_class_hndl handle, const char16_t* return_type,
                             std::uint32_t count, const std::uint16_t* modes, const char16_t* const* types,
                             const char16_t* const* names, const std::uint16_t* arrays, std::uint16_t* type,
                             ob_prototype_argument** arguments);
ob_flag ob_create_proto_throws_list(COB_THIS* session, ob_class_hndl handle, std::uint32_t count,
                                    const char16_t* const* classes, std::uint16_t** list);
char16_t* ob_build_proto_signature(COB_THIS* session, ob_group* group, const char16_t* name,
                                   std::uint16_t return_type, const ob_prototype_argument* arguments,
                                   std::uint32_t count);
std::uint32_t ob_type_process_protos(COB_THIS* session, ob_group* group, ob_class_id class_id);
std::uint32_t ob_type_reprocess_protos(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                       const char16_t* except, std::uint32_t is_event,
                                       const ob_prototype_argument* arguments, std::uint32_t count,
                                       std::uint32_t leave_out_kind1);
ob_index ob_type_proto_add(COB_THIS* session, ob_group* group, ob_class_id class_id,
                           const ob_prototype_declaration* declaration, std::uint32_t* status);
ob_index ob_type_proto_clone(COB_THIS* session, ob_group* group, ob_class_id class_id, std::uint16_t slot,
                             ob_group* target_group, ob_class_id target, std::uint32_t* status);
ob_flag ob_type_proto_delete(COB_THIS* session, ob_group* group, ob_class_id class_id,
                             std::uint16_t prototype);
ob_prototype* ob_update_proto_mod_id(COB_THIS* session, std::uint16_t prototype, std::uint16_t module_index);
ob_prototype* ob_update_proto_rout_id(COB_THIS* session, std::uint16_t prototype, std::uint16_t routine_id);
std::uint32_t ob_protolist_write(COB_THIS* session, ob_class_entry* record);
ob_flag ob_protolist_read(COB_THIS* session, ob_class_entry* record, shr_subpool subpool);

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
OV_EXPORT ob_proto_name* ob_get_type_proto_names(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                                 std::uint32_t kind, std::uint32_t with_ancestors,
                                                 std::uint32_t declared_only, std::uint32_t* count,
                                                 std::uint32_t* status);
OV_EXPORT ob_proto_name* ob_get_type_proto_names_for_ide(COB_THIS* session, ob_group* group,
                                                         ob_class_id class_id, std::uint32_t kind,
                                                         std::uint32_t with_ancestors,
                                                         std::uint32_t declared_only, std::uint32_t* count,
                                                         std::uint32_t* status);

// Virtual table and event table.
std::uint32_t ob_build_proto_vtable(COB_THIS* session, ob_group* group, ob_class_entry* record);
ob_vtable_override* ob_collect_own_vtable_entries(COB_THIS* session, ob_group* group, ob_class_entry* record);
std::uint32_t ob_load_class_vtable(COB_THIS* session, ob_group* group, ob_class_entry* record,
                                   bool free_overrides);
OV_EXPORT ob_index ob_type_vtable_module_srch(COB_THIS* session, ob_group** group, ob_class_id* class_id,
                                              std::uint16_t slot);
OV_EXPORT ob_prototype_slot* ob_get_prototype(COB_THIS* session, ob_group** group, ob_class_id* class_id,
                                              std::uint16_t slot);
OV_EXPORT std::uint32_t ob_get_routine_type(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot);

// Events.
OV_EXPORT ob_index ob_get_event_token_id(COB_THIS* session, ob_class_hndl handle, const char16_t* name,
                                         std::uint16_t* slot);
OV_EXPORT ob_index ob_get_event_id_from_token(COB_THIS* session, ob_class_hndl handle, std::uint16_t token);
OV_EXPORT ob_index ob_find_first_event(COB_THIS* session, ob_class_hndl* handle, const char16_t* name);
OV_EXPORT ob_index ob_type_event_script_srch(COB_THIS* session, ob_group** group, ob_class_id* class_id,
                                             const char16_t* name, std::uint32_t* found);
OV_EXPORT const char16_t* ob_event_module_name(COB_THIS* session, ob_group* group, ob_class_entry* record,
                                               std::uint16_t index);
OV_EXPORT ob_flag ob_has_events(COB_THIS* session, ob_class_hndl handle);
OV_EXPORT ob_flag ob_has_scripts(COB_THIS* session, ob_class_hndl handle);
OV_EXPORT ob_index ob_get_routid_from_vtable_id(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot);
OV_EXPORT ob_flag ob_does_event_script_exist(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot);

// Search for the routine that fits a call.
struct ob_given_argument {
    std::uint16_t type;
    std::uint16_t group_id;
    std::uint16_t flags;  // bit 0 array, bit 1 by reference
    std::uint32_t dimensions;
    const ob_array_bound* bounds;
};

enum proto_status : std::uint32_t {
    proto_found = 0,
    proto_no_name = 1,
    proto_argument_count = 2,
    proto_argument_type = 3,
    proto_not_accessible = 4,
    proto_not_by_reference = 5,
    proto_group_unusable = 6,
    proto_reference_type = 7,
    proto_conflict = 8,
    proto_reference_ancestor = 9,
    proto_ambiguous = 10
};
std::uint32_t ob_proto_error_upgrade(COB_THIS* session, std::uint32_t current, std::uint32_t status);
OV_EXPORT ob_prototype_slot* ob_type_proto_search(
    COB_THIS* session, ob_group** group, ob_class_id* class_id, const char16_t* name, std::uint32_t kind,
    std::uint32_t situation, const ob_given_argument* const* arguments, std::uint32_t count,
    std::uint32_t* status, std::uint16_t* prototype, std::uint16_t* slot, std::uint32_t exact_bounds);
OV_EXPORT ob_index ob_type_proto_ref(COB_THIS* session, ob_group** group, ob_class_id* class_id,
                                     const char16_t* name, std::uint32_t kind, std::uint32_t situation,
                                     const ob_given_argument* const* arguments, std::uint32_t count,
                                     std::uint16_t* return_type, std::uint32_t* routine_kind,
                                     const char16_t** external_name, std::uint16_t* prototype,
                                     std::uint16_t* slot, std::uint32_t* status, std::uint32_t exact_bounds);
OV_EXPORT std::uint32_t ob_get_proto_access_type(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                                 ob_group* target_group, ob_class_id target);
