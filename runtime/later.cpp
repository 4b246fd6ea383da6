// Operations whose subsystems are not built yet. Each answers as it does when it fails or finds nothing.

#include "app.h"
#include "arrays.h"
#include "classes.h"
#include "context.h"
#include "engine.h"
#include "liblist.h"
#include "localsession.h"
#include "looksym.h"
#include "objects.h"
#include "ole.h"
#include "reflection.h"
#include "variables.h"

// The object manager.
void ob_free_liblist_entry_lists(COB_THIS*) {}
std::int32_t ob_set_liblist(COB_THIS*, const char16_t* const*, std::uint32_t, std::uint32_t) { return -2; }
char16_t** ob_get_liblist(COB_THIS*, std::uint32_t*) { return nullptr; }
void ob_liblist_free(COB_THIS*, shr_list*, ob_group_slot*) {}
ob_group* ob_get_appl_info(COB_THIS*, ob_class_id*) { return nullptr; }
void ob_group_init(COB_THIS*) {}
ob_group* ob_group_data_srch(COB_THIS*, std::uint16_t) { return nullptr; }
void ob_release_group_table(COB_THIS*) {}
ob_flag ob_share_typedef_group(COB_THIS*, COB_THIS*) { return 0; }
ob_flag ob_unshare_typedef_group(COB_THIS*) { return 0; }
void ob_grow_group_table(COB_THIS*) {}
void ob_clear_unlocked_groups(COB_THIS*) {}
void ob_reset_locked_groups(COB_THIS*) {}
ob_flag ob_init_locked_groups(COB_THIS*) { return 0; }
std::uint32_t ob_class_indirect(COB_THIS*, ob_group** group, ob_class_id* class_id) {
    *group = nullptr;
    *class_id = no_class;
    return 0;
}
ob_class_entry* ob_get_class_entry(COB_THIS*, ob_group**, ob_class_id) { return nullptr; }
ob_flag ob_is_class_enum(COB_THIS*, ob_class_hndl) { return 0; }
ob_flag ob_is_type_enum(COB_THIS*, ob_group*, std::uint16_t) { return 0; }
void* ob_get_const(COB_THIS*, ob_group*, std::uint32_t) { return nullptr; }
void* ob_get_group_const(COB_THIS*, std::uint16_t, std::uint32_t) { return nullptr; }
void ob_clear_instance_ref(COB_THIS*, void*) {}
std::uint32_t ob_run_garbage_collection(COB_THIS*, std::uint32_t) { return 0; }
OB_ILOCAL_SESSION* ob_get_local_session(COB_THIS*) { return nullptr; }
OB_CONTEXT* ob_create_context() { return nullptr; }

// Values.
void ot_free_array(COB_THIS*, value_record*) {}

// The execution engine.
COB_THIS* rt_init(COB_THIS* session, shr_heap*) { return session; }
std::uint32_t rt_start_run(COB_THIS*) { return 0; }
std::uint32_t rt_stop_run(COB_THIS*) { return 0; }
void rt_hit_level_0(COB_THIS*) {}
std::uint32_t rt_create_obinst(COB_THIS*, const char16_t*, OB_OBJECT**) { return 0; }
void ot_free_loaded_dlls(COB_THIS*) {}

// The application and its windows.
std::uint32_t FN_ProcessAttach(HMODULE) { return 0; }
std::uint32_t FN_ProcessDetach(std::uint32_t) { return 0; }
void FN_MailSetState(std::uint32_t) {}
void FN_AppReleaseResources(COB_THIS*) {}
bool FN_TranslateAccelerators(FN_RTDATA*, const MSG*) { return false; }
std::uint32_t FN_TranslateExtraAccelerators(FN_RTDATA*, const MSG*) { return 0; }
bool FN_TranslateSheetAccelerators(FN_RTDATA*, const MSG*) { return false; }
bool FN_MouseMoveChanged(const MSG*) { return false; }
bool shr_pretranslate_message(const MSG*) { return false; }

// Reflection.
void ob_free_reflection_sessions(COB_THIS*) {}

// Controls and automation.
std::uint32_t OVROI_ProcessAttach(HMODULE) { return 0; }
void OVROI_ProcessDetach() {}
bool FN_OlePreTranslateMessage(COB_THIS*, const MSG*) { return false; }
