// Operations whose subsystems are not built yet. Each answers as it does when it fails or finds nothing.

#include "app.h"
#include "arrays.h"
#include "context.h"
#include "convert.h"
#include "editing.h"
#include "engine.h"
#include "fields.h"
#include "linker.h"
#include "loader.h"
#include "localsession.h"
#include "objects.h"
#include "ole.h"
#include "prototypes.h"
#include "reflection.h"
#include "variables.h"

// app.h
[[gnu::weak]] void FN_MailSetState(std::uint32_t) {}
[[gnu::weak]] void FN_AppReleaseResources(COB_THIS*) {}
[[gnu::weak]] bool shr_pretranslate_message(const MSG*) { return false; }
[[gnu::weak]] bool FN_TranslateAccelerators(FN_RTDATA*, const MSG*) { return false; }
[[gnu::weak]] std::uint32_t FN_TranslateExtraAccelerators(FN_RTDATA*, const MSG*) { return 0; }
[[gnu::weak]] bool FN_TranslateSheetAccelerators(FN_RTDATA*, const MSG*) { return false; }
[[gnu::weak]] bool FN_MouseMoveChanged(const MSG*) { return false; }
[[gnu::weak]] std::uint32_t FN_ProcessAttach(HMODULE) { return 0; }
[[gnu::weak]] std::uint32_t FN_ProcessDetach(std::uint32_t) { return 0; }

// arrays.h
[[gnu::weak]] ob_array* ob_init_array(COB_THIS*, const ob_arraydef*, ob_group*, std::uint16_t,
                                      std::uint32_t) {
    return nullptr;
}
[[gnu::weak]] void ob_init_array_field(COB_THIS*, value_record*, std::uint16_t) {}
[[gnu::weak]] void ot_free_array(COB_THIS*, value_record*) {}

// context.h
[[gnu::weak]] OB_CONTEXT* ob_create_context() { return nullptr; }

// convert.h
[[gnu::weak]] void ot_init_value_storage(COB_THIS*, ob_group*, value_record*) {}

// editing.h
[[gnu::weak]] std::uint32_t ob_compile_entry_ok(COB_THIS*, const char16_t*, const char16_t*, ob_group*,
                                                std::uint32_t*) {
    return 0;
}

// engine.h
[[gnu::weak]] void rt_hit_level_0(COB_THIS*) {}
[[gnu::weak]] COB_THIS* rt_init(COB_THIS* session, shr_heap*) { return session; }
[[gnu::weak]] std::uint32_t rt_start_run(COB_THIS*) { return 0; }
[[gnu::weak]] std::uint32_t rt_stop_run(COB_THIS*) { return 0; }
[[gnu::weak]] void ot_free_loaded_dlls(COB_THIS*) {}
[[gnu::weak]] HMODULE ot_get_dll_handle(COB_THIS*, const char16_t*, std::uint32_t*) { return 0; }
[[gnu::weak]] std::uint32_t rt_create_obinst(COB_THIS*, const char16_t*, OB_OBJECT**) { return 0; }

// fields.h
[[gnu::weak]] ob_index ob_type_field_decl(COB_THIS*, ob_group*, ob_class_id, const char16_t*, std::uint16_t,
                                          std::uint16_t, std::uint16_t, const ob_arraydef*, std::uint32_t*,
                                          std::uint32_t*) {
    return no_index;
}
[[gnu::weak]] std::uint32_t ob_type_field_add(COB_THIS*, ob_group*, ob_class_id, const char16_t*,
                                              std::uint16_t) {
    return 0;
}
[[gnu::weak]] void ob_type_field_delete(COB_THIS*, ob_group*, ob_class_id, const char16_t*) {}
[[gnu::weak]] ob_flag ob_type_field_rename(COB_THIS*, ob_group*, ob_class_id, const char16_t*,
                                           const char16_t*) {
    return 0;
}
[[gnu::weak]] ob_field_info* ob_get_type_field_info(COB_THIS*, ob_group*, ob_class_id, std::uint32_t*,
                                                    std::uint32_t*, std::uint32_t) {
    return nullptr;
}
[[gnu::weak]] void ob_set_field_init_value(COB_THIS*, ob_group*, ob_class_id, std::uint16_t, std::uint32_t) {}
[[gnu::weak]] value_record* ob_get_field_init_value(COB_THIS*, ob_group*, ob_class_id, std::uint16_t) {
    return nullptr;
}
[[gnu::weak]] std::uint32_t ob_build_instance_image(COB_THIS*, ob_group*, ob_class_id) { return 0; }

// linker.h
[[gnu::weak]] void ob_dump_group(COB_THIS*, ob_group*) {}
[[gnu::weak]] void ob_free_class_variable_defs(COB_THIS*, void*, std::uint32_t) {}
[[gnu::weak]] void ob_free_class_script_defs(COB_THIS*, void*, std::uint32_t) {}

// loader.h
[[gnu::weak]] ObHvppMgr* ob_create_extension_manager(shr_heap*) { return nullptr; }
[[gnu::weak]] void ob_free_extension_manager(ObHvppMgr*) {}
[[gnu::weak]] void ob_release_extension_group(ObHvppDll*, ob_group*) {}

// localsession.h
[[gnu::weak]] OB_ILOCAL_SESSION* ob_get_local_session(COB_THIS*) { return nullptr; }

// objects.h
[[gnu::weak]] std::uint32_t ob_get_obinst_class_id(COB_THIS*, OB_OBJECT*, ob_group**) { return 0; }
[[gnu::weak]] ob_flag ob_is_class_enum(COB_THIS*, ob_class_hndl) { return 0; }
[[gnu::weak]] void ob_update_back_reference(COB_THIS*, OB_OBJECT*, void*, void*) {}
[[gnu::weak]] void ob_clear_instance_ref(COB_THIS*, void*) {}
[[gnu::weak]] std::uint32_t ob_run_garbage_collection(COB_THIS*, std::uint32_t) { return 0; }

// ole.h
[[gnu::weak]] std::uint32_t OVROI_ProcessAttach(HMODULE) { return 0; }
[[gnu::weak]] void OVROI_ProcessDetach() {}
[[gnu::weak]] bool FN_OlePreTranslateMessage(COB_THIS*, const MSG*) { return false; }

// prototypes.h
[[gnu::weak]] ob_index ob_type_proto_decl(COB_THIS*, ob_group*, ob_class_id, const ob_prototype_declaration*,
                                          std::uint32_t*) {
    return no_index;
}
[[gnu::weak]] std::uint32_t ob_type_process_protos(COB_THIS*, ob_group*, ob_class_id) { return 0; }
[[gnu::weak]] ob_prototype* ob_update_proto_mod_id(COB_THIS*, std::uint16_t, std::uint16_t) {
    return nullptr;
}
[[gnu::weak]] ob_prototype* ob_update_proto_rout_id(COB_THIS*, std::uint16_t, std::uint16_t) {
    return nullptr;
}
[[gnu::weak]] std::uint32_t ob_build_proto_vtable(COB_THIS*, ob_group*, ob_class_entry*) { return 0; }
[[gnu::weak]] ob_vtable_override* ob_collect_own_vtable_entries(COB_THIS*, ob_group*, ob_class_entry*) {
    return nullptr;
}
[[gnu::weak]] std::uint32_t ob_load_class_vtable(COB_THIS*, ob_group*, ob_class_entry*, bool) { return 0; }

// reflection.h
[[gnu::weak]] void ob_free_reflection_sessions(COB_THIS*) {}

// variables.h
[[gnu::weak]] ob_index ob_rout_declare(COB_THIS*, ob_group*, ob_class_entry*, const char16_t*,
                                       const char16_t*, std::uint32_t, std::uint32_t, std::uint16_t,
                                       std::uint16_t, std::uint16_t*, shr_subpool, std::uint32_t,
                                       std::uint32_t*) {
    return no_index;
}
[[gnu::weak]] ob_index ob_shared_var_reference(COB_THIS*, ob_group*, const char16_t*, std::uint16_t*,
                                               value_record**) {
    return no_index;
}
[[gnu::weak]] void* ob_get_const(COB_THIS*, ob_group*, std::uint32_t) { return nullptr; }
[[gnu::weak]] void* ob_get_group_const(COB_THIS*, std::uint16_t, std::uint32_t) { return nullptr; }
[[gnu::weak]] std::uint32_t ob_func_indirect(COB_THIS*, ob_group**, ob_class_entry**, std::uint16_t*) {
    return 0;
}
[[gnu::weak]] void ob_init_group_vars(COB_THIS*, ob_group*) {}
