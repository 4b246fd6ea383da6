// Calls from native code: window events, system objects and other subsystems come in here. Each raises the
// nesting depth, so that errors are reported and garbage is collected when the outermost one ends.
#include "engine/routineexec.h"

#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "objmgr/callscopes.h"
#include "objmgr/classes.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"
#include "objmgr/remoteobject.h"
#include "objmgr/rtdata.h"

namespace {

struct called_class {
    const OB_RUNTIME_CLASS* runtime_class = nullptr;
    OB_OBJECT* object = nullptr;
};

called_class find_class(COB_THIS* session, const rt_call_target& target) {
    called_class found;
    if (target.kind != target_class) found.object = target.object;
    if (target.kind != target_object) {
        ob_group* group = find_group(session, group_of(target.class_handle));
        found.runtime_class = ob_get_runtime_class(session, group, class_of(target.class_handle));
    } else if (target.object) {
        found.runtime_class = ob_get_obinst_record(target.object);
    }
    return found;
}

// A call from native code. While it lives, the session knows its native caller, and scripts run although the
// session was told to stop or is suspended.
class outside_call {
  public:
    outside_call(COB_THIS* session, const rt_call_target& target)
        : session_(session),
          native_caller_(std::exchange(session->native_caller, target.native_caller)),
          run_(session) {}
    ~outside_call() { session_->native_caller = native_caller_; }
    outside_call(const outside_call&) = delete;
    outside_call& operator=(const outside_call&) = delete;

  private:
    COB_THIS* session_;
    std::uint32_t native_caller_;
    objmgr::free_run run_;
};

std::uint32_t run(COB_THIS* session, const called_class& called, const ob_called_routine& routine,
                  std::uint32_t count) {
    objmgr::nesting_scope nesting(session);
    ob_status done = session->native_code_app
                         ? objmgr::run_compiled(session, called.runtime_class, routine.prototype().slot,
                                                called.object, count)
                         : objmgr::run_from_outside(session, routine, called.object, count);
    if (done == status::ok) return routine_ran;
    if (done != status::nothing_ran)
        return done == status::routine_not_found ? routine_absent : routine_failed;
    std::uint16_t type = routine.prototype().return_type;
    objmgr::leave_null_result(session, type ? type : std::uint16_t{type_any});
    return routine_absent;
}

// Runs the routine where the object is, such as in another session.
std::uint32_t forward(COB_THIS* session, const called_class& called, std::uint16_t slot,
                      value_record* arguments, std::uint32_t count) {
    objmgr::nesting_scope nesting(session);
    auto* runtime_class = const_cast<OB_RUNTIME_CLASS*>(called.runtime_class);
    ob_status done = called.object->invokeStatic(runtime_class, slot, count, arguments, nullptr);
    return done >= 0 && !session->stop_requested ? routine_ran : routine_failed;
}

std::uint32_t forward(COB_THIS* session, const called_class& called, const char16_t* name,
                      value_record* arguments, std::uint32_t count, std::uint32_t is_event) {
    const ob_found_routine found =
        objmgr::find_routine_for(session, called.runtime_class->group, called.runtime_class->class_id, name,
                                 is_event, {arguments, count});
    return found.routine ? forward(session, called, found.slot, arguments, count) : routine_mismatch;
}

// Runs a routine by name. Returns routine_mismatch when the class has none that fits.
std::uint32_t run_named(COB_THIS* session, const called_class& called, const char16_t* name,
                        value_record* arguments, std::uint32_t count, std::uint32_t is_event) {
    objmgr::call_arguments operands(session, arguments, count, called.runtime_class->group->id);
    ob_called_routine routine;
    ob_call_name call{no_index, name, is_event ? 1u : 0u};
    if (!operands) return routine_failed;
    if (objmgr::find_called(session, called.runtime_class, call, count, &routine) != status::ok)
        return routine_mismatch;
    return run(session, called, routine, count);
}

}  // namespace

std::uint32_t rtRoutineExec(COB_THIS* session, const rt_call_target* target, value_record* arguments,
                            std::uint32_t count, std::uint16_t slot, std::uint32_t is_event,
                            std::uint32_t strict) {
    called_class called = find_class(session, *target);
    if (!called.runtime_class) return routine_failed;
    outside_call outside(session, *target);
    objmgr::object_in_use in_use(session, called.object);
    if (called.object && called.object->isRemote() && as_proxy(called.object))
        return forward(session, called, slot, arguments, count);
    objmgr::call_arguments operands(session, arguments, count, called.runtime_class->group->id);
    ob_called_routine routine = objmgr::find_routine(session, called.runtime_class, slot);
    if (!operands || !routine) return routine_failed;
    if (strict && !objmgr::prepare_arguments(session, routine, count, true)) {
        if (!is_event)
            rt_formatted_error(session, error::bad_arguments,
                               objmgr::plain_name(routine.group, routine.prototype()));
        return routine_mismatch;
    }
    return run(session, called, routine, count);
}

std::uint32_t rtRoutineExecByName(COB_THIS* session, const char16_t* name, const rt_call_target* target,
                                  value_record* arguments, std::uint32_t count, std::uint32_t is_event,
                                  std::uint32_t silent) {
    called_class called = find_class(session, *target);
    if (!called.runtime_class) return routine_failed;
    outside_call outside(session, *target);
    objmgr::object_in_use in_use(session, called.object);
    bool is_elsewhere = called.object && called.object->isRemote();
    std::uint32_t result = is_elsewhere ? forward(session, called, name, arguments, count, is_event)
                                        : run_named(session, called, name, arguments, count, is_event);
    if (result == routine_mismatch && !silent) rt_formatted_error(session, error::bad_arguments, name);
    return result;
}

std::uint64_t rt_exec_routine_return_value(COB_THIS* session, const rt_call_target* target,
                                           value_record* arguments, std::uint32_t count, std::uint16_t slot,
                                           std::uint32_t is_event, std::uint32_t strict) {
    std::uint32_t result = rtRoutineExec(session, target, arguments, count, slot, is_event, strict);
    const expr_stack_slot* returned = session->last_return_record;
    return result >= routine_failed || !returned ? result : returned->value.bits;
}

std::uint32_t rtRoutineSearch(COB_THIS* session, const rt_call_target* target, const char16_t* name,
                              const value_record* arguments, std::uint32_t count, std::uint32_t is_event,
                              std::uint16_t* slot) {
    *slot = no_index;
    called_class called = find_class(session, *target);
    if (!called.runtime_class) return 0;
    ob_group* group = called.runtime_class->group;
    ob_class_id class_id = called.runtime_class->class_id;
    std::uint32_t has_script, status;
    if (rt_lookup_routine_by_args(session, &group, &class_id, name, arguments, count, is_event, slot,
                                  &has_script, &status) &&
        (!is_event || has_script))
        return 1;
    *slot = no_index;
    return 0;
}

std::uint32_t rt_create_obinst(COB_THIS* session, const char16_t* class_name, OB_OBJECT** object) {
    std::uint16_t group_id;
    ob_class_hndl handle = ob_global_reference(session, class_name, &group_id);
    *object = class_of(handle) == no_class ? nullptr : ob_create_obinst(session, handle);
    return *object != nullptr;
}
