// Calls that scripts make of objects, classes and events, and the evaluation of expressions for a debugger.
//
// The arguments are the topmost operands, the object of a call lies below them. A descriptor in the constant
// pool of the running group tells which routine of which class is called.
#include "values/dynamiccalls.h"
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "engine/missingobject.h"
#include "engine/pendingexception.h"
#include "objmgr/callscopes.h"
#include "objmgr/classes.h"
#include "objmgr/loader.h"
#include "objmgr/remoteobject.h"
#include "objmgr/tracecategories.h"
#include "objmgr/variables.h"
#include "shr/text.h"

namespace {

struct call_descriptor {
    std::uint16_t slot;
    std::uint16_t class_id;  // 0xC000 for the object's own class
    std::uint32_t name;
};
static_assert(sizeof(call_descriptor) == 8);

ob_group* running_group(COB_THIS* session) {
    return find_group(session, group_of(session->running_class_handle));
}

// Whether the routine must be searched by name and arguments: for a proxy that doesn't know the real class of
// its object, and in development if the class has changed since the call was compiled.
bool must_be_searched(COB_THIS* session, OB_OBJECT* object, const OB_RUNTIME_CLASS* runtime_class,
                      const ob_group* running) {
    if (object->isRemote()) {
        const OB_OBJECT_REMOTE* proxy = as_proxy(object);
        return !proxy || !proxy->has_real_class();
    }
    if (!session->development_env || !running || running->id == session->system_typedef_group_id)
        return false;
    ob_group* group = runtime_class->group;
    std::uint32_t status;
    bool is_newer = group->modified > running->built;
    if (is_newer &&
        !ob_is_an_ancestor(session, find_group(session, running->id), class_of(session->running_class_handle),
                           group, runtime_class->class_id, &status))
        return true;
    return ob_is_ancestor_newer(session, group, runtime_class->class_id);
}

// Reports a failed call. Returns 0 for that, else 1.
std::uint32_t finish(COB_THIS* session, ob_status done) {
    if (done < 0) objmgr::report_failed_call(session, done, error::bad_function);
    return done >= 0;
}

ob_status call_object(OB_OBJECT* object, OB_RUNTIME_CLASS* asked, std::uint16_t slot, const char16_t* name,
                      std::uint32_t count, std::uint16_t flags) {
    std::uint32_t mode = flags & call_event ? 1 : 0;
    switch (flags & (call_posted | call_by_name)) {
        case call_posted: return object->invokeStaticAsync(asked, slot, count, nullptr);
        case call_by_name: return object->invokeDynamic(asked, mode, name, count, nullptr, nullptr);
        case call_posted | call_by_name: return object->invokeDynamicAsync(asked, mode, name, count, nullptr);
        default: return object->invokeStatic(asked, slot, count, nullptr, nullptr);
    }
}

}  // namespace

std::uint32_t ot_process_dotfunccall(COB_THIS* session, std::uint32_t reference, std::uint32_t count,
                                     std::uint16_t flags) {
    shr::trace_scope trace(session->trace, trace::invocation, "ot_process_dotfunccall");
    const value_record& target = (session->expr_stack_top - count - 1)->value;
    auto* object = target.is_null() ? nullptr : target.pointer<OB_OBJECT>();
    if (!object) {
        // If the error is ignored, the script goes on with a null result.
        expr_stack_slot* const result = objmgr::begin_call(session, nullptr);
        if (!result) return 0;
        result->flags |= expr_stack_slot::is_set;
        objmgr::end_call(session);
        return engine::raise_missing_object(session, count + 1);
    }
    ob_group* group = running_group(session);
    const auto* descriptor = static_cast<const call_descriptor*>(ob_get_const(session, group, reference));
    if (!descriptor) return 0;
    const auto* name = static_cast<const char16_t*>(ob_get_const(session, group, descriptor->name));
    std::uint16_t slot = descriptor->slot;
    OB_RUNTIME_CLASS* asked = descriptor->class_id == no_class
                                  ? nullptr
                                  : ob_get_runtime_class(session, group, descriptor->class_id);
    const OB_RUNTIME_CLASS* runtime_class = asked ? asked : ob_get_obinst_record(object);
    if (runtime_class && !(flags & call_by_name) && must_be_searched(session, object, runtime_class, group)) {
        ob_called_routine found;
        ob_status result =
            objmgr::find_routine_named(session, runtime_class, name, flags & call_event, count, &found);
        bool has_script = found && found.prototype().routine_id != no_index;
        if (flags & call_event && !has_script && !object->isRemote()) {
            objmgr::drop_last_result(session);
            return 1;
        }
        if (result < 0 && !(flags & call_event)) return finish(session, result);
        if (found) slot = found.prototype().slot;
    }
    return call_object(object, asked, slot, name, count, flags) >= 0;
}

std::uint32_t ot_process_classcall(COB_THIS* session, std::uint16_t group_id, ob_class_entry* record,
                                   std::uint16_t routine_id, std::uint16_t count, std::uint16_t flags) {
    if (!record) return 0;
    OB_RUNTIME_CLASS* runtime_class = record->runtime_class.load(std::memory_order_acquire);
    if (!runtime_class)
        runtime_class =
            ob_get_runtime_class(session, find_group(session, group_id), record->header->class_id);
    if (!runtime_class) return 0;
    ob_status done =
        flags & call_posted
            ? ob_post_method_call(runtime_class, session, nullptr, routine_id, count, nullptr)
            : ob_invoke_native_method(runtime_class, session, nullptr, routine_id, count, nullptr, nullptr);
    return finish(session, done);
}

std::uint32_t ot_process_eventcall(COB_THIS* session, std::uint16_t routine_id, std::uint16_t count,
                                   std::uint16_t class_id) {
    OB_RUNTIME_CLASS* runtime_class = ob_get_runtime_class(session, running_group(session), class_id);
    if (!runtime_class) return 0;
    return finish(session, ob_invoke_native_method(runtime_class, session, session->current_object,
                                                   routine_id, count, nullptr, nullptr));
}

expr_stack_slot* ot_eval_expr(COB_THIS* session, ob_group* group, ob_class_entry* record, ob_pcode_blk* code,
                              value_record* result) {
    session->stop_requested = 0;
    objmgr::nesting_scope nesting(session);
    const bool is_debugged = session->debugger || session->run_mode == mode_debug;
    if (!objmgr::begin_call(session, is_debugged ? session->current_object : nullptr)) return nullptr;
    ob_group* outer = std::exchange(session->current_group, group);
    expr_stack_slot* first = session->expr_stack_top;
    ob_status done = rt_execute_pcode(session, record, code);
    session->current_group = outer;
    objmgr::end_call(session);
    bool has_value = session->expr_stack_top > first;
    expr_stack_slot* value = has_value ? session->expr_stack_top - 1 : nullptr;
    if (done < 0 || session->pending_exception) value = nullptr;
    if (value) objmgr::keep_operand(session, *value, *result);
    objmgr::cut_stack(session, first);
    // The debugger may evaluate another expression at the same stop, which must not find this error.
    if (session->debugger && session->pending_exception) engine::set_pending_exception(session, nullptr);
    return value;
}

void ot_dbg_funccall(COB_THIS* session, const char16_t* verb, ob_group* group, std::uint16_t class_id,
                     const char16_t* name) {
    auto upper = [](const char16_t* text) {
        std::u16string copy(text ? text : u"");
        shr_text_upper(copy.data());
        return copy;
    };
    const char16_t* class_name = ob_class_name(session, class_handle(group->id, class_id));
    trace_line(session, trace::calls, "%s %s for class %s, lib entry %s\n", verb, upper(name).c_str(),
               upper(class_name).c_str(), upper(ob_get_group_name(session, group->id)).c_str());
}
