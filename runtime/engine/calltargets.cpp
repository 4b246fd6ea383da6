/*
 * Works out what a call must know about the routine it reaches, once for each class, slot and
 * argument count, and keeps it with the session. find_target looks in the session's table and on a
 * miss has describe fetch the routine's script and its translation. The caller then asks fit, with
 * the actual arguments, whether this call can take the light way. fit reads the translated code,
 * which is there whenever is_light is set, so it tests that flag first.
 */
#include "calltargets.h"

#include "translations.h"

namespace engine {

namespace {

call_target describe(COB_THIS* session, const ob_called_routine& routine, std::uint32_t arguments) {
    const ob_prototype& prototype = routine.prototype();
    call_target target{routine, nullptr, nullptr, false, 0};
    bool is_script = prototype.kind() == routine_script || prototype.kind() == routine_global_reference;
    // Whatever leaves early here keeps null code and is_light false, so that fit refuses it.
    if (!is_script || prototype.routine_id == no_index) return target;
    std::uint32_t inherited;
    target.body = ob_fetch_routine(routine.record, prototype.routine_id, &inherited);
    if (!target.body) return target;
    target.code = translation_for(session, target.body, routine.group, routine.record->header->class_id,
                                  prototype.module_index, prototype.argument_count());
    if (!target.code) return target;
    target.is_light = !target.code->releases && prototype.argument_count() == arguments;
    target.frame_distance = static_cast<std::int32_t>(target.code->variable_count * sizeof(expr_stack_slot));
    return target;
}

}  // namespace

const call_target* find_target(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class, std::uint16_t slot,
                               std::uint32_t arguments) {
    // A routine that isn't found leaves an empty entry: the result is null, and the next call
    // searches again.
    std::unique_ptr<call_target>& known = targets_of(session)[{runtime_class, slot, arguments}];
    if (!known)
        if (ob_called_routine routine = objmgr::find_routine(session, runtime_class, slot))
            known = std::make_unique<call_target>(describe(session, routine, arguments));
    return known.get();
}

bool fit(const call_target& target, const expr_stack_slot* arguments) {
    if (!target.is_light) return false;
    for (std::uint32_t i = 0; i < target.code->parameters; ++i) {
        const value_record &declared = target.code->routine->locals.entry(i)->value,
                           &given = arguments[i].value;
        // Types must be equal, as nothing is converted on the light way.
        if (declared.type != given.type || given.is_array() || given.reference_mode()) return false;
    }
    return true;
}

}  // namespace engine
