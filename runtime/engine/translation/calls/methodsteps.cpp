// Calls of methods, also on the own object, and of create events.
#include "../patterns/lending.h"
#include "../translations.h"
#include "callsteps.h"
#include "callways.h"
#include "engine/errornumbers.h"
#include "objmgr/activities.h"
#include "objmgr/prototypes.h"
#include "systemtypes/base.h"

namespace engine {

namespace {

const call_target* find_method(COB_THIS* session, const rt_instruction* ip,
                               const OB_RUNTIME_CLASS* runtime_class) {
    return find_target(session, runtime_class, method_slot(ip), static_cast<std::uint32_t>(ip[1].a));
}

position call_library(COB_THIS* session, const rt_instruction* ip, frame* at, const call_target& target,
                      OB_OBJECT* object) {
    auto count = static_cast<std::uint32_t>(ip[1].a);
    session->pcode_pc = behind_call(*at->translated, ip + 1);
    if (objmgr::run_routine(session, target.routine, object, count) < 0 || session->stop_requested)
        return fail_call(session, at, error::bad_function);
    return finish_native_call(session, count + 1, end_of_call(ip + 1), at);
}

// In b: whether the arguments can be passed lightly (call_target::is_light). `undecided` until there is an
// object whose class has a script.
enum light_arguments { unfit, fitting, undecided };

// Calls a method that can't be called lightly.
[[gnu::noinline]] position call_long_method(COB_THIS* session, const rt_instruction* ip, frame* at,
                                            const call_target& target) {
    if (skips_event(ip + 1, at, target)) NEXT(ip + 2, at);
    OB_OBJECT* object = called_object(ip, at);
    complete(session, ip, at);
    if (ip->b == undecided && target.is_light) {
        const_cast<rt_instruction*>(ip)->b = fit(session, target) ? fitting : unfit;
        return run_again(session, ip, at);
    }
    auto count = static_cast<std::uint32_t>(ip[1].a);
    if (target.code && objmgr::prepare_arguments(session, target.routine, count, false))
        return open_script(session, ip + 1, at, target, object);
    const routine_kind kind = target.routine.prototype().kind();
    if (kind == routine_external ||
        (kind == routine_extension && objmgr::prepare_arguments(session, target.routine, count, false)))
        return call_library(session, ip, at, target, object);
    return run_method_opcodes(session, ip, at);
}

called_classes* classes_of(const rt_instruction* ip) { return static_cast<called_classes*>(ip->data); }

// Remembers the method of a class. Stands apart from the step, which must end with a jump.
[[gnu::noinline]] bool learn_method(COB_THIS* session, const rt_instruction* ip,
                                    const OB_RUNTIME_CLASS* runtime_class) try {
    const call_target* target = find_method(session, ip, runtime_class);
    if (!target) return false;
    if (!ip->data) const_cast<rt_instruction*>(ip)->data = &session->translations->called.emplace_back();
    classes_of(ip)->add({runtime_class, target});
    return true;
} catch (const std::bad_alloc&) {
    return false;
}

[[gnu::noinline]] position remember_method(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    return learn_method(session, ip, called_object(ip, at)->runtime_class)
               ? run_again(session, ip, at)
               : run_method_opcodes(session, ip, at);
}

// Calls a method that is looked up by the object's class.
position call_any_method(COB_THIS* session, const rt_instruction* ip, frame* at) {
    OB_OBJECT* object = called_object(ip, at);
    if (!object || !object->runtime_class) [[unlikely]]
        return bail_out(session, ip, at);
    if (!ip->data) [[unlikely]]
        return remember_method(session, ip, at);
    const called_classes::entry& known = classes_of(ip)->at(object->runtime_class);
    if (known.runtime_class != object->runtime_class) [[unlikely]]
        return remember_method(session, ip, at);
    const call_target& target = *known.target;
    if (!target.is_light || ip->b != fitting) return call_long_method(session, ip, at, target);
    frame* callee = reinterpret_cast<frame*>(&slot(at, first_argument(ip + 1) + target.frame_distance));
    if (is_full(session, callee)) [[unlikely]]
        return bail_out(session, ip, at);
    callee->translated = target.code;
    return enter_lightly(session, ip + 1, at, callee, object, target.start);
}

// An object of a second class has come: from now on methods are looked up by class. Frames that need what the
// instruction knew are completed before.
[[gnu::noinline]] position meet_other_class(COB_THIS* session, const rt_instruction* ip, frame* at) {
    OB_OBJECT* object = called_object(ip, at);
    if (!object || object->runtime_class == ip->data) return bail_out(session, ip, at);
    complete(session, ip, at);
    take_back_arguments(session, at, ip);
    auto* call = const_cast<rt_instruction*>(ip);
    call->run = call_any_method;
    call->data = nullptr;
    call[1].start = nullptr;
    return run_again(session, ip, at);
}

// Calls the method for the class in `bits`, of which all objects have been so far.
position call_method(COB_THIS* session, const rt_instruction* ip, frame* at) {
    OB_OBJECT* object = called_object(ip, at);
    frame* callee = reinterpret_cast<frame*>(&slot(at, ip[1].b));
    if (!object || object->runtime_class != ip->data || is_full(session, callee)) [[unlikely]]
        return meet_other_class(session, ip, at);
    return enter_lightly(session, ip + 1, at, callee, object, ip[1].start);
}

void link_light_method(rt_instruction* call, frame* at, const call_target& target, step* run,
                       const OB_OBJECT* object) {
    const std::int32_t first = first_argument(call + 1);
    lend_arguments(at, call, first, *target.code, object);
    call[1].b = first + target.frame_distance;
    call[1].start = target.start;
    call->run = run;
}

// ---- methods of ancestors

position call_inherited(COB_THIS* session, const rt_instruction* ip, frame* at) {
    frame* callee = reinterpret_cast<frame*>(&slot(at, ip[1].b));
    if (!at->object || is_full(session, callee)) [[unlikely]]
        return bail_out(session, ip, at);
    return enter_lightly(session, ip + 1, at, callee, at->object, ip[1].start);
}

position call_long_inherited(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!at->object) [[unlikely]]
        return bail_out(session, ip, at);
    return call_long_method(session, ip, at, target_in(ip));
}

// ---- new objects

// Fails as if the create event had found the stack full.
[[gnu::noinline]] position refuse_object(COB_THIS* session, const rt_instruction* call, frame* at) {
    complete(session, call, at);
    note_failed_beginning(call, at);
    objmgr::make_room(session, static_cast<std::uint32_t>(call->b) / sizeof(expr_stack_slot));
    return leave(at);
}

}  // namespace

position call_method_first(COB_THIS* session, const rt_instruction* ip, frame* at) {
    OB_OBJECT* object = called_object(ip, at);
    if (!object || !object->runtime_class) return bail_out(session, ip, at);
    complete(session, ip, at);
    auto* call = const_cast<rt_instruction*>(ip);
    const call_target* target = find_method(session, ip, object->runtime_class);
    call->b = !target ? unfit : target->is_empty ? undecided : fit(session, *target) ? fitting : unfit;
    call->data = call->b == fitting ? object->runtime_class : nullptr;
    if (call->b == fitting)
        link_light_method(call, at, *target, call_method, object);
    else
        call->run = call_any_method;
    return run_again(session, ip, at);
}

position call_inherited_first(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    const call_target* target = find_in_class(session, *at->translated, static_cast<std::uint16_t>(ip->bits),
                                              method_slot(ip), ip[1].a);
    if (!target) return run_method_opcodes(session, ip, at);
    auto* call = const_cast<rt_instruction*>(ip);
    call->data = const_cast<call_target*>(target);
    if (fit(session, *target))
        link_light_method(call, at, *target, call_inherited, nullptr);
    else
        call->run = call_long_inherited;
    return run_again(session, ip, at);
}

position begin_object(COB_THIS* session, const rt_instruction* ip, frame* at) {
    frame* callee = reinterpret_cast<frame*>(&slot(at, ip->b));
    if (is_full(session, callee)) [[unlikely]]
        return refuse_object(session, ip, at);
    return enter_lightly(session, ip, at, callee, new_object(ip, at), ip->start);
}

bool link_beginning(COB_THIS* session, const OB_RUNTIME_CLASS* its_class, rt_instruction& call) {
    const call_target* target = find_target(session, its_class, system_type::kernobject::slot::create, 0);
    if (!target || !target->is_light) return false;
    call.b = call.c + target->frame_distance;
    call.start = target->start;
    call.run = begin_object;
    return true;
}

}  // namespace engine
