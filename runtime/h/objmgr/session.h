// The session context: one record for each session, first argument of nearly every function of the runtime.
//
// A session belongs to one thread at a time. Other threads touch it only inside its critical section (a child
// uses its root session's) or through its request queue. Every session owns its heap, library list and group
// table; loaders and loaded groups are shared by all sessions of the process.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "export.h"
#include "interop.h"
#include "objmgr/status.h"
#include "shr/heap.h"
#include "shr/trace.h"
#include "values/value.h"

struct ob_group;
struct ob_group_slot;
struct ob_looksym;
struct ob_conpool;
struct ob_pcode_blk;
struct ob_routine_instance;
struct ob_instance_frame;
struct ob_array;
struct FN_RTDATA;
struct shr_list;
struct compiler_context;
struct CRITICAL_SECTION;
class OB_OBJECT;
class OB_REQUEST_QUEUE;
class OB_DISPATCH_HANDLER;
class OB_ILOCAL_SESSION;
class OB_CONTEXT;
class OB_ICONTEXT;
class OB_GroupLoader;
class OB_SharedObjectDirectory;
class COV_Session;
class attachments;

enum run_mode : std::uint32_t {
    mode_started_from_design = 0,
    mode_build = 1,
    mode_run = 2,
    mode_minimal = 3,
    mode_debug = 4,
    mode_design = 5,
    mode_report = 6,
    mode_import = 7,
    mode_symbols = 8
};

inline constexpr std::uint32_t no_thread = 0xFFFFFFFF;

// One of a session's run flags: traces and profiles are refused.
inline constexpr std::uint32_t run_without_traces = 4;

struct ob_event_nesting {
    std::int32_t depth;
    std::uint32_t operands;  // slots of the expression stack in use
};

// What translated code and most subsystems use. Other data is in one record for each subsystem, so that a new
// field there compiles that subsystem alone.
struct OV_INTERFACE ob_this : OVIUnknown {
    ob_this* frame;            // the record itself, as the engine sees it
    COB_THIS* runtime;         // the record itself, as windows and native libraries see it
    shr_trace_context* trace;  // null for none
    shr_heap* heap;            // the creator's; the sub-pools below are parts of it

    // Records with headers of their own.
    struct ob_open_entry* entry;           // openentry.h
    struct ob_session_groups* groups;      // objmgr/groups/sessiongroups.h
    struct ob_declared* declared;          // objmgr/types/declared.h
    struct ob_linking* linking;            // linker.h
    struct ob_lifetimes* lifetimes;        // lifetimes.h
    struct rt_run_state* run;              // runstate.h
    struct ob_session_thread* thread;      // requestqueue.h
    struct rt_debugger* debugger;          // null while none is attached
    struct rt_translations* translations;  // code that runs in place of p-code
    FN_RTDATA* rtdata;                     // rtdata.h; null in sessions without a window system
    attachments* attached;                 // attachments.h: what all other subsystems keep with the session

    const std::uint16_t* pcode_pc;   // the next word of the running routine's p-code
    std::uint32_t stop_requested;    // by a HALT or an error: calls fail, and every routine returns
    ob_class_hndl appl_class;        // of the application that runs
    OB_OBJECT* appl_object;          // null before it is made and when it has gone
    std::uint32_t run_mode;          // one of the run modes above
    std::uint32_t development_env;   // classes may change while scripts run, so nothing about them is cached
    ob_pcode_blk* current_routine;   // the code that runs
    std::uint32_t close_event_ran;   // the application's close event has run, or must not run any more
    compiler_context* compiler;      // compilercontext.h; null while nothing is compiled
    shr_list* liblist;               // where names are looked up, in this order; librarylist.h
    ob_group_slot* group_table;      // by the number that a group has in this session
    std::uint32_t group_table_size;  // slots, used or not
    shr_subpool aux_subpool;     // for results that callers free; 0 means the heap itself, as in the next two
    shr_subpool list_subpool;    // for lists and what stands in them
    shr_subpool record_subpool;  // for small records, such as indirect values
    ob_group* current_group;     // in which the types and constants of the running routine are read
    ob_group* system_typedef_group;                 // declares the system classes
    ob_routine_instance* current_routine_instance;  // the running one, or a caller that the debugger shows
    OB_OBJECT* current_object;                      // "this" of the running script or system function
    ob_routine_instance* call_stack_list;           // the innermost running routine
    ob_instance_frame* rtinst_stack;                // the outermost of the frames that take results
    char16_t* default_appl_file;                    // the library of the session's own application
    char16_t* default_appl_name;                    // the application's entry in that library
    std::uint32_t runtime_flag;                     // a run is in progress; else objects are only edited
    expr_stack_slot* expr_stack_base;               // calls.h tells what stands on this stack
    std::uint32_t expr_stack_capacity;              // slots
    expr_stack_slot* expr_stack_top;                // the first free one
    shr_subpool value_subpool;                      // for the cells of values
    ob_class_hndl running_class_handle;             // of the class whose routine runs
    std::uint32_t last_status;  // why the last search for a group or a class failed; 0: it did not
    std::uint16_t system_typedef_group_id;  // in group_table
    std::uint32_t run_flags;                // run_without_traces, and others that hosts set
    std::uint32_t native_code_app;          // the application is machine code, with a table of its functions
    char16_t* exe_path;                     // of the program, in which its machine code may lie
    value_record* arg_values;               // of the running system function: the first argument
    std::uint16_t* arg_groups;              // the group of each argument's type; null: its stack slot has it
    std::uint32_t arg_next;                 // the argument to be read next, from 0
    std::uint32_t arg_size;                 // bytes from one record of arg_values to the next
    expr_stack_slot* return_record;         // takes the result of the running call
    expr_stack_slot* last_return_record;    // has the result of the call that has just ended
    std::int32_t nesting_depth;             // calls of scripts in progress; see leave_level
    COB_THIS* parent;      // the session that made this one for another thread; null for a root session
    CRITICAL_SECTION* cs;  // session_lock takes that of the root session
    OB_SharedObjectDirectory* shared_object_dir;  // sharedobjects.h; null until a root session has some
    class activity_recorder* recorder;            // activities.h
    std::uint32_t told_activities;                // a bit for each kind of event that the recorder gets
    std::uint32_t service_flags;                  // what the session's host withholds from scripts; context.h
    std::uint32_t gc_running;         // no collection may begin: one runs, or it would not find all objects
    OB_REQUEST_QUEUE* request_queue;  // what other threads ask of this session
    OB_DISPATCH_HANDLER* dispatch_handler;  // takes window messages between requests; null for none
    OB_ILOCAL_SESSION* local_session;       // how other sessions see this one; made when first asked for
    OB_ICONTEXT* context_info;              // a host's services for scripts, asked first
    OB_CONTEXT* context;                    // the built-in services for scripts
    std::uint32_t debug_pending;            // the next run is debugged as the last one was
    OB_GroupLoader* group_loader;           // shared by sessions with the same libraries
    OB_OBJECT* pending_exception;           // thrown and not caught yet: every routine returns to its handler
    // The events that have begun to run scripts in the middle of other scripts.
    ob_event_nesting* event_nesting_stack;
    std::uint32_t event_nesting_capacity;
    std::uint32_t event_nesting_count;  // may be more than there is room for
    COV_Session* extension_session;     // as extensions see this one; null until they do

    // The stacks of calls. The limits leave a reserve, except while the error that a stack is full is
    // reported.
    expr_stack_slot* expr_stack_limit;
    ob_instance_frame* rtinst_top;
    ob_instance_frame* rtinst_limit;

    std::uint32_t routine_done;     // the running routine has returned
    std::uint32_t routine_failed;   // the running scripts are broken off, though no exception is pending
    std::uint32_t shared_operands;  // operands of calling routines that share data, see calls.h
    std::uint32_t native_caller;    // the routine runs for native code outside the scripts
};

struct COB_THIS : ob_this {
    OVRESULT QueryInterface(const OVIID& id, void** object) override;
    // The record lives until ob_mgr_terminate; nothing is counted.
    std::uint32_t AddRef() override { return 1; }
    std::uint32_t Release() override { return 1; }
};

inline bool trace_active(const COB_THIS* session) { return shr_trace_active(session->trace); }
// Writes a line of the category when tracing is on.
template <typename... Arguments>
void trace_line(const COB_THIS* session, std::uint32_t category, const char* format, Arguments... arguments) {
    if (trace_active(session)) [[unlikely]] {
        shr_trace_select(session->trace);
        shr_trace_printf(category, format, arguments...);
    }
}
// Traces write the low 32 bits of an address.
inline std::uint32_t trace_address(const void* address) {
    return static_cast<std::uint32_t>(reinterpret_cast<std::uintptr_t>(address));
}

OV_EXPORT COB_THIS* ob_mgr_init(shr_trace_context* trace, shr_heap* heap);
OV_EXPORT COB_THIS* ob_mgr_init_ex(shr_trace_context* trace, shr_heap* heap, const char16_t* library_name);
COB_THIS* ob_create_session_context(shr_trace_context* trace, shr_heap* heap);
// A child session for another thread, with a heap, library list and group table of its own. It fails only
// when memory runs out.
OV_EXPORT ob_status ob_runtime_create(COB_THIS* parent, COB_THIS** session);
// Frees the record and everything that the session owns. The session's run must have ended.
OV_EXPORT void ob_mgr_terminate(COB_THIS* session);
OV_EXPORT void ob_mgr_restart(COB_THIS* session);

OV_EXPORT std::uint32_t ob_get_mode(COB_THIS* session);
OV_EXPORT std::uint32_t ob_set_mode(COB_THIS* session, std::uint32_t mode);
OV_EXPORT void ob_set_runtime(COB_THIS* session, std::uint32_t flag);
OV_EXPORT std::uint32_t ob_run_start_prepare(COB_THIS* session);
OV_EXPORT void ob_run_stop_cleanup(COB_THIS* session);

OV_EXPORT void ob_enter_critical_section(COB_THIS* session);
OV_EXPORT void ob_leave_critical_section(COB_THIS* session);

// Blocks of the session's heap. Cells of values lie in the value sub-pool; any block is freed with
// ob_free_memory.
OV_EXPORT char16_t* ob_alloc_string(COB_THIS* session, std::uint32_t units);
OV_EXPORT ob_blob* ob_alloc_blob(COB_THIS* session, std::uint32_t bytes);
OV_EXPORT struct shr_dec* ob_alloc_dec(COB_THIS* session);
OV_EXPORT double* ob_alloc_double(COB_THIS* session);
OV_EXPORT std::int64_t* ob_alloc_longlong(COB_THIS* session);
OV_EXPORT struct shr_datetime* ob_alloc_time(COB_THIS* session);
OV_EXPORT char16_t* ob_realloc_string(COB_THIS* session, char16_t* text, std::uint32_t units);
OV_EXPORT ob_blob* ob_realloc_blob(COB_THIS* session, ob_blob* blob, std::uint32_t bytes);
OV_EXPORT char16_t* ob_dup_string(COB_THIS* session, const char16_t* text);
OV_EXPORT ob_blob* ob_dup_blob(COB_THIS* session, const ob_blob* blob);
OV_EXPORT struct shr_dec* ob_dup_dec(COB_THIS* session, const struct shr_dec* number);
OV_EXPORT double* ob_dup_double(COB_THIS* session, const double* number);
OV_EXPORT std::int64_t* ob_dup_longlong(COB_THIS* session, const std::int64_t* number);
OV_EXPORT struct shr_datetime* ob_dup_time(COB_THIS* session, const struct shr_datetime* time);
OV_EXPORT void ob_free_value(COB_THIS* session, void* block);
OV_EXPORT void ob_free_memory(COB_THIS* session, void* block);
OV_EXPORT ob_blob* ob_alloc_blob_in_subpool(COB_THIS* session, std::uint32_t bytes, shr_subpool subpool);
OV_EXPORT void* ob_realloc_in_subpool(COB_THIS* session, void* block, std::uint32_t bytes,
                                      shr_subpool subpool);
OV_EXPORT ob_blob* ob_realloc_blob_in_subpool(COB_THIS* session, ob_blob* blob, std::uint32_t bytes,
                                              shr_subpool subpool);
OV_EXPORT char16_t* ob_dup_string_in_subpool(COB_THIS* session, const char16_t* text, shr_subpool subpool);
OV_EXPORT char16_t* ob_dup_string_traced(COB_THIS* session, const char16_t* text, shr_subpool subpool);
OV_EXPORT ob_blob* ob_dup_blob_in_subpool(COB_THIS* session, const ob_blob* blob, shr_subpool subpool);
// A copy from the process allocator, freed with shr_delete.
OV_EXPORT char16_t* ob_dup_string_new(const char16_t* text);
OV_EXPORT shr_subpool ob_get_subpool(COB_THIS* session);
OV_EXPORT void ob_free_subpool(COB_THIS* session, shr_subpool subpool);
OV_EXPORT void* obAllocDebug(COB_THIS* session, void* block, std::uint32_t bytes, shr_subpool subpool);
OV_EXPORT void obFreeDebug(COB_THIS* session, void* block);

OV_EXPORT shr_list* ob_get_link_error_list(COB_THIS* session);
OV_EXPORT void ob_free_link_error_list(COB_THIS* session);
OV_EXPORT void ob_check_for_locked_menu(COB_THIS* session);

// The calling thread's session, and four words that the engine keeps for each thread.
OV_EXPORT COB_THIS* rt_get_current_this();
OV_EXPORT std::uint32_t rt_set_current_this(COB_THIS* session);
OV_EXPORT std::uint32_t rt_is_running_exe();
OV_EXPORT void* rt_get_current_task_info(std::uint32_t slot);
OV_EXPORT std::uint32_t rt_set_current_task_info(std::uint32_t slot, void* word);
OV_EXPORT std::uint32_t rt_add_task(COB_THIS* session);
OV_EXPORT std::uint32_t rt_move_thread(COB_THIS* session);
OV_EXPORT void rt_clear_thread();
OV_EXPORT std::uint32_t rt_free_task();
OV_EXPORT std::uint32_t rt_get_free_task_slot();

namespace objmgr {

// Returns the session that this one descends from in the end. Its lock is that of all its descendants.
inline COB_THIS* root_of(COB_THIS* session) {
    while (session->parent) session = session->parent;
    return session;
}

// Holds a session's critical section for a scope.
class session_lock {
  public:
    explicit session_lock(COB_THIS* session) : session_(session) { ob_enter_critical_section(session_); }
    ~session_lock() { ob_leave_critical_section(session_); }
    session_lock(const session_lock&) = delete;
    session_lock& operator=(const session_lock&) = delete;

  private:
    COB_THIS* session_;
};

// Lowers the nesting depth. Back at the level where the outermost script began, a pending error is reported
// and garbage is collected.
void leave_level(COB_THIS* session);

// Raises the session's nesting depth while a script runs, or objects are made or released for another
// session.
class nesting_scope {
  public:
    explicit nesting_scope(COB_THIS* session) : session_(session) { ++session_->nesting_depth; }
    ~nesting_scope() { leave_level(session_); }
    nesting_scope(const nesting_scope&) = delete;
    nesting_scope& operator=(const nesting_scope&) = delete;

  private:
    COB_THIS* session_;
};

}  // namespace objmgr
