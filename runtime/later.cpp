// What parts of the runtime that are not built yet answer: each operation fails as its callers expect.
// A definition elsewhere takes the place of the one here; then the line goes.
#include "classes.h"
#include "conpool.h"
#include "glbsym.h"
#include "group.h"
#include "liblist.h"
#include "linker.h"
#include "loader.h"
#include "looksym.h"
#include "routlist.h"
#include "session.h"
#include "typedef.h"
#include "value.h"

// classes.h
[[gnu::weak]] std::uint32_t ob_class_indirect(COB_THIS*, ob_group**, ob_class_id*) { return 0; }
[[gnu::weak]] ob_class_hndl ob_classhndl_indirect(COB_THIS*, ob_class_hndl) { return no_class_handle; }
[[gnu::weak]] ob_class_hndl ob_class_declare(COB_THIS*, std::uint16_t, const char16_t*, ob_class_id,
                                             ob_class_id) {
    return no_class_handle;
}
[[gnu::weak]] ob_class_hndl ob_class_declare_inh(COB_THIS*, std::uint16_t, const char16_t*, ob_class_hndl,
                                                 ob_class_id) {
    return no_class_handle;
}
[[gnu::weak]] ob_class_hndl ob_class_reference(COB_THIS*, std::uint16_t, const char16_t*) {
    return no_class_handle;
}
[[gnu::weak]] ob_flag ob_class_rename(COB_THIS*, ob_class_hndl, const char16_t*) { return 0; }
[[gnu::weak]] void ob_class_delete(COB_THIS*, ob_class_hndl) {}
[[gnu::weak]] void ob_class_delete_and_withinclass(COB_THIS*, ob_class_hndl, std::uint16_t) {}
[[gnu::weak]] ob_class_hndl ob_get_parent_class(COB_THIS*, ob_class_hndl) { return no_class_handle; }
[[gnu::weak]] ob_class_hndl ob_get_within_class(COB_THIS*, ob_class_hndl) { return no_class_handle; }
[[gnu::weak]] ob_class_id ob_get_primary_class(COB_THIS*, ob_group**, ob_class_id) { return no_class; }
[[gnu::weak]] ob_class_hndl ob_get_sec_class_ancestor(COB_THIS*, ob_class_hndl) { return no_class_handle; }
[[gnu::weak]] ob_flag ob_is_inh_from_user_class(COB_THIS*, ob_class_hndl) { return 0; }
[[gnu::weak]] ob_flag ob_is_class_inherited(COB_THIS*, ob_class_hndl) { return 0; }
[[gnu::weak]] const char16_t* ob_class_name(COB_THIS*, ob_class_hndl) { return nullptr; }
[[gnu::weak]] const char16_t* ob_class_name_not_indirect(COB_THIS*, ob_class_hndl) { return nullptr; }
[[gnu::weak]] const char16_t* ob_get_type_name(COB_THIS*, const value_record*) { return nullptr; }
[[gnu::weak]] const char16_t* ob_get_full_qualified_typename(COB_THIS*, std::uint16_t, ob_class_id) {
    return nullptr;
}
[[gnu::weak]] OB_RUNTIME_CLASS* ob_get_system_func_class(COB_THIS*) { return nullptr; }
[[gnu::weak]] OB_RUNTIME_CLASS* ob_get_global_func_class(COB_THIS*, ob_group*, ob_class_id, std::uint16_t) {
    return nullptr;
}
[[gnu::weak]] std::uint16_t ob_update_glob_class_instflag(COB_THIS*, ob_group*, ob_class_id, std::uint32_t) {
    return 0;
}
[[gnu::weak]] void ob_update_class_ref(COB_THIS*, ob_group*, ob_class_id, std::uint16_t, std::uint16_t) {}
[[gnu::weak]] ob_flag ob_type_matches_filter(COB_THIS*, ob_group*, std::uint16_t, ob_group*, std::uint16_t) {
    return 0;
}
[[gnu::weak]] ob_class_id ob_get_local_class(COB_THIS*, ob_group*, const char16_t*, std::uint16_t,
                                             std::uint32_t*) {
    return no_class;
}
[[gnu::weak]] ob_class_id ob_add_external_class_ref(COB_THIS*, const char16_t*, ob_group*, std::uint16_t,
                                                    ob_class_id, std::uint16_t, std::uint32_t*) {
    return no_class;
}
[[gnu::weak]] ob_class_hndl ob_get_class_from_name(COB_THIS*, const char16_t*, std::uint32_t*) {
    return no_class_handle;
}
[[gnu::weak]] ob_class_id ob_find_type_by_name(COB_THIS*, ob_group*, const char16_t*) { return no_class; }
[[gnu::weak]] char16_t* ob_build_qual_sec_class_name(COB_THIS*, const char16_t*, const char16_t*) {
    return nullptr;
}
[[gnu::weak]] ob_class_id ob_decl_indirect_sec_class(COB_THIS*, ob_group*, const char16_t*, const char16_t*,
                                                     std::uint32_t*) {
    return no_class;
}
[[gnu::weak]] ob_class_id ob_promote_class(COB_THIS*, ob_group*, ob_class_id, ob_group*, shr_list*,
                                           std::uint32_t*) {
    return no_class;
}
[[gnu::weak]] ob_flag ob_is_an_ancestor(COB_THIS*, ob_group*, ob_class_id, ob_group*, ob_class_id,
                                        std::uint32_t*) {
    return 0;
}
[[gnu::weak]] ob_flag ob_is_an_ancestor_excl(COB_THIS*, ob_group*, ob_class_id, ob_group*, ob_class_id,
                                             std::uint32_t*) {
    return 0;
}
[[gnu::weak]] ob_class_id ob_find_ancestor_in_chain(COB_THIS*, ob_group**, const ob_class_entry*, ob_group*,
                                                    ob_class_id) {
    return no_class;
}
[[gnu::weak]] ob_flag ob_is_class_descendant(COB_THIS*, ob_class_hndl, ob_class_hndl) { return 0; }
[[gnu::weak]] std::int32_t ob_find_type_ancestor(COB_THIS*, ob_group*, ob_class_id, ob_group*, ob_class_id) {
    return 0;
}
[[gnu::weak]] std::int32_t ob_compare_class_relation(COB_THIS*, ob_group*, ob_class_id, ob_group*,
                                                     ob_class_id) {
    return 0;
}
[[gnu::weak]] ob_class_id ob_find_common_ancestor(COB_THIS*, ob_group*, ob_class_id, ob_group**,
                                                  ob_class_id) {
    return no_class;
}
[[gnu::weak]] ob_class_id ob_find_sec_class_in_ancestors(COB_THIS*, ob_group**, ob_class_id, ob_group*,
                                                         ob_class_id) {
    return no_class;
}
[[gnu::weak]] ob_class_id ob_get_ancestor_system_class(COB_THIS*, ob_group**, ob_class_id) {
    return no_class;
}
[[gnu::weak]] ob_flag ob_is_ancestor_newer(COB_THIS*, ob_group*, ob_class_id) { return 0; }
[[gnu::weak]] std::uint32_t ob_type_declare_vtab(COB_THIS*, ob_group*, ob_class_id, ob_class_id,
                                                 std::uint32_t*) {
    return 0;
}
[[gnu::weak]] std::uint32_t ob_set_inherited_field_types(COB_THIS*, ob_group*, ob_class_id, ob_class_id) {
    return 0;
}
[[gnu::weak]] std::uint32_t ob_set_inherited_struct_types(COB_THIS*, ob_group*, ob_class_id, ob_class_id) {
    return 0;
}
[[gnu::weak]] std::uint32_t ob_set_inherited_type_by_name(COB_THIS*, const char16_t*, ob_group*,
                                                          ob_class_id) {
    return 0;
}
[[gnu::weak]] ob_class_id ob_declare_actual_inherited_class(COB_THIS*, ob_group*, const char16_t*,
                                                            const char16_t*, ob_class_id, std::uint32_t*) {
    return no_class;
}
[[gnu::weak]] ob_flag ob_is_type_enum(COB_THIS*, ob_group*, std::uint16_t) { return 0; }

// conpool.h
[[gnu::weak]] ob_conpool* ob_init_conpool(COB_THIS*, std::uint32_t, shr_subpool) { return nullptr; }
[[gnu::weak]] std::uint32_t ob_add_const_data(COB_THIS*, ob_conpool*, const void*, std::uint16_t,
                                              std::uint32_t, std::uint32_t) {
    return 0;
}
[[gnu::weak]] void ob_del_conpool(COB_THIS*, ob_conpool*) {}
[[gnu::weak]] std::uint32_t ob_const_write(COB_THIS*, ob_conpool*) { return 0; }
[[gnu::weak]] ob_conpool* ob_const_read(COB_THIS*, std::uint32_t, shr_subpool, bool) { return nullptr; }
[[gnu::weak]] ob_conpool* ob_const_read_chg(COB_THIS*, std::uint32_t, shr_subpool) { return nullptr; }
[[gnu::weak]] ob_conpool* ob_old_const_read(COB_THIS*, std::uint32_t, shr_subpool) { return nullptr; }

// glbsym.h
[[gnu::weak]] ob_glbsym* ob_init_glbsym(COB_THIS*, std::uint32_t, shr_subpool) { return nullptr; }
[[gnu::weak]] void ob_del_glbsym(COB_THIS*, ob_glbsym*) {}
[[gnu::weak]] ob_index ob_glbsym_search(const ob_conpool*, const ob_glbsym*, const char16_t*, std::uint16_t,
                                        std::uint16_t) {
    return no_index;
}
[[gnu::weak]] ob_index ob_add_glbsym_var(COB_THIS*, ob_group*, const char16_t*, std::uint16_t, std::uint16_t,
                                         std::uint16_t) {
    return no_index;
}
[[gnu::weak]] ob_index ob_add_glbsym_func(COB_THIS*, ob_group*, const char16_t*, std::uint16_t, std::uint16_t,
                                          std::uint16_t) {
    return no_index;
}
[[gnu::weak]] ob_index ob_add_glbsym_class(COB_THIS*, ob_group*, const char16_t*, std::uint16_t,
                                           std::uint16_t, std::uint16_t, std::uint16_t, std::uint16_t) {
    return no_index;
}
[[gnu::weak]] void ob_update_glbsym_class_level(ob_glbsym*, ob_index, std::uint16_t, std::uint16_t) {}
[[gnu::weak]] ob_glbsym_entry* ob_glbsym_decl_search(COB_THIS*, ob_group*, const char16_t*, std::uint16_t) {
    return nullptr;
}
[[gnu::weak]] ob_glbsym_entry* ob_next_glbsym_decl(COB_THIS*, ob_glbsym*, std::uint16_t, std::uint32_t*) {
    return nullptr;
}
[[gnu::weak]] ob_glbsym_entry* ob_next_glbsym_ref(COB_THIS*, ob_glbsym*, std::uint32_t*) { return nullptr; }
[[gnu::weak]] ob_glbsym_entry* ob_glbsym_copy_entries(COB_THIS*, const ob_glbsym*, shr_subpool) {
    return nullptr;
}
[[gnu::weak]] ob_global_var_info* ob_collect_global_vars_of_type(COB_THIS*, ob_group*, std::uint16_t,
                                                                 std::uint32_t*) {
    return nullptr;
}
[[gnu::weak]] ob_class_hndl ob_global_reference_in_lib_search(COB_THIS*, const char16_t*, const char16_t*) {
    return no_class_handle;
}
[[gnu::weak]] std::uint32_t ob_glbsym_write(COB_THIS*, ob_glbsym*) { return 0; }
[[gnu::weak]] ob_glbsym* ob_glbsym_read(COB_THIS*, std::uint32_t, shr_subpool) { return nullptr; }
[[gnu::weak]] ob_glbsym* ob_old_glbsym_read(COB_THIS*, std::uint32_t, shr_subpool) { return nullptr; }

// group.h
[[gnu::weak]] ob_group* ob_group_read(COB_THIS*, std::uint32_t*, const char16_t*, const char16_t*,
                                      std::uint16_t) {
    return nullptr;
}
[[gnu::weak]] ob_group* ob_group_glbsym_read(COB_THIS*, std::uint32_t*) { return nullptr; }
[[gnu::weak]] std::uint32_t ob_group_write(COB_THIS*, ob_group*) { return 0; }
[[gnu::weak]] ob_group* ob_read_group_from_lib(COB_THIS*, const char16_t*, const char16_t*, std::uint16_t,
                                               std::uint32_t*) {
    return nullptr;
}
[[gnu::weak]] ob_group* ob_read_group_glbsym_from_lib(COB_THIS*, const char16_t*, const char16_t*,
                                                      std::uint32_t*) {
    return nullptr;
}
[[gnu::weak]] ob_group* ob_read_group_header(COB_THIS*, const char16_t*, const char16_t*, std::uint32_t*) {
    return nullptr;
}
[[gnu::weak]] void ob_io_stats_reset() {}
[[gnu::weak]] void ob_count_io(COB_THIS*, std::uint32_t, std::uint32_t) {}
[[gnu::weak]] void ob_io_stats_print(COB_THIS*) {}
[[gnu::weak]] ob_group* ob_create_group_structure(COB_THIS*, const char16_t*) { return nullptr; }
[[gnu::weak]] void ob_group_init(COB_THIS*) {}
[[gnu::weak]] std::uint32_t ob_group_get_next_index() { return 0; }
[[gnu::weak]] ob_group* ob_new_group(COB_THIS*, const char16_t*, const char16_t*, std::uint32_t,
                                     std::uint32_t) {
    return nullptr;
}
[[gnu::weak]] ob_group* ob_load_group_by_lib_entry(COB_THIS*, const char16_t*, const char16_t*, std::uint32_t,
                                                   std::uint32_t) {
    return nullptr;
}
[[gnu::weak]] ob_group* ob_get_group_by_lib_entry(COB_THIS*, const char16_t*, const char16_t*) {
    return nullptr;
}
[[gnu::weak]] ob_index ob_group_declare(COB_THIS*, const char16_t*, const char16_t*, std::uint16_t) {
    return no_index;
}
[[gnu::weak]] ob_index ob_group_reference(COB_THIS*, const char16_t*, const char16_t*, std::uint16_t) {
    return no_index;
}
[[gnu::weak]] ob_flag ob_load_appl_group(COB_THIS*) { return 0; }
[[gnu::weak]] ob_group* ob_group_data_srch(COB_THIS*, std::uint16_t) { return nullptr; }
[[gnu::weak]] ob_group* ob_open_group_id(COB_THIS*, std::uint16_t) { return nullptr; }
[[gnu::weak]] void ob_close_group(COB_THIS*) {}
[[gnu::weak]] void ob_close_typedef_group(COB_THIS*) {}
[[gnu::weak]] void ob_remove_group(COB_THIS*, ob_group*) {}
[[gnu::weak]] void ob_del_group_structure(COB_THIS*, ob_group*) {}
[[gnu::weak]] void ob_del_instance_image_ptrs(COB_THIS*, ob_group*) {}
[[gnu::weak]] void ob_destroy_group_instances(COB_THIS*, ob_group*) {}
[[gnu::weak]] void ob_restore_group(COB_THIS*, std::uint16_t) {}
[[gnu::weak]] ob_flag ob_open_typedef_group(COB_THIS*, const char16_t*, const char16_t*, std::uint32_t) {
    return 0;
}
[[gnu::weak]] ob_flag ob_share_typedef_group(COB_THIS*, COB_THIS*) { return 0; }
[[gnu::weak]] ob_flag ob_unshare_typedef_group(COB_THIS*) { return 0; }
[[gnu::weak]] void ob_complete_loaded_group(COB_THIS*, ob_group*, const char16_t*, const char16_t*,
                                            std::uint32_t) {}
[[gnu::weak]] std::uint32_t ob_refresh_group_if_ancestor_modified(COB_THIS*, ob_group*, bool) { return 0; }
[[gnu::weak]] void ob_release_group_table(COB_THIS*) {}
[[gnu::weak]] void ob_add_group_to_session_list(COB_THIS*, ob_group*) {}
[[gnu::weak]] void ob_release_session_groups(COB_THIS*, std::uint32_t) {}
[[gnu::weak]] ob_flag ob_lock_group(COB_THIS*, std::uint16_t, std::uint32_t) { return 0; }
[[gnu::weak]] ob_flag ob_lock_group_readwrite(COB_THIS*, std::uint16_t) { return 0; }
[[gnu::weak]] ob_flag ob_unlock_group(COB_THIS*, std::uint16_t) { return 0; }
[[gnu::weak]] ob_flag ob_unlock_group_readlock(COB_THIS*, std::uint16_t) { return 0; }
[[gnu::weak]] ob_flag ob_is_group_locked(COB_THIS*, std::uint16_t) { return 0; }
[[gnu::weak]] ob_flag ob_is_group_write_locked(COB_THIS*, std::uint16_t) { return 0; }
[[gnu::weak]] ob_flag ob_is_group_unlocked(COB_THIS*, std::uint16_t) { return 0; }
[[gnu::weak]] ob_flag ob_is_any_group_locked(COB_THIS*) { return 0; }
[[gnu::weak]] std::uint32_t ob_get_group_lock_count(COB_THIS*) { return 0; }
[[gnu::weak]] ob_flag ob_is_ancestor_locked(COB_THIS*, std::uint16_t, std::uint32_t) { return 0; }
[[gnu::weak]] ob_flag ob_is_descendent_locked(COB_THIS*, std::uint16_t, std::uint32_t) { return 0; }
[[gnu::weak]] void ob_clear_unlocked_groups(COB_THIS*) {}
[[gnu::weak]] void ob_clear_all_other_unlocked_groups(COB_THIS*, std::uint16_t) {}
[[gnu::weak]] void ob_reset_locked_groups(COB_THIS*) {}
[[gnu::weak]] ob_flag ob_init_locked_groups(COB_THIS*) { return 0; }
[[gnu::weak]] void ob_clear_group_slot(COB_THIS*, ob_group_slot*, std::uint16_t) {}
[[gnu::weak]] void ob_grow_group_table(COB_THIS*) {}
[[gnu::weak]] ob_index ob_find_group_id_in_lib(COB_THIS*, const char16_t*, const char16_t*) {
    return no_index;
}
[[gnu::weak]] ob_index ob_get_group_slot_for_entry(COB_THIS*, const char16_t*, const char16_t*) {
    return no_index;
}
[[gnu::weak]] ob_index ob_is_group_in_memory(COB_THIS*, const char16_t*, const char16_t*) { return no_index; }
[[gnu::weak]] ob_group* ob_find_loaded_group(COB_THIS*, const char16_t*, const char16_t*) { return nullptr; }
[[gnu::weak]] ob_group* ob_loader_find_group(COB_THIS*, const char16_t*) { return nullptr; }
[[gnu::weak]] const char16_t* ob_get_group_name(COB_THIS*, std::uint16_t) { return nullptr; }
[[gnu::weak]] char16_t* ob_get_group_full_name(COB_THIS*, std::uint16_t) { return nullptr; }
[[gnu::weak]] const char16_t* ob_get_group_lib(COB_THIS*, std::uint16_t) { return nullptr; }
[[gnu::weak]] shr_list* ob_get_groups_shlist(COB_THIS*) { return nullptr; }
[[gnu::weak]] void ob_delete_groups_shlist(COB_THIS*, shr_list*) {}
[[gnu::weak]] shr_list* ob_get_group_instlist_as_shlist(COB_THIS*, std::uint16_t) { return nullptr; }
[[gnu::weak]] void ob_delete_instlist_shlist(COB_THIS*, shr_list*) {}
[[gnu::weak]] void ob_touch_group_time(COB_THIS*, ob_group*) {}
[[gnu::weak]] void ob_copy_group_shrsym_data(COB_THIS*, ob_group*) {}

// liblist.h
[[gnu::weak]] std::int32_t ob_set_liblist(COB_THIS*, const char16_t* const*, std::uint32_t, std::uint32_t) {
    return 0;
}
[[gnu::weak]] std::int32_t ob_add_liblist(COB_THIS*, const char16_t* const*, std::uint32_t) { return 0; }
[[gnu::weak]] char16_t** ob_get_liblist(COB_THIS*, std::uint32_t*) { return nullptr; }
[[gnu::weak]] std::int32_t ob_validate_liblist(COB_THIS*, const char16_t* const*, std::uint32_t) { return 0; }
[[gnu::weak]] void ob_set_default_appl(COB_THIS*, const char16_t*, const char16_t*) {}
[[gnu::weak]] void ob_free_liblist_entry_lists(COB_THIS*) {}
[[gnu::weak]] ob_liblist_entry* ob_liblist_find_library(COB_THIS*, const char16_t*, shr_list*) {
    return nullptr;
}
[[gnu::weak]] ob_liblist_entry* ob_liblist_add_library(COB_THIS*, shr_list*, const char16_t*, std::uint32_t) {
    return nullptr;
}
[[gnu::weak]] void ob_liblist_remove_group_id(COB_THIS*, ob_liblist_entry*, std::uint16_t) {}
[[gnu::weak]] void ob_liblist_free_library(COB_THIS*, ob_liblist_entry*, ob_group_slot*) {}
[[gnu::weak]] void ob_liblist_free(COB_THIS*, shr_list*, ob_group_slot*) {}
[[gnu::weak]] shr_list* ob_liblist_create_default(COB_THIS*) { return nullptr; }
[[gnu::weak]] shr_list* ob_liblist_copy(COB_THIS*, shr_list*) { return nullptr; }
[[gnu::weak]] std::uint32_t ob_open_lib_for_read(COB_THIS*, const char16_t*) { return 0; }
[[gnu::weak]] std::uint32_t ob_open_lib_for_write(COB_THIS*, const char16_t*) { return 0; }
[[gnu::weak]] void ob_close_lib(COB_THIS*) {}
[[gnu::weak]] std::uint32_t ob_open_entry_for_read(COB_THIS*, const char16_t*) { return 0; }
[[gnu::weak]] std::uint32_t ob_open_entry_header_for_read(COB_THIS*, const char16_t*, void*) { return 0; }
[[gnu::weak]] std::uint32_t ob_open_entry_for_write(COB_THIS*, const char16_t*, const char16_t*) { return 0; }
[[gnu::weak]] void ob_close_entry(COB_THIS*) {}
[[gnu::weak]] ob_flag ob_lib_entry_delete(COB_THIS*, const char16_t*) { return 0; }
[[gnu::weak]] void* ob_read_entry(COB_THIS*, std::uint32_t, shr_subpool) { return nullptr; }
[[gnu::weak]] std::uint32_t ob_read_entry_into_buff(COB_THIS*, void*, std::uint32_t) { return 0; }
[[gnu::weak]] std::uint32_t ob_write(COB_THIS*, const void*, std::uint32_t) { return 0; }
[[gnu::weak]] std::uint32_t ob_read_entry_header(COB_THIS*, const char16_t*, const char16_t*, void*) {
    return 0;
}
[[gnu::weak]] ob_flag ob_delete_lib_entry_with_source(COB_THIS*, const char16_t*, const char16_t*) {
    return 0;
}
[[gnu::weak]] ob_flag ob_move_lib_entry_with_companions(COB_THIS*, const char16_t*, const char16_t*,
                                                        const char16_t*) {
    return 0;
}
[[gnu::weak]] char16_t* ob_get_source_entry_name(COB_THIS*, const char16_t*) { return nullptr; }
[[gnu::weak]] char16_t* ob_build_entry_pattern(COB_THIS*, std::uint16_t) { return nullptr; }
[[gnu::weak]] shr_list* ob_get_object_entries_of_lib(COB_THIS*, const char16_t*, bool, bool) {
    return nullptr;
}
[[gnu::weak]] char16_t** ob_get_objnames_of_class(COB_THIS*, std::uint16_t, std::uint32_t*) {
    return nullptr;
}
[[gnu::weak]] char16_t** ob_get_objnames_of_class_in_lib(COB_THIS*, std::uint16_t, std::uint32_t*,
                                                         const char16_t*) {
    return nullptr;
}
[[gnu::weak]] ob_flag ob_has_object_of_class(COB_THIS*, std::uint16_t) { return 0; }
[[gnu::weak]] ob_class_hndl* ob_get_obj_classhndls_of_class(COB_THIS*, std::uint16_t, std::uint32_t*) {
    return nullptr;
}
[[gnu::weak]] shr_list* ob_build_global_decl_hashes(COB_THIS*, shr_subpool) { return nullptr; }
[[gnu::weak]] ob_global_decl_entry* ob_find_global_decl_in_hashes(COB_THIS*, shr_list*, const char16_t*) {
    return nullptr;
}
[[gnu::weak]] void ob_free_global_decl_hashes(COB_THIS*, shr_list*) {}
[[gnu::weak]] void ob_free_entry_name_list(COB_THIS*, shr_list*) {}
[[gnu::weak]] std::uint32_t ob_distribute_source_blocks(COB_THIS*, ob_group*, char16_t**, const void*,
                                                        std::uint32_t) {
    return 0;
}
[[gnu::weak]] ob_index ob_global_decl_search(COB_THIS*, const char16_t*, std::uint16_t*) { return no_index; }
[[gnu::weak]] ob_index ob_global_func_decl_search(COB_THIS*, const char16_t*, std::uint16_t*,
                                                  std::uint16_t*) {
    return no_index;
}
[[gnu::weak]] ob_class_id ob_global_class_search(COB_THIS*, const char16_t*, std::uint16_t*) {
    return no_class;
}
[[gnu::weak]] const char16_t* ob_grp_srch_in_appl(COB_THIS*, const char16_t*) { return nullptr; }
[[gnu::weak]] ob_flag ob_is_a_system_class(COB_THIS*, const char16_t*) { return 0; }
[[gnu::weak]] ob_index ob_find_function_entry_in_lib(COB_THIS*, const char16_t*, const char16_t*,
                                                     std::uint16_t*, std::uint16_t*, std::uint32_t*) {
    return no_index;
}
[[gnu::weak]] ob_index ob_find_entry_in_liblist(COB_THIS*, ob_liblist_entry*, const char16_t*, std::uint16_t*,
                                                std::uint16_t*, std::uint16_t, std::uint32_t,
                                                std::uint32_t*) {
    return no_index;
}
[[gnu::weak]] ob_group* ob_get_appl_info(COB_THIS*, ob_class_id*) { return nullptr; }
[[gnu::weak]] char16_t** ob_get_global_func_names_in_lib(COB_THIS*, std::uint32_t*, const char16_t*) {
    return nullptr;
}
[[gnu::weak]] ob_global_var_info* ob_get_global_vars_of_class(COB_THIS*, std::uint16_t, std::uint32_t*) {
    return nullptr;
}

// linker.h
[[gnu::weak]] ob_class_hndl ob_global_reference(COB_THIS*, const char16_t*, std::uint16_t*) {
    return no_class_handle;
}
[[gnu::weak]] ob_class_hndl ob_global_reference_of_class(COB_THIS*, const char16_t*, std::uint16_t*,
                                                         ob_class_hndl) {
    return no_class_handle;
}
[[gnu::weak]] const char16_t* ob_get_enum_item_name(COB_THIS*, ob_group*, std::uint16_t, std::int16_t) {
    return nullptr;
}
[[gnu::weak]] ob_class_id ob_get_system_class(COB_THIS*, ob_class_hndl) { return no_class; }
[[gnu::weak]] ob_class_id ob_get_obinst_system_class(COB_THIS*, OB_OBJECT*) { return no_class; }
[[gnu::weak]] ob_group_type* ob_get_classes_within_group(COB_THIS*, std::uint16_t, std::uint16_t,
                                                         std::uint32_t*) {
    return nullptr;
}
[[gnu::weak]] ob_index ob_get_vtable_id_from_proto_id(COB_THIS*, ob_class_hndl, std::uint16_t) {
    return no_index;
}
[[gnu::weak]] std::uint32_t ob_resolve_indirect_reference(COB_THIS*, ob_group*, ob_glbsym_entry*) {
    return 0;
}
[[gnu::weak]] std::uint32_t ob_report_link_error(COB_THIS*, std::uint32_t, ob_group*, ...) { return 0; }
[[gnu::weak]] ob_flag ob_search_shared_or_global_var(COB_THIS*, std::uint32_t, ob_group*, const char16_t*,
                                                     ob_index*, std::uint32_t*, char16_t**) {
    return 0;
}
[[gnu::weak]] void ob_delete_routine(COB_THIS*, ob_class_hndl, std::uint16_t) {}
[[gnu::weak]] std::uint32_t ob_write_group_entries(COB_THIS*, const char16_t*, std::uint16_t, std::uint32_t,
                                                   const char16_t*) {
    return 0;
}
[[gnu::weak]] void ob_dump_group(COB_THIS*, ob_group*) {}
[[gnu::weak]] void ob_sanitize_ov_name(COB_THIS*, char16_t*, std::uint32_t, const char16_t*) {}
[[gnu::weak]] void ob_free_class_variable_defs(COB_THIS*, void*, std::uint32_t) {}
[[gnu::weak]] void ob_free_class_script_defs(COB_THIS*, void*, std::uint32_t) {}

// loader.h
[[gnu::weak]] void ob_enter_group_in_session(COB_THIS*, OB_GroupReference*, std::uint32_t, bool) {}
[[gnu::weak]] void ob_copy_shared_symbols(COB_THIS*, ob_group*, bool) {}
[[gnu::weak]] shr_heap* ob_group_heap() { return nullptr; }

// looksym.h
[[gnu::weak]] void ob_init_looksym(COB_THIS*, ob_looksym*, std::uint16_t, std::uint16_t, std::uint16_t,
                                   shr_subpool) {}
[[gnu::weak]] void ob_del_looksym(COB_THIS*, ob_looksym*) {}
[[gnu::weak]] void ob_reinit_looksym(COB_THIS*, ob_looksym*) {}
[[gnu::weak]] ob_index ob_looksym_declare(COB_THIS*, ob_looksym*, const char16_t*, std::uint32_t*) {
    return no_index;
}
[[gnu::weak]] ob_index ob_looksym_declare_routine(COB_THIS*, ob_looksym*, const char16_t*, std::uint32_t*) {
    return no_index;
}
[[gnu::weak]] ob_index ob_looksym_reference(COB_THIS*, ob_looksym*, const char16_t*) { return no_index; }
[[gnu::weak]] ob_index ob_looksym_next(COB_THIS*, ob_looksym*, const char16_t*, ob_index) { return no_index; }
[[gnu::weak]] ob_index ob_looksym_next_reference(COB_THIS*, ob_looksym*, const char16_t*) { return no_index; }
[[gnu::weak]] std::uint32_t ob_looksym_rename(COB_THIS*, ob_looksym*, ob_index, const char16_t*) { return 0; }
[[gnu::weak]] std::uint32_t ob_looksym_delete(COB_THIS*, ob_looksym*, ob_index) { return 0; }
[[gnu::weak]] std::uint32_t ob_looksym_delete_routine(COB_THIS*, ob_looksym*, ob_index) { return 0; }
[[gnu::weak]] std::uint32_t ob_looksym_delete_current(COB_THIS*, ob_looksym*, ob_index) { return 0; }
[[gnu::weak]] std::uint32_t ob_looksym_write(COB_THIS*, ob_looksym*) { return 0; }
[[gnu::weak]] std::uint32_t ob_looksym_read(COB_THIS*, ob_looksym*, shr_subpool) { return 0; }
[[gnu::weak]] void ob_looksym_free_values(COB_THIS*, ob_looksym*) {}
[[gnu::weak]] const char16_t* ob_looksym_keyfunc(const void*, const void*) { return nullptr; }
[[gnu::weak]] ob_symtab* ob_init_symtab(COB_THIS*, std::uint32_t, ob_conpool*, shr_subpool) {
    return nullptr;
}
[[gnu::weak]] void ob_del_symtab(COB_THIS*, ob_symtab*) {}
[[gnu::weak]] ob_symbol_node* ob_sym_declare(COB_THIS*, ob_symtab*, const char16_t*, std::uint32_t*) {
    return nullptr;
}
[[gnu::weak]] ob_symbol_node* ob_dup_sym_declare(COB_THIS*, ob_symtab*, const char16_t*, std::uint32_t*) {
    return nullptr;
}
[[gnu::weak]] ob_index ob_sym_reference(COB_THIS*, ob_symtab*, const char16_t*) { return no_index; }
[[gnu::weak]] ob_index ob_sym_next_reference(COB_THIS*, ob_symtab*, const char16_t*) { return no_index; }
[[gnu::weak]] void ob_sym_delete(COB_THIS*, ob_symtab*, const char16_t*) {}
[[gnu::weak]] void ob_sym_delete_dup(COB_THIS*, ob_symtab*, const char16_t*, ob_index) {}
[[gnu::weak]] void ob_sym_delete_current(COB_THIS*, ob_symtab*) {}
[[gnu::weak]] ob_symbol_node* ob_sym_rename(COB_THIS*, ob_symtab*, const char16_t*, const char16_t*,
                                            std::uint32_t*) {
    return nullptr;
}
[[gnu::weak]] void ob_sym_insert_node(COB_THIS*, ob_symtab*, std::uint32_t, ob_index) {}
[[gnu::weak]] ob_lookup* ob_init_lookup(COB_THIS*, std::uint32_t, ob_conpool*, ob_symtab*, shr_subpool) {
    return nullptr;
}
[[gnu::weak]] void ob_del_lookup(COB_THIS*, ob_lookup*) {}
[[gnu::weak]] ob_index ob_lookup_declare(COB_THIS*, ob_lookup*, const char16_t*, std::uint32_t*) {
    return no_index;
}
[[gnu::weak]] ob_index ob_dup_lookup_declare(COB_THIS*, ob_lookup*, const char16_t*, std::uint32_t*) {
    return no_index;
}
[[gnu::weak]] void ob_lookup_undeclare(ob_lookup*, ob_index) {}
[[gnu::weak]] std::uint32_t ob_lookup_rename(COB_THIS*, ob_lookup*, const char16_t*, const char16_t*) {
    return 0;
}
[[gnu::weak]] ob_lookup* ob_lookup_copy(COB_THIS*, const ob_lookup*, shr_subpool) { return nullptr; }
[[gnu::weak]] std::uint32_t ob_lookup_write(COB_THIS*, ob_lookup*) { return 0; }
[[gnu::weak]] ob_lookup* ob_lookup_read(COB_THIS*, std::uint32_t, shr_subpool) { return nullptr; }
[[gnu::weak]] ob_symtab* ob_build_symtab(COB_THIS*, std::uint32_t, ob_lookup*, ob_conpool*, shr_subpool) {
    return nullptr;
}
[[gnu::weak]] ob_index ob_var_declare(COB_THIS*, ob_looksym*, const char16_t*, std::uint16_t, std::uint16_t,
                                      std::uint16_t, std::uint32_t*) {
    return no_index;
}
[[gnu::weak]] ob_index ob_array_declare(COB_THIS*, ob_looksym*, const char16_t*, std::uint16_t, std::uint16_t,
                                        std::uint16_t, void*, std::uint32_t*) {
    return no_index;
}
[[gnu::weak]] ob_index ob_var_reference(COB_THIS*, ob_looksym*, const char16_t*, std::uint16_t*,
                                        std::uint16_t*) {
    return no_index;
}

// routlist.h
[[gnu::weak]] ob_routlist* ob_init_routlist(COB_THIS*, std::uint32_t, shr_subpool) { return nullptr; }
[[gnu::weak]] std::uint32_t ob_reserve_routines(COB_THIS*, ob_routlist*, std::uint32_t, shr_subpool) {
    return 0;
}
[[gnu::weak]] std::uint16_t ob_add_routine(COB_THIS*, ob_routlist*, std::uint32_t, std::uint16_t,
                                           shr_subpool) {
    return 0;
}
[[gnu::weak]] void ob_reuse_routine(COB_THIS*, ob_routlist*, std::uint16_t, std::uint16_t, shr_subpool,
                                    std::uint32_t) {}
[[gnu::weak]] void ob_del_routine(COB_THIS*, ob_routine*) {}
[[gnu::weak]] void ob_del_routlist(COB_THIS*, ob_routlist*) {}
[[gnu::weak]] ob_index ob_search_routlist(COB_THIS*, const ob_routlist*, std::uint16_t) { return no_index; }
[[gnu::weak]] std::uint32_t ob_routlist_write(COB_THIS*, ob_routlist*) { return 0; }
[[gnu::weak]] ob_routlist* ob_routlist_read(COB_THIS*, std::uint32_t, shr_subpool) { return nullptr; }
[[gnu::weak]] ob_pcode_blk* ob_init_pcode_blk(COB_THIS*, std::uint32_t, std::uint32_t, shr_subpool) {
    return nullptr;
}
[[gnu::weak]] void ob_del_pcode_blk(COB_THIS*, ob_pcode_blk*) {}
[[gnu::weak]] std::uint32_t ob_pcode_write(COB_THIS*, ob_pcode_blk*) { return 0; }
[[gnu::weak]] ob_pcode_blk* ob_pcode_read(COB_THIS*, std::uint32_t, std::uint32_t, shr_subpool) {
    return nullptr;
}
[[gnu::weak]] ob_flag ob_pcode_blk_empty(COB_THIS*, ob_pcode_blk*) { return 0; }
[[gnu::weak]] ob_flag ob_routlist_strip_pcode(COB_THIS*, ob_routlist*) { return 0; }
[[gnu::weak]] ob_flag ob_strip_group_pcode(COB_THIS*, ob_group*) { return 0; }
[[gnu::weak]] ob_routine* ob_routine_frame_copy(COB_THIS*, ob_group*, const ob_routine*, shr_subpool) {
    return nullptr;
}
[[gnu::weak]] void ob_routine_frame_free(COB_THIS*, ob_routine*) {}
[[gnu::weak]] void* ob_get_curr_routine_frame(COB_THIS*) { return nullptr; }

// session.h
[[gnu::weak]] COB_THIS* ob_mgr_init(shr_trace_context*, shr_heap*) { return nullptr; }
[[gnu::weak]] COB_THIS* ob_mgr_init_ex(shr_trace_context*, shr_heap*, const char16_t*) { return nullptr; }
[[gnu::weak]] COB_THIS* ob_create_session_context(shr_trace_context*, shr_heap*) { return nullptr; }
[[gnu::weak]] ob_status ob_runtime_create(COB_THIS*, COB_THIS**) { return status::fail; }
[[gnu::weak]] void ob_mgr_terminate(COB_THIS*) {}
[[gnu::weak]] void ob_mgr_restart(COB_THIS*) {}
[[gnu::weak]] std::uint32_t ob_get_mode(COB_THIS*) { return 0; }
[[gnu::weak]] std::uint32_t ob_set_mode(COB_THIS*, std::uint32_t) { return 0; }
[[gnu::weak]] void ob_set_runtime(COB_THIS*, std::uint32_t) {}
[[gnu::weak]] std::uint32_t ob_run_start_prepare(COB_THIS*) { return 0; }
[[gnu::weak]] void ob_run_stop_cleanup(COB_THIS*) {}
[[gnu::weak]] void ob_enter_critical_section(COB_THIS*) {}
[[gnu::weak]] void ob_leave_critical_section(COB_THIS*) {}
[[gnu::weak]] char16_t* ob_alloc_string(COB_THIS*, std::uint32_t) { return nullptr; }
[[gnu::weak]] ob_blob* ob_alloc_blob(COB_THIS*, std::uint32_t) { return nullptr; }
[[gnu::weak]] struct shr_dec* ob_alloc_dec(COB_THIS*) { return nullptr; }
[[gnu::weak]] double* ob_alloc_double(COB_THIS*) { return nullptr; }
[[gnu::weak]] std::int64_t* ob_alloc_longlong(COB_THIS*) { return nullptr; }
[[gnu::weak]] struct shr_datetime* ob_alloc_time(COB_THIS*) { return nullptr; }
[[gnu::weak]] char16_t* ob_realloc_string(COB_THIS*, char16_t*, std::uint32_t) { return nullptr; }
[[gnu::weak]] ob_blob* ob_realloc_blob(COB_THIS*, ob_blob*, std::uint32_t) { return nullptr; }
[[gnu::weak]] char16_t* ob_dup_string(COB_THIS*, const char16_t*) { return nullptr; }
[[gnu::weak]] ob_blob* ob_dup_blob(COB_THIS*, const ob_blob*) { return nullptr; }
[[gnu::weak]] struct shr_dec* ob_dup_dec(COB_THIS*, const struct shr_dec*) { return nullptr; }
[[gnu::weak]] double* ob_dup_double(COB_THIS*, const double*) { return nullptr; }
[[gnu::weak]] std::int64_t* ob_dup_longlong(COB_THIS*, const std::int64_t*) { return nullptr; }
[[gnu::weak]] struct shr_datetime* ob_dup_time(COB_THIS*, const struct shr_datetime*) { return nullptr; }
[[gnu::weak]] void ob_free_value(COB_THIS*, void*) {}
[[gnu::weak]] void ob_free_memory(COB_THIS*, void*) {}
[[gnu::weak]] ob_blob* ob_alloc_blob_in_subpool(COB_THIS*, std::uint32_t, shr_subpool) { return nullptr; }
[[gnu::weak]] void* ob_realloc_in_subpool(COB_THIS*, void*, std::uint32_t, shr_subpool) { return nullptr; }
[[gnu::weak]] ob_blob* ob_realloc_blob_in_subpool(COB_THIS*, ob_blob*, std::uint32_t, shr_subpool) {
    return nullptr;
}
[[gnu::weak]] char16_t* ob_dup_string_in_subpool(COB_THIS*, const char16_t*, shr_subpool) { return nullptr; }
[[gnu::weak]] char16_t* ob_dup_string_traced(COB_THIS*, const char16_t*, shr_subpool) { return nullptr; }
[[gnu::weak]] ob_blob* ob_dup_blob_in_subpool(COB_THIS*, const ob_blob*, shr_subpool) { return nullptr; }
[[gnu::weak]] char16_t* ob_dup_string_new(const char16_t*) { return nullptr; }
[[gnu::weak]] shr_subpool ob_get_subpool(COB_THIS*) { return 0; }
[[gnu::weak]] void ob_free_subpool(COB_THIS*, shr_subpool) {}
[[gnu::weak]] void* obAllocDebug(COB_THIS*, void*, std::uint32_t, shr_subpool) { return nullptr; }
[[gnu::weak]] void obFreeDebug(COB_THIS*, void*) {}
[[gnu::weak]] shr_list* ob_get_link_error_list(COB_THIS*) { return nullptr; }
[[gnu::weak]] void ob_free_link_error_list(COB_THIS*) {}
[[gnu::weak]] void ob_check_for_locked_menu(COB_THIS*) {}
[[gnu::weak]] COB_THIS* rt_get_current_this() { return nullptr; }
[[gnu::weak]] std::uint32_t rt_set_current_this(COB_THIS*) { return 0; }
[[gnu::weak]] std::uint32_t rt_is_running_exe() { return 0; }
[[gnu::weak]] void* rt_get_current_task_info(std::uint32_t) { return nullptr; }
[[gnu::weak]] std::uint32_t rt_set_current_task_info(std::uint32_t, void*) { return 0; }
[[gnu::weak]] std::uint32_t rt_add_task(COB_THIS*) { return 0; }
[[gnu::weak]] std::uint32_t rt_move_thread(COB_THIS*) { return 0; }
[[gnu::weak]] void rt_clear_thread() {}
[[gnu::weak]] std::uint32_t rt_free_task() { return 0; }
[[gnu::weak]] std::uint32_t rt_get_free_task_slot() { return 0; }

// typedef.h
[[gnu::weak]] ob_typedef* ob_init_typedef(COB_THIS*, std::uint32_t, std::uint32_t, shr_subpool) {
    return nullptr;
}
[[gnu::weak]] std::uint32_t ob_add_type_descript(COB_THIS*, ob_group*, std::uint16_t, ob_class_id) {
    return 0;
}
[[gnu::weak]] void ob_del_type_descript(COB_THIS*, ob_typedef*, std::uint32_t) {}
[[gnu::weak]] void ob_del_typedef(COB_THIS*, ob_typedef*) {}
[[gnu::weak]] ob_class_id ob_type_declare(COB_THIS*, ob_group*, const char16_t*, std::uint16_t, std::uint16_t,
                                          ob_class_id, ob_class_id, std::uint32_t, std::uint32_t*) {
    return no_class;
}
[[gnu::weak]] ob_class_id ob_type_declare_class(COB_THIS*, ob_group*, const char16_t*, std::uint16_t,
                                                std::uint16_t, ob_class_id, ob_class_id, std::uint32_t,
                                                std::uint32_t*) {
    return no_class;
}
[[gnu::weak]] ob_class_id ob_inherited_type_declare(COB_THIS*, ob_group*, const char16_t*, std::uint16_t,
                                                    ob_class_id, ob_class_id, std::uint32_t*) {
    return no_class;
}
[[gnu::weak]] ob_class_id ob_indirect_type_declare(COB_THIS*, ob_group*, const char16_t*, ob_index,
                                                   std::uint32_t*) {
    return no_class;
}
[[gnu::weak]] ob_class_entry* ob_get_class_entry(COB_THIS*, ob_group**, ob_class_id) { return nullptr; }
[[gnu::weak]] ob_class_id ob_type_reference(COB_THIS*, ob_group*, const char16_t*) { return no_class; }
[[gnu::weak]] ob_class_id ob_type_reference_in_ancestry(COB_THIS*, ob_group**, ob_class_id, const char16_t*) {
    return no_class;
}
[[gnu::weak]] ob_flag ob_is_class_indirect(COB_THIS*, ob_group*, ob_class_id) { return 0; }
[[gnu::weak]] ob_class_id ob_get_nested_class(COB_THIS*, ob_group*, ob_class_id) { return no_class; }
[[gnu::weak]] ob_routine* ob_fetch_routine(ob_class_entry*, std::uint16_t, std::uint32_t*) { return nullptr; }
[[gnu::weak]] std::uint64_t ob_get_func_vtable_entry(OB_OBJECT*, std::uint32_t) { return 0; }
[[gnu::weak]] OB_RUNTIME_CLASS* ob_get_runtime_class(COB_THIS*, ob_group*, ob_class_id) { return nullptr; }
[[gnu::weak]] const char16_t* ob_get_first_type(COB_THIS*, ob_group*, ob_class_id*, std::uint16_t*) {
    return nullptr;
}
[[gnu::weak]] const char16_t* ob_get_next_type(COB_THIS*, ob_class_id*, std::uint16_t*) { return nullptr; }
[[gnu::weak]] ob_group_type* ob_list_group_types(COB_THIS*, ob_group*, std::uint32_t*) { return nullptr; }
[[gnu::weak]] char16_t* ob_get_pure_type_name(COB_THIS*, const char16_t*) { return nullptr; }
[[gnu::weak]] ob_flag ob_type_rename(COB_THIS*, ob_group*, ob_class_id, const char16_t*) { return 0; }
[[gnu::weak]] void ob_type_delete(COB_THIS*, ob_group*, ob_class_id) {}
[[gnu::weak]] void ob_set_class_source(COB_THIS*, ob_group*, ob_class_id, char16_t*, std::uint32_t) {}
[[gnu::weak]] char16_t* ob_get_class_source(COB_THIS*, ob_group*, ob_class_id, std::uint32_t*) {
    return nullptr;
}
[[gnu::weak]] void ob_type_decl_process(COB_THIS*, ob_group*, ob_class_id) {}
[[gnu::weak]] void ob_type_init_process(COB_THIS*, ob_group*, ob_class_id, std::uint32_t) {}
[[gnu::weak]] void ob_free_group_reflection_caches(COB_THIS*, ob_group*) {}
[[gnu::weak]] void ob_sort_names(COB_THIS*, const ob_conpool*, void*, std::uint32_t, std::uint32_t) {}
[[gnu::weak]] ob_typedef* ob_typedef_read(COB_THIS*, std::uint32_t, ob_group*, shr_subpool) {
    return nullptr;
}
[[gnu::weak]] std::uint32_t ob_typedef_write(COB_THIS*, ob_typedef*) { return 0; }
[[gnu::weak]] std::uint32_t ob_build_typedef_tables(COB_THIS*, ob_group*) { return 0; }
[[gnu::weak]] std::uint32_t ob_resolve_inherited_type(COB_THIS*, ob_group*, ob_class_entry*) { return 0; }

// value.h
[[gnu::weak]] void* ot_get_valptr(COB_THIS*, const value_record*) { return nullptr; }
[[gnu::weak]] void* ot_get_group_valptr(COB_THIS*, const value_record*, std::uint16_t) { return nullptr; }
[[gnu::weak]] void ot_init_data_node(COB_THIS*, value_record*, std::uint16_t, std::uint16_t) {}
[[gnu::weak]] std::uint16_t ot_flags_for_type(COB_THIS*, std::uint32_t) { return 0; }
[[gnu::weak]] void ot_init_value_of_type(COB_THIS*, value_record*, std::uint16_t) {}
[[gnu::weak]] std::uint32_t ot_value_cell_size(COB_THIS*, const value_record*, ob_group*) { return 0; }
[[gnu::weak]] void ot_free_val_ptr(COB_THIS*, value_record*) {}
[[gnu::weak]] void ot_free_out_node(COB_THIS*, value_record*) {}
[[gnu::weak]] std::uint16_t ot_type_srch(const char16_t*) { return 0; }
[[gnu::weak]] std::uint16_t ot_type_attr(std::uint16_t) { return 0; }
[[gnu::weak]] std::uint16_t ot_type_loc(COB_THIS*, const value_record*) { return 0; }
[[gnu::weak]] const char16_t* ot_get_class_name(COB_THIS*, ob_group*, std::uint16_t) { return nullptr; }
[[gnu::weak]] std::uint16_t ot_storage_kind_for_type(COB_THIS*, ob_group*, std::uint16_t) { return 0; }
[[gnu::weak]] void ot_init_expr_stack(COB_THIS*) {}
[[gnu::weak]] void ot_free_expr_stack(COB_THIS*) {}
[[gnu::weak]] void* ot_realloc_extcall_block(COB_THIS*, void*, std::uint32_t, std::uint64_t) {
    return nullptr;
}
[[gnu::weak]] void ot_free_extcall_block(COB_THIS*, void*) {}
