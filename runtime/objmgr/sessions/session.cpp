#include "objmgr/session.h"

#include "engine/engine.h"
#include "engine/runstate.h"
#include "groups/sessiongroups.h"
#include "objmgr/attachments.h"
#include "objmgr/context.h"
#include "objmgr/dispatch.h"
#include "objmgr/editing.h"
#include "objmgr/librarylist.h"
#include "objmgr/lifetimes.h"
#include "objmgr/linker.h"
#include "objmgr/processmanager.h"
#include "objmgr/requestqueue.h"
#include "objmgr/rtdata.h"
#include "sessionobject.h"
#include "types/declared.h"
#include "values/lastingtexts.h"
#include "win/module.h"
#include "win/sync.h"
#include "win/ticks.h"

namespace {

// A session with the records of the subsystems, in one block.
struct whole_session {
    COB_THIS session;
    ob_open_entry entry;
    ob_session_groups groups;
    ob_declared declared;
    ob_linking linking;
    ob_lifetimes lifetimes;
    rt_run_state run;
    ob_session_thread thread;
    attachments attached;
};

constexpr std::uint32_t run_flags_of_children = 3;

void prepare(COB_THIS* session, const char16_t* library_name) {
    session->groups->vm_library_name = library_name;
    ob_set_liblist(session, nullptr, 0, 0);
    ot_init_expr_stack(session);
}

// A child has a list and a group table of its own. Equal lists get the same loader, and with it the groups.
void take_libraries(COB_THIS* session, COB_THIS* parent) {
    std::uint32_t count = 0;
    char16_t** names = ob_get_liblist(parent, &count);
    if (names) ob_set_liblist(session, names, count, 0);
    ob_free_memory(parent, names);
    ob_share_typedef_group(session, parent);
}

// Call it without the session's lock, since objects that go with their groups may run scripts.
void free_libraries(COB_THIS* session) {
    ob_release_group_table(session);
    if (session->liblist) ob_liblist_free(session, session->liblist, nullptr);
    session->liblist = nullptr;
}

// Takes attachments out under the lock, as child sessions may look for them, and frees them without it.
void free_attachments(COB_THIS* session) {
    for (bool are_more = true; are_more;) {
        std::unique_ptr<attachments::attachment> last;
        {
            objmgr::session_lock lock(session);
            last = session->attached->take_last();
        }
        are_more = last != nullptr;
    }
}

void free_context(COB_THIS* session) {
    if (session->context) session->context->Release();
    if (session->context_info) session->context_info->Release();
}

}  // namespace

OVRESULT COB_THIS::QueryInterface(const OVIID& id, void** object) {
    constexpr OVIID unknown{0, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
    *object = id == unknown ? this : nullptr;
    return *object ? status::ok : status::no_interface;
}

COB_THIS* ob_create_session_context(shr_trace_context* trace, shr_heap* heap) {
    void* block = shr_new(sizeof(whole_session));
    if (!block) return nullptr;
    auto* whole = new (block) whole_session();
    COB_THIS* session = &whole->session;
    session->entry = &whole->entry;
    session->groups = &whole->groups;
    session->declared = &whole->declared;
    session->linking = &whole->linking;
    session->lifetimes = &whole->lifetimes;
    session->run = &whole->run;
    session->thread = &whole->thread;
    session->attached = &whole->attached;
    session->frame = session->runtime = session;
    session->trace = trace;
    session->heap = heap;
    session->value_subpool = shr_subpool_create(heap);
    shr_subpool_set_name(session->value_subpool, u"lvalue_subpool");
    session->appl_class = no_class_handle;
    session->run_mode = mode_design;
    session->development_env = 1;
    session->thread->owner = no_thread;
    session->lifetimes->collection_interval = 500;
    session->lifetimes->crowd = 10'000;
    session->lifetimes->last_collection = win::recent_tick_count();
    session->run->debug_last_line = session->run->trace_last_line = no_index;
    session->cs = static_cast<CRITICAL_SECTION*>(shr_new(sizeof(CRITICAL_SECTION)));
    if (!session->cs || !values::open_lasting_texts(session)) {
        shr_delete(session->cs);
        shr_delete(session);
        return nullptr;
    }
    InitializeCriticalSection(session->cs);
    session->request_queue = slots::make<OB_REQUEST_QUEUE>(session);
    session->context = objmgr::make_context();
    rt_add_task(session);
    return session;
}

COB_THIS* ob_mgr_init(shr_trace_context* trace, shr_heap* heap) {
    return ob_mgr_init_ex(trace, heap, nullptr);
}

COB_THIS* ob_mgr_init_ex(shr_trace_context* trace, shr_heap* heap, const char16_t* library_name) {
    COB_THIS* session = ob_create_session_context(trace, heap);
    if (session) prepare(session, library_name);
    return session;
}

ob_status ob_runtime_create(COB_THIS* parent, COB_THIS** session) {
    *session = nullptr;
    shr_heap* heap = shr_heap_create(16384);
    if (!heap) return status::fail;
    shr_heap_set_name(heap, u"RuntimeCreate RTE/RTF");
    COB_THIS* child = ob_create_session_context(parent->trace, heap);
    if (!child) {
        shr_heap_destroy(heap);
        return status::fail;
    }
    // Set from the start, so that the child locks what its parent locks.
    child->parent = parent;
    prepare(child, parent->groups->vm_library_name);
    ob_set_mode(child, mode_run);
    child->run_flags |= run_flags_of_children;
    rt_init(child, heap);
    child->development_env = 0;
    child->service_flags = parent->service_flags;  // withheld services stay so on other threads
    child->native_code_app = parent->native_code_app;
    FN_Init(child, heap, FN_GetExeInstance(parent), 1);
    take_libraries(child, parent);
    rt_start_run(child);
    child->exe_path = shr_heap_strdup(heap, win::module_path(nullptr).c_str(), 0);
    *session = child;
    return status::ok;
}

void ob_mgr_terminate(COB_THIS* session) {
    bool is_outlived = !objmgr::leave_process(session);
    // Closed while the objects that its requests hold still exist.
    if (session->request_queue) session->request_queue->close();
    ob_delete_working_group(session);
    free_libraries(session);
    free_attachments(session);
    ot_free_loaded_dlls(session->runtime);
    engine::forget_code(session);
    ot_free_expr_stack(session);
    if (session->run->current_error) rt_free_error_struct(session, session->run->current_error);
    if (session->declared->prototypes) shr_heap_free(session->heap, session->declared->prototypes);
    ob_free_subpool(session, session->value_subpool);
    values::close_lasting_texts(session);
    free_context(session);
    rt_free_task();
    // Until it is detached, other threads reach the queue through the session object. It may own the heap.
    if (session->local_session) session->local_session->detach();
    if (session->request_queue) session->request_queue->destroy(slots::free_memory);
    session->request_queue = nullptr;
    // Children that still run use the record and its lock.
    if (is_outlived) return;
    DeleteCriticalSection(session->cs);
    shr_delete(session->cs);
    shr_delete(session);
}

void ob_mgr_restart(COB_THIS* session) {
    session->stop_requested = 0;
    session->run->is_given_up = false;
}

void ob_enter_critical_section(COB_THIS* session) { EnterCriticalSection(objmgr::root_of(session)->cs); }
void ob_leave_critical_section(COB_THIS* session) { LeaveCriticalSection(objmgr::root_of(session)->cs); }

shr_list* ob_get_link_error_list(COB_THIS* session) { return session->linking->errors; }

void ob_free_link_error_list(COB_THIS* session) {
    if (!session->linking->errors) return;
    for (void* error = shr_list_first(session->linking->errors); error;
         error = shr_list_next(session->linking->errors))
        shr_heap_free(session->heap, error);
    shr_list_destroy(session->linking->errors);
    session->linking->errors = nullptr;
}

void ob_check_for_locked_menu(COB_THIS* session) { session->lifetimes->checks_locked_menus = 1; }
