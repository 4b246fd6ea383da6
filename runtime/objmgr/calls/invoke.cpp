// Calls from native code to a routine of a class or an object, by slot or by name.
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "objects/objectparts.h"
#include "objmgr/callscopes.h"
#include "objmgr/tracecategories.h"
#include "values/any.h"
#include "values/convert.h"

using namespace objmgr;

namespace {

// What a caller's result holds until a routine delivers one, so that a failed call leaves a
// readable null.
constexpr value_record null_any{0, value_word::inline32 | value_flag::null, type_any};

// Turns the status of a missing or unfitting event into a success: the caller does not depend on the event.
ob_status optional_code(ob_status failure) {
    // Failures are negative. The general failure stays one even for an optional event.
    if (failure >= 0 || failure == status::fail) return failure;
    // A status of 0x80040005 would become 0x00040015: no longer negative, yet different from
    // status::ok, so callers can still tell that nothing ran.
    return status::code(0x00040000 | ((failure + 0x10) & 0xFFFF));
}

}  // namespace

// Hands the last call's result to the caller, who then owns its data. For an object only the
// pointer is copied, and the record keeps its own. Without a last result, the caller's record
// stays as it was.
void objmgr::take_result(COB_THIS* session, value_record* result) {
    expr_stack_slot* last = session->last_return_record;
    if (!last) return;
    *result = last->value;
    if (!last->value.bits || holds_object(last->value)) return;
    // A value in the slot's own cell would be overwritten when the slot is used again, so the
    // caller gets a copy in the heap. Other data moves, and clearing the bits leaves it with one
    // owner.
    if (last->value.pointer<std::byte>() == last->cell)
        ot_dup_heap_cell(session, result);
    else if (has_data(last->value))
        last->value.bits = 0;
}

// Only status::ok means that the routine is found and its arguments are prepared. A positive
// status stands for an optional event that cannot be called, so callers must not test for `>= 0`
// before they run it.
ob_status objmgr::find_called(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class,
                              const ob_call_name& call, std::uint32_t count, ob_called_routine* routine) {
    // With a slot, the name only says that the arguments must be converted.
    if (call.slot != no_index || !call.name) {
        *routine = find_routine(session, runtime_class, call.slot);
        if (!*routine) return status::no_vtable_entry;
    } else {
        ob_status found =
            find_routine_named(session, runtime_class, call.name, call.mode == 1, count, routine);
        // Mode 0 demands the routine and keeps the failure; every other mode tolerates its
        // absence.
        if (found < 0) return call.mode ? optional_code(found) : found;
    }
    return prepare_arguments(session, *routine, count, call.name != nullptr) ? status::ok : status::fail;
}

ob_status OB_RUNTIME_CLASS::invoke(COB_THIS* session, OB_OBJECT* object, const ob_call_name& call,
                                   std::uint32_t count, value_record* arguments, value_record* result) const {
    shr::trace_scope trace(session->trace, trace::invocation, "OB_RUNTIME_CLASS::invoke");
    // Comes before the first early return, so the caller can read the result whatever the status
    // is.
    if (result) *result = null_any;
    object_in_use in_use(session, object);
    call_arguments operands(session, arguments, count, group->id);
    if (!operands) return status::fail;
    ob_called_routine routine;
    // Compiled code is called by slot without a lookup. `routine` then stays empty, and the
    // result's type counts as any further down.
    bool is_compiled = session->native_code_app && !call.name;
    ob_status done = is_compiled ? status::ok : find_called(session, this, call, count, &routine);
    // Reached only with mode 0, since find_called turns this status into a success code for other
    // modes.
    if (done == status::routine_not_found && object) [[unlikely]]
        return call_open_member(session, *this, object, {call.name, count}, result);
    if (done == status::ok)
        done =
            session->native_code_app
                ? run_compiled(session, this, routine ? routine.prototype().slot : call.slot, object, count)
                : run_routine(session, routine, object, count);
    if (done < 0) return done;
    std::uint16_t type = routine ? routine.prototype().return_type : std::uint16_t{type_any};
    // The routine did not run, so an older result must not pass for its own. An event that was
    // found but did not fit leaves a null of its return type, a missing one leaves void.
    if (done != status::ok) leave_null_result(session, routine ? type : std::uint16_t{type_void});
    if (expr_stack_slot* last = session->last_return_record; call.name && last && is_group_class(type)) {
        // The caller takes the result as an any, which has to know its enumeration.
        if (values::is_enumerated(last->value)) last->value.type = type;
        // The type number comes from the routine's prototype, so it goes with the routine's group,
        // which need not be the group of this class.
        values::name_enumeration(session, last->value, routine.group->id);
    }
    // A void routine or a missing event leaves the caller's null any in place.
    bool has_result = type != type_void && (done == status::ok || routine);
    if (result && has_result) take_result(session, result);
    // A requested stop overrides even a success, after the result was handed over.
    return session->stop_requested ? status::fail : done;
}

// Stays silent when an exception is pending or the calls are being unwound or stopped. `other` is
// the error for the remaining failures: calls by slot pass bad_function, calls by name
// no_dynamic_function.
void objmgr::report_failed_call(COB_THIS* session, ob_status failure, std::uint32_t other) {
    if (session->pending_exception || failure == status::unwound || failure == status::stopping) return;
    rt_error(session, failure == status::argument_count       ? error::wrong_argument_count
                      : failure == status::not_accessible     ? error::not_accessible
                      : failure == status::reference_argument ? error::wrong_reference
                      : failure == status::ambiguous          ? error::ambiguous_call
                                                              : other);
}

ob_status ob_invoke_native_method(OB_RUNTIME_CLASS* runtime_class, COB_THIS* session, OB_OBJECT* object,
                                  std::uint16_t routine_id, std::uint32_t count, value_record* arguments,
                                  value_record* result) {
    // Without a name, the routine is found by its slot and the arguments are not marked for
    // conversion.
    return runtime_class->invoke(session, object, {routine_id}, count, arguments, result);
}

ob_status ob_invoke_dynamic_native(OB_RUNTIME_CLASS* runtime_class, COB_THIS* session, OB_OBJECT* object,
                                   std::uint32_t mode, const char16_t* name, std::uint32_t count,
                                   value_record* arguments, value_record* result) {
    return runtime_class->invoke(session, object, {no_index, name, mode}, count, arguments, result);
}

// The object may be gone after the call.
ob_status OB_OBJECT_LOCAL::invokeStatic(OB_RUNTIME_CLASS* asked, std::uint16_t routine_id,
                                        std::uint32_t count, value_record* arguments, value_record* result) {
    COB_THIS* caller = session;
    // A null `asked` selects the object's own class.
    ob_status done = ob_invoke_native_method(asked ? asked : runtime_class, caller, this, routine_id, count,
                                             arguments, result);
    if (done < 0) report_failed_call(caller, done, error::bad_function);
    return done;
}

ob_status OB_OBJECT_LOCAL::invokeDynamic(OB_RUNTIME_CLASS* asked, std::uint32_t mode, const char16_t* name,
                                         std::uint32_t count, value_record* arguments, value_record* result) {
    // `session` is a member, so it is read before the call: reporting a failure must not touch an
    // object that the routine destroyed.
    COB_THIS* caller = session;
    ob_status done = ob_invoke_dynamic_native(asked ? asked : runtime_class, caller, this, mode, name, count,
                                              arguments, result);
    if (done < 0) report_failed_call(caller, done, error::no_dynamic_function);
    return done;
}

ob_status OB_OBJECT_LOCAL::invokeDynamicAsync(OB_RUNTIME_CLASS* asked, std::uint32_t mode,
                                              const char16_t* name, std::uint32_t count,
                                              value_record* arguments) {
    // This only queues the call, so the object is still there when a failure is reported through
    // its session. The status tells nothing about how the routine will end.
    ob_status done =
        ob_post_dynamic_call(asked ? asked : runtime_class, session, this, mode, name, count, arguments);
    if (done < 0) report_failed_call(session, done, error::no_dynamic_function);
    return done;
}

ob_status OB_OBJECT_LOCAL::invokeStaticAsync(OB_RUNTIME_CLASS* asked, std::uint16_t routine_id,
                                             std::uint32_t count, value_record* arguments) {
    ob_status done =
        ob_post_method_call(asked ? asked : runtime_class, session, this, routine_id, count, arguments);
    if (done < 0) report_failed_call(session, done, error::bad_function);
    return done;
}
