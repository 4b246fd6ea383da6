// Operations whose subsystems are not built yet. Each answers as it does when it fails or finds nothing.

#include "app.h"
#include "arrays.h"
#include "classes.h"
#include "context.h"
#include "engine.h"
#include "group.h"
#include "liblist.h"
#include "localsession.h"
#include "objects.h"
#include "ole.h"
#include "reflection.h"
#include "typedef.h"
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
[[gnu::weak]] void ot_free_array(COB_THIS*, value_record*) {}

// classes.h
[[gnu::weak]] std::uint32_t ob_class_indirect(COB_THIS*, ob_group** group, ob_class_id* class_id) {
    *group = nullptr;
    *class_id = no_class;
    return 0;
}
[[gnu::weak]] ob_flag ob_is_type_enum(COB_THIS*, ob_group*, std::uint16_t) { return 0; }

// context.h
[[gnu::weak]] OB_CONTEXT* ob_create_context() { return nullptr; }

// engine.h
[[gnu::weak]] void rt_hit_level_0(COB_THIS*) {}
[[gnu::weak]] COB_THIS* rt_init(COB_THIS* session, shr_heap*) { return session; }
[[gnu::weak]] std::uint32_t rt_start_run(COB_THIS*) { return 0; }
[[gnu::weak]] std::uint32_t rt_stop_run(COB_THIS*) { return 0; }
[[gnu::weak]] void ot_free_loaded_dlls(COB_THIS*) {}
[[gnu::weak]] std::uint32_t rt_create_obinst(COB_THIS*, const char16_t*, OB_OBJECT**) { return 0; }

// group.h
[[gnu::weak]] void ob_group_init(COB_THIS*) {}
[[gnu::weak]] ob_group* ob_group_data_srch(COB_THIS*, std::uint16_t) { return nullptr; }
[[gnu::weak]] ob_flag ob_share_typedef_group(COB_THIS*, COB_THIS*) { return 0; }
[[gnu::weak]] ob_flag ob_unshare_typedef_group(COB_THIS*) { return 0; }
[[gnu::weak]] void ob_release_group_table(COB_THIS*) {}
[[gnu::weak]] void ob_clear_unlocked_groups(COB_THIS*) {}
[[gnu::weak]] void ob_reset_locked_groups(COB_THIS*) {}
[[gnu::weak]] ob_flag ob_init_locked_groups(COB_THIS*) { return 0; }
[[gnu::weak]] void ob_grow_group_table(COB_THIS*) {}

// liblist.h
[[gnu::weak]] std::int32_t ob_set_liblist(COB_THIS*, const char16_t* const*, std::uint32_t, std::uint32_t) {
    return -2;
}
[[gnu::weak]] char16_t** ob_get_liblist(COB_THIS*, std::uint32_t*) { return nullptr; }
[[gnu::weak]] void ob_free_liblist_entry_lists(COB_THIS*) {}
[[gnu::weak]] void ob_liblist_free(COB_THIS*, shr_list*, ob_group_slot*) {}
[[gnu::weak]] ob_group* ob_get_appl_info(COB_THIS*, ob_class_id*) { return nullptr; }

// localsession.h
[[gnu::weak]] OB_ILOCAL_SESSION* ob_get_local_session(COB_THIS*) { return nullptr; }

// objects.h
[[gnu::weak]] ob_flag ob_is_class_enum(COB_THIS*, ob_class_hndl) { return 0; }
[[gnu::weak]] void ob_clear_instance_ref(COB_THIS*, void*) {}
[[gnu::weak]] std::uint32_t ob_run_garbage_collection(COB_THIS*, std::uint32_t) { return 0; }

// ole.h
[[gnu::weak]] std::uint32_t OVROI_ProcessAttach(HMODULE) { return 0; }
[[gnu::weak]] void OVROI_ProcessDetach() {}
[[gnu::weak]] bool FN_OlePreTranslateMessage(COB_THIS*, const MSG*) { return false; }

// reflection.h
[[gnu::weak]] void ob_free_reflection_sessions(COB_THIS*) {}

// typedef.h
[[gnu::weak]] ob_class_entry* ob_get_class_entry(COB_THIS*, ob_group**, ob_class_id) { return nullptr; }

// variables.h
[[gnu::weak]] void* ob_get_const(COB_THIS*, ob_group*, std::uint32_t) { return nullptr; }
[[gnu::weak]] void* ob_get_group_const(COB_THIS*, std::uint16_t, std::uint32_t) { return nullptr; }
