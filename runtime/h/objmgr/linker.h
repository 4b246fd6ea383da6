// Resolving references between groups, reporting what can't be resolved, and queries on classes.
#pragma once

#include "objmgr/group.h"

// Find a global class through the library list; the second only finds descendants of a system class.
OV_EXPORT ob_class_hndl ob_global_reference(COB_THIS* session, const char16_t* name, std::uint16_t* group_id);
OV_EXPORT ob_class_hndl ob_global_reference_of_class(COB_THIS* session, const char16_t* name,
                                                     std::uint16_t* group_id, ob_class_id system_class);
OV_EXPORT const char16_t* ob_get_enum_item_name(COB_THIS* session, ob_group* group, std::uint16_t class_id,
                                                std::int16_t value);
OV_EXPORT ob_class_id ob_get_system_class(COB_THIS* session, ob_class_hndl handle);
OV_EXPORT ob_class_id ob_get_obinst_system_class(COB_THIS* session, OB_OBJECT* object);
// The caller frees the array in the session's heap; null when there are none.
ob_group_type* ob_get_classes_within_group(COB_THIS* session, std::uint16_t group_id,
                                           std::uint16_t wanted_type, std::uint32_t* count);
OV_EXPORT ob_index ob_get_vtable_id_from_proto_id(COB_THIS* session, ob_class_hndl handle,
                                                  std::uint16_t prototype);

// A library of the program that is being built.
struct OB_BUILD_LIBRARY {
    std::uint32_t is_separate;  // delivered as a library of its own
    const char16_t* path;
};
struct OB_BUILD_REQUEST {
    std::uint32_t machine_code;
    const char16_t* output;
    const char16_t* source_library;
    shr_list* libraries;
    std::uint32_t resource_options;
    std::uint32_t error;
    const char16_t* error_argument;
    std::uint32_t progress;
    const char16_t* progress_entry;
    const char16_t* progress_library;
    std::uint32_t (*report_progress)(OB_BUILD_REQUEST* request);
};
// The state of a session's linking.
struct ob_linking {
    std::uint32_t is_active;   // a project is being linked
    std::uint32_t is_full;     // the project is linked with all groups that it refers to
    std::uint32_t has_failed;  // a reference to another group could not be resolved
    std::uint32_t group_count;
    const OB_BUILD_REQUEST* request;  // what is being built
    shr_list* errors;
};
// 1 when the link ran to its end.
OV_EXPORT ob_flag ob_link_project(COB_THIS* session, std::uint16_t group_id);
void ob_clear_link_marks(COB_THIS* session);
// Link a group with all groups that it refers to, or its own references alone. Any status but 1 is a stop.
std::uint32_t ob_link_group(COB_THIS* session, ob_group* group);
std::uint32_t ob_link_group_refs(COB_THIS* session, ob_group* group);
std::uint32_t ob_link_reference(COB_THIS* session, ob_group* group, ob_glbsym_entry* reference);
ob_flag ob_is_separate_library(COB_THIS* session, const char16_t* library);
// Searches the libraries and stores what it finds in the reference.
std::uint32_t ob_resolve_indirect_reference(COB_THIS* session, ob_group* group, ob_glbsym_entry* reference);
// Extra arguments are UTF-16 texts. While a program runs, this raises a runtime error.
std::uint32_t ob_report_link_error(COB_THIS* session, std::uint32_t message, ob_group* group, ...);

OV_EXPORT ob_flag ob_search_shared_or_global_var(COB_THIS* session, std::uint32_t qualified, ob_group* group,
                                                 const char16_t* name, ob_index* index, std::uint32_t* kind,
                                                 char16_t** qualified_name);
// Deletes a routine. An event of the class itself stays, without a script; an inherited one is inherited
// again.
OV_EXPORT void ob_delete_routine(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot);
OV_EXPORT std::uint32_t ob_write_group_entries(COB_THIS* session, const char16_t* library,
                                               std::uint16_t group_id, std::uint32_t flag,
                                               const char16_t* comment);
// Readable listings in the session's text trace.
void ob_dump_group(COB_THIS* session, ob_group* group);
OV_EXPORT void ob_dump_routine(COB_THIS* session, ob_group* group, ob_class_entry* record,
                               ob_routine* routine, ob_pcode_blk* code, std::uint32_t category);
// Makes a symbol's name: letters, digits and "_" stay, in lower case.
void ob_sanitize_ov_name(COB_THIS* session, char16_t* output, std::uint32_t capacity, const char16_t* name);
