#include "callsteps.h"

#include "../../loop.h"
#include "../../machine/hotcode.h"
#include "../../results.h"
#include "../patterns/lending.h"
#include "../steps/steps.h"
#include "../translations.h"
#include "callways.h"
#include "engine/errornumbers.h"
#include "engine/runstate.h"
#include "objmgr/activities.h"
#include "objmgr/computing.h"
#include "objmgr/prototypes.h"
#include "systemtypes/functions.h"

namespace engine {

namespace {

// ---- functions, and the events of ancestors, which run on the caller's object

template <bool on_own_object>
position call_function(COB_THIS* session, const rt_instruction* ip, frame* at) {
    frame* callee = reinterpret_cast<frame*>(&slot(at, ip->b));
    if (is_full(session, callee)) [[unlikely]]
        return bail_out(session, ip, at);
    return enter_lightly(session, ip, at, callee, on_own_object ? at->object : nullptr, ip->start);
}

position call_exactly(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    return run_opcodes(session, ip + 1, at);
}

// Calls a script whose arguments must be converted, or an event without a script.
template <bool on_own_object>
position call_script(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const call_target& target = target_in(ip);
    if (skips_event(ip, at, target)) NEXT(ip + 1, at);
    complete(session, ip, at);
    if (!target.code ||
        !objmgr::prepare_arguments(session, target.routine, static_cast<std::uint32_t>(ip->a), false))
        return run_opcodes(session, ip + 1, at);
    return open_script(session, ip, at, target, on_own_object ? at->object : nullptr);
}

template <bool on_own_object>
position link_function(COB_THIS* session, rt_instruction* call, frame* at, const call_target* target) {
    if (!target) {
        call->run = call_exactly;
    } else if (fit(session, *target)) {
        call->b = call->c + target->frame_distance;
        call->start = target->code->start();
        call->run = call_function<on_own_object>;
        lend_arguments(at, call, call->c, *target->code);
    } else {
        call->data = const_cast<call_target*>(target);
        call->run = call_script<on_own_object>;
    }
    return run_again(session, call, at);
}

// ---- system functions

// Reports the end of a call whose function has itself begun a trace.
[[gnu::noinline]] void tell_end_of_system_call(COB_THIS* session, const rt_instruction* ip, const frame* at) {
    const std::uint16_t slot = at->translated->code->code[ip->pc + 1 + 2 + 1];
    const ob_class_hndl functions =
        class_handle(session->system_typedef_group_id, system_type::systemfunctions::id);
    objmgr::told_call{functions, slot, nullptr}.tell(session, moment::exit);
}

position call_system(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    auto count = static_cast<std::uint32_t>(ip->a);
    session->pcode_pc = behind_call(*at->translated, ip);
    if (!objmgr::run_native(session, reinterpret_cast<objmgr::native_routine>(ip->data), nullptr, count))
        [[unlikely]]
        return fail_call(session, at, error::bad_function);
    if (is_told(session, activity::routine)) [[unlikely]]
        tell_end_of_system_call(session, ip, at);
    return finish_native_call(session, count, ip + 1, at);
}

// Calls the function through objmgr::run_routine, which reports the call.
position call_told(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    auto count = static_cast<std::uint32_t>(ip->a);
    session->pcode_pc = behind_call(*at->translated, ip);
    if (objmgr::run_routine(session, target_in(ip).routine, nullptr, count) < 0 || session->stop_requested)
        return fail_call(session, at, error::bad_function);
    return finish_native_call(session, count, ip + 1, at);
}

bool is_simple(const value_record& value) {
    return value.type < simple_type_count && !value.is_array() && value.kind() != storage_kind::constant &&
           !value.is_packet();
}

// Computes the result in the place of the first argument. False when nothing has happened.
[[gnu::noinline]] bool computes(COB_THIS* session, const rt_instruction* ip, frame* at) {
    auto count = static_cast<std::uint32_t>(ip->a);
    expr_stack_slot* first = &slot(at, ip->c);
    for (std::uint32_t i = 0; i < count; ++i)
        if (!is_simple(first[i].value)) return false;
    expr_stack_slot* result = objmgr::result_register(session);
    if (!objmgr::try_computing(session, reinterpret_cast<objmgr::native_routine>(ip->data), first, count,
                               *result))
        return false;
    for (std::uint32_t i = 0; i < count; ++i)
        if (first[i].flags & expr_stack_slot::owns_value) objmgr::release_owned(session, first[i]);
    move_operand(*first, *result);
    first->flags = 0;
    objmgr::own(*first);
    result->value.bits = 0;
    return true;
}

// Computes the result at once if possible. Otherwise, as after a failure, the function is called in full,
// which also raises its error.
position call_computing(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!computes(session, ip, at)) [[unlikely]]
        return call_system(session, ip, at);
    NEXT(ip + 1, at);
}

// Prepares a call of a system function. Its arguments are checked here once: their kinds are always the same.
bool link_native(COB_THIS* session, rt_instruction* call, const call_target* target) {
    if (!target || target->routine.prototype().kind() != routine_system ||
        !objmgr::prepare_arguments(session, target->routine, static_cast<std::uint32_t>(call->a), false))
        return false;
    const ob_called_routine& routine = target->routine;
    if (is_told(session, activity::routine)) {
        call->data = const_cast<call_target*>(target);
        call->run = call_told;
        return true;
    }
    // Binding may fail with an error, which is the exact loop's business.
    call->data = std::atomic_ref(routine.slot->entry_point).load(std::memory_order_relaxed);
    if (call->data) call->run = routine.prototype().only_computes() ? call_computing : call_system;
    return true;
}

}  // namespace

position count_call(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (--const_cast<rt_instruction*>(ip)->bits == 0) [[unlikely]]
        machine::write_routine(session, owner_of(ip));
    NEXT(ip + 1, at);
}

position call_first(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // Finding the routine may load groups, which needs complete frames.
    complete(session, ip, at);
    auto* call = const_cast<rt_instruction*>(ip);
    const call_target* target = find_named_function(session, *at->translated, ip);
    if (link_native(session, call, target)) return run_opcodes(session, ip + 1, at);
    return link_function<false>(session, call, at, target);
}

position call_ancestor_event_first(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    const std::uint16_t* words = session->pcode_pc;
    return link_function<true>(session, const_cast<rt_instruction*>(ip), at,
                               find_in_class(session, *at->translated, words[3], words[1], ip->a));
}

position call_system_first(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    auto* call = const_cast<rt_instruction*>(ip);
    const call_target* target =
        find_system_function(session, static_cast<std::uint16_t>(ip->b), static_cast<std::uint32_t>(ip->a));
    if (!link_native(session, call, target)) call->run = call_exactly;
    return run_opcodes(session, ip + 1, at);
}

}  // namespace engine
