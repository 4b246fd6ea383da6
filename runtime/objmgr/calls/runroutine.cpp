// Runs routines of all kinds for scripts, native code, window events and requests. Only translated code calls
// scripts by itself.
//
// The arguments are the topmost operands. A script finds them there as its first variables, a system function
// reads them there; nothing is copied and nothing allocated.
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "engine/runstate.h"
#include "objects/objectparts.h"
#include "objmgr/activities.h"
#include "objmgr/calls.h"
#include "objmgr/callscopes.h"
#include "objmgr/tracecategories.h"
#include "types/routineplace.h"
#include "values/arguments.h"
#include "values/dynamiccalls.h"
#include "win/stack.h"

using namespace objmgr;

namespace {

// Whether the native stack has room for a call. A reserve is kept for reporting and handling a full stack:
// calls that are made for this may use half of it.
bool has_native_room(COB_THIS* session) {
    // Calls normally need 256 KB of free stack, and 128 KB while a full stack is being reported.
    // With 200 KB left, the first call is refused and reported, yet calls made by the report still
    // go through.
    constexpr std::size_t reserve = 256 * 1024;
    std::size_t room = win::stack_room();
    if (room >= reserve) [[likely]]
        return true;
    if (session->run->reports_full_stack) return room >= reserve / 2;
    // Set around the report because handling the error may run routines and come back here;
    // without the flag each of them would report again, without end.
    session->run->reports_full_stack = 1;
    rt_error(session, error::out_of_memory);
    session->run->reports_full_stack = 0;
    return false;
}

// Where a call comes from. It affects only the words in the trace, not how the routine runs.
enum class call_origin { program, outside };

// Both pointers refer to string literals, so they can be kept until the call ends. A null `begin`
// means that the call is not traced.
struct trace_words {
    const char16_t *begin = nullptr, *end = nullptr;
};

// Returns no words for a call that is not traced.
trace_words words_for(COB_THIS* session, const ob_prototype& called, OB_OBJECT* object, call_origin origin) {
    if (origin == call_origin::program)
        return object ? trace_words{u"Executing object function", u"End object function"}
                      : trace_words{u"Executing class function", u"End class function"};
    // From outside, only kinds up to routine_global_reference are traced here, and events among
    // them only if their own category is on as well.
    if (called.kind() > routine_global_reference) return {};
    if (!called.is_event()) return {u"Executing function", u"End function"};
    return shr_trace_category_on(session->trace, trace::events)
               ? trace_words{u"Executing event", u"End event"}
               : trace_words{};
}

// Reports the begin and the end of a call to the session's recorder and its text trace.
class observed_call {
  public:
    // The recorder hears of the entry before the trace line is written, and the destructor goes
    // the opposite way, so the trace lies within the recorded call. The routine is held by
    // reference and has to outlive this object.
    observed_call(COB_THIS* session, const ob_called_routine& routine, OB_OBJECT* object, call_origin origin)
        : session_(session), routine_(routine), object_(object) {
        tell(moment::entry);
        if (trace_active(session) && shr_trace_category_on(session->trace, trace::calls)) [[unlikely]]
            begin_trace(words_for(session, routine.prototype(), object, origin));
    }
    ~observed_call() {
        // Depends on what the constructor did, not on the present categories: a call whose begin
        // was traced gets its end, even if tracing was switched meanwhile.
        if (end_words_) [[unlikely]]
            end_trace();
        tell(moment::exit);
    }
    observed_call(const observed_call&) = delete;
    observed_call& operator=(const observed_call&) = delete;

  private:
    void tell(moment when) const {
        // Asked anew at entry and exit, so a recorder that starts listening during a call may be
        // told of the exit alone.
        if (is_told(session_, activity::routine)) [[unlikely]]
            told_call{routine_.handle(), routine_.prototype().slot, object_}.tell(session_, when);
    }
    void trace(const char16_t* verb) const {
        ot_dbg_funccall(session_, verb, routine_.group, routine_.record->header->class_id,
                        plain_name(routine_.group, routine_.prototype()));
    }
    void begin_trace(trace_words words) {
        if (!words.begin) return;
        end_words_ = words.end;
        trace(words.begin);
        // Remembered, since the category may change during the call and every indent needs its
        // outdent.
        is_indented_ = !shr_trace_category_on(session_->trace, trace::invocation);
        if (is_indented_) shr_trace_indent(session_->trace);
    }
    void end_trace() const {
        if (is_indented_) shr_trace_outdent(session_->trace);
        trace(end_words_);
    }

    COB_THIS* session_;
    const ob_called_routine& routine_;
    OB_OBJECT* object_;
    const char16_t* end_words_ = nullptr;
    bool is_indented_ = false;
};

// Handles the last events of the application object: "close" runs even after a HALT CLOSE, and the debugger
// does not step into "destroy".
class application_event {
  public:
    application_event(COB_THIS* session, const ob_called_routine& routine) : session_(session) {
        // Leaves at once in the usual case, before any names are compared; neither event matters
        // without a HALT CLOSE or a debugger.
        if (!session->close_event_ran && !session->debugger) [[likely]]
            return;
        if (!routine.prototype().is_event() || routine.handle() != session->appl_class) return;
        const char16_t* name = plain_name(routine.group, routine.prototype());
        is_close_ = session->close_event_ran && same_name(name, u"close");
        if (is_close_) {
            // Counts, as a close event may lead to another one. The stop request is withdrawn for
            // as long as any is running, or the script would be stopped by it.
            ++session->run->in_close_event;
            session->stop_requested = 0;
        } else if (session->debugger && same_name(name, u"destroy")) {
            engine::stop_stepping(session);
        }
    }
    ~application_event() {
        // Only the outermost close event renews the stop request: with two nested, the count goes
        // from 2 to 1 and nothing happens, then to 0 and the request is set.
        if (is_close_ && --session_->run->in_close_event == 0) session_->stop_requested = 1;
    }
    application_event(const application_event&) = delete;
    application_event& operator=(const application_event&) = delete;

  private:
    COB_THIS* session_;
    bool is_close_ = false;
};

// Runs a script on the topmost `count` operands. The frame is opened on them, the code executed,
// the frame closed, and the operands replaced by empty ones, so that the stack is as high
// afterwards as before. The result stays `unwound` unless the routine could be opened.
ob_status run_script(COB_THIS* session, const ob_called_routine& called, OB_OBJECT* object,
                     std::uint32_t count) {
    const ob_prototype& prototype = called.prototype();
    std::uint32_t inherited;
    ob_routine* body = prototype.routine_id == no_index
                           ? nullptr
                           : ob_fetch_routine(called.record, prototype.routine_id, &inherited);
    // An event without a script is normal and reported as nothing_ran; a function without one is
    // an error.
    if (!body) return prototype.is_event() ? status::nothing_ran : status::routine_not_found;
    if (!begin_call(session, object)) return status::unwound;

    application_event event(session, called);
    // The kind is 2 for events and 1 for functions. The recorded argument count is limited to the
    // declared one: with 3 passed and 2 declared, names gets 2, while open_routine is still told
    // of all 3.
    const routine_names names{called.group->id, called.record->header->class_id, prototype.module_index,
                              prototype.is_event() ? 2u : 1u,
                              std::min<std::uint32_t>(count, prototype.argument_count())};
    ob_status result = status::unwound;
    // Noted before the variables are made, so that an exception already pending on entry is not
    // taken for one from a constructor.
    const OB_OBJECT* earlier = session->pending_exception;
    if (open_routine(session, body, names, count) == 1) {
        // The group is switched for the execution alone and put back before the routine is closed.
        ob_group* outer = std::exchange(session->current_group, called.group);
        if (has_new_exception(session, earlier)) {
            // An exception in the constructor of a variable ends the routine like one in its own code.
            ot_set_null_return_val(session, type_any);
            result = status::ok;
        } else {
            result = rt_execute_pcode(session, called.record, body->pcode);
        }
        session->current_group = outer;
        // Also runs after an exception in a constructor, since the routine has been opened by
        // then.
        ob_close_routine_inst(session);
    }
    end_call(session);
    // Closing the routine released the arguments and lowered the top to the first of them. As many
    // empty slots are put back, so the caller can drop its `count` operands as after any other
    // call, without freeing the old data twice.
    for (std::uint32_t i = 0; i < count; ++i) {
        expr_stack_slot& used = *session->expr_stack_top++;
        used.value = {0, value_flag::null, type_void};
        used.flags = 0;
    }
    return result;
}

// Runs a routine that handles frame and arguments itself, as system functions do.
template <typename Call>
ob_status run_other(COB_THIS* session, OB_OBJECT* object, Call call) {
    if (!begin_call(session, object)) return status::fail;
    std::uint32_t done = call();
    end_call(session);
    return done ? status::ok : status::fail;
}

ob_status run_external(COB_THIS* session, const ob_called_routine& routine, OB_OBJECT* object,
                       std::uint32_t count) {
    // With any service flag set, external functions are refused with an error that names the
    // function, before anything is begun.
    if (session->service_flags) {
        rt_formatted_error(session, error::secured_external_call,
                           plain_name(routine.group, routine.prototype()));
        return status::fail;
    }
    trace_line(session, trace::calls, "Executing external function\n");
    return run_other(session, object, [&] { return ot_run_dllfunccall(session, routine, count); });
}

ob_status run_remote_procedure(COB_THIS* session, const ob_called_routine& routine, OB_OBJECT* transaction,
                               std::uint32_t count) {
    // The transaction is both the object of the call and what the procedure is run through, so
    // there is nothing to do without one.
    if (!transaction) return status::fail;
    trace_line(session, trace::calls, "Executing rpc function\n");
    return run_other(session, transaction,
                     [&] { return ot_run_rpcfunccall(session, transaction, routine, count); });
}

ob_status run_system_function(COB_THIS* session, const ob_called_routine& routine, OB_OBJECT* object,
                              std::uint32_t count) {
    trace_line(session, trace::calls, "Executing system dll function\n");
    native_routine body = native_body(session, routine);
    // A function without a native body fails here and never reaches run_native.
    return body && run_native(session, body, object, count) ? status::ok : status::fail;
}

ob_status refuse_definition(COB_THIS* session) {
    constexpr char message[] = "We should never be executing an OB_SYSTEM_FUNC_DEF";
    trace_line(session, trace::always, "Internal Error: We should never be executing an OB_SYSTEM_FUNC_DEF");
    shr_internal_error(message, "obclass", __LINE__);
    return status::system_function;
}

// Common way for all kinds of routines. The kind picks the function that runs it; every kind not
// listed is taken for a script.
ob_status run(COB_THIS* session, const ob_called_routine& routine, OB_OBJECT* object, std::uint32_t count,
              call_origin origin) {
    // Comes before observed_call, so a call refused for lack of stack leaves neither a begin nor
    // an end in the trace. After it, the destructor reports the end on each path out of the
    // switch.
    if (!has_native_room(session)) return status::unwound;
    observed_call observed(session, routine, object, origin);
    switch (routine.prototype().kind()) {
        case routine_system: return run_system_function(session, routine, object, count);
        case routine_external: return run_external(session, routine, object, count);
        case routine_definition: return refuse_definition(session);
        case routine_rpc: return run_remote_procedure(session, routine, object, count);
        case routine_extension: return extension::run_native_method(session, routine, object, count);
        default: return run_script(session, routine, object, count);
    }
}

}  // namespace

std::uint32_t objmgr::run_out_of_memory(COB_THIS* session) { return rt_error(session, error::out_of_memory); }

// Always traced as an object or class function, depending on whether there is an object;
// run_from_outside chooses the words by the routine's kind.
ob_status objmgr::run_routine(COB_THIS* session, const ob_called_routine& routine, OB_OBJECT* object,
                              std::uint32_t count) {
    return run(session, routine, object, count, call_origin::program);
}

ob_status objmgr::run_from_outside(COB_THIS* session, const ob_called_routine& routine, OB_OBJECT* object,
                                   std::uint32_t count) {
    return run(session, routine, object, count, call_origin::outside);
}

// Calls a function from the class's table directly, without the stack check, recorder and trace of
// `run`. A missing table, a slot past its end and an empty entry all give nothing_ran, which is
// distinct from a function that failed.
ob_status objmgr::run_compiled(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class, std::uint16_t slot,
                               OB_OBJECT* object, std::uint32_t count) {
    bool has_function = runtime_class->functions && slot < runtime_class->record->ext->vtable_count;
    auto function = has_function ? reinterpret_cast<native_routine>(runtime_class->functions[slot]) : nullptr;
    if (!function) return status::nothing_ran;
    // The function runs with the group of its class as the current one; the caller's group is
    // restored whether it succeeds or not.
    ob_group* outer = std::exchange(session->current_group, runtime_class->group);
    bool done = run_native(session, function, object, count);
    session->current_group = outer;
    return done ? status::ok : status::fail;
}

// Leaves a null of the given type as if a routine had returned it, which is why it is set between
// begin_call and end_call. If the call can't begin, no result is left.
void objmgr::leave_null_result(COB_THIS* session, std::uint16_t type) {
    if (!begin_call(session, nullptr)) return;
    ot_set_null_return_val(session, type);
    end_call(session);
}

static bool has_event(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class, std::uint16_t slot) {
    const ob_class_entry* record = runtime_class->record;
    // Guards both tables below, as each is indexed by the same slot.
    if (slot >= record->ext->vtable_count) return false;
    if (session->native_code_app) return runtime_class->functions && runtime_class->functions[slot];
    if (!record->vtable || record->vtable[slot].is_empty()) return false;
    // A script of its own settles it. Otherwise the routine found for the slot counts only if its
    // kind lies beyond routine_global_reference; a script kind without a script has nothing to
    // run.
    if (record->vtable[slot].routine_id != no_index) return true;
    ob_called_routine routine = find_routine(session, runtime_class, slot);
    return routine && routine.prototype().kind() > routine_global_reference;
}

// Outside of development, classes don't change, so the result is cached in the class for all threads.
bool objmgr::finds_event(COB_THIS* session, OB_RUNTIME_CLASS* runtime_class, std::uint16_t slot) {
    const bool runs = has_event(session, runtime_class, slot);
    // Only the first slots, as many as lifetime_events has, are cached; for others the answer is
    // worked out on each call. An entry becomes 2 for yes or 1 for no, so 0 never stands for an
    // answer. Relaxed order is enough: the entry guards no other data, and threads that store at
    // the same time store the same answer.
    if (!session->development_env && !session->native_code_app &&
        slot < std::size(runtime_class->lifetime_events))
        std::atomic_ref(runtime_class->lifetime_events[slot]).store(runs ? 2 : 1, std::memory_order_relaxed);
    return runs;
}
