/*
 * Runs the call instructions of translated code: functions, system functions and methods. The
 * first run of an instruction looks up its target, writes what it found into the instruction
 * together with a faster handler, and runs it again. Light routines get a frame directly above the
 * operands, and the loop simply moves there. Other scripts are opened as routines through objmgr,
 * and what fits neither way runs opcode by opcode. Those slower ways, and the system functions,
 * work on the session itself, so they call complete first. A position with a null instruction
 * reports that a call failed.
 */
#include "callsteps.h"

#include "calltargets.h"
#include "loop.h"
#include "prototypes.h"
#include "results.h"
#include "steps.h"
#include "systemtypes.h"
#include "translations.h"

namespace engine {

namespace {

constexpr ob_class_id system_functions = system_type::systemfunctions::id;

// The stack has a reserve that holds the operands of any routine.
inline bool is_full(COB_THIS* session, const frame* next) {
    return reinterpret_cast<const expr_stack_slot*>(next) > session->expr_stack_limit;
}

// The call has not taken place: its arguments are empty.
position fail_call(COB_THIS* session, const rt_instruction* call, frame* at) {
    for (std::int32_t i = 0; i < call->a; ++i)
        push(session).value = {0, value_word::inline32 | value_flag::null, type_any};
    // A pending exception is enough to tell of the failure, so routine_failed is set only without
    // one.
    if (!session->pending_exception) session->routine_failed = 1;
    return {nullptr, at};
}

// Opens the routine as native code does. The operands are complete.
[[gnu::noinline]] bool open(COB_THIS* session, const rt_instruction* call, const frame* at,
                            const call_target& target, OB_OBJECT* object) {
    auto count = static_cast<std::uint32_t>(call->a);
    const ob_prototype& prototype = target.routine.prototype();
    const objmgr::routine_names names{target.routine.group->id, target.routine.record->header->class_id,
                                      prototype.module_index, prototype.is_event() ? 2u : 1u, count};
    // Set before the routine opens, while the session's place is still that of the caller.
    session->pcode_pc = behind_call(*at->translated, call);
    if (!objmgr::begin_call(session, object)) return false;
    // From here on begin_call has succeeded, so a routine that fails to open needs end_call to
    // undo it. When begin_call itself fails there is nothing to end.
    if (objmgr::open_routine(session, target.body, names, count) != 1) {
        objmgr::end_call(session);
        return false;
    }
    frame* opened = session->call_stack_list;
    adopt(session, opened, target.code);
    opened->caller_call = call;
    enter(session, opened, *target.code);
    return true;
}

// Goes on in this loop.
position open_script(COB_THIS* session, const rt_instruction* call, frame* at, const call_target& target,
                     OB_OBJECT* object) {
    if (!open(session, call, at, target, object)) return fail_call(session, call, at);
    // open has made the new routine the head of call_stack_list, so that is the frame to go on
    // with.
    NEXT(target.code->entry(target.code->code->code), session->call_stack_list);
}

position fail_system_call(COB_THIS* session, frame* at) {
    constexpr std::uint32_t bad_function = 20521;
    if (!session->stop_requested) objmgr::report_failed_call(session, status::fail, bad_function);
    // Tested after the report, so that an exception the report leaves pending counts.
    if (!session->pending_exception) session->routine_failed = 1;
    return {nullptr, at};
}

// The call knows its routine now.
position run_again(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // The handler must have changed ip->run or filled the entry it looks for before it comes here.
    // Otherwise NEXT would enter the same handler in the same state and go round forever.
    take_back(session, ip, at);
    NEXT(ip, at);
}

// Runs the opcodes of the call one by one.
position run_opcodes(COB_THIS* session, std::uint32_t count, const rt_instruction* next, frame* at) {
    // Each opcode is taken from pcode_pc, which the one before has moved on. The count must cover
    // the same opcodes as the instructions up to next: functions pass 3 and ip + 1, methods 2 and
    // ip + 2.
    for (; count; --count) {
        call_handler(session, session->pcode_pc);
        if (session->pending_exception || session->routine_failed) return {nullptr, at};
    }
    return proceed(session, next, at);
}

// Of PUSH_FUNC_CLASS and the call behind it.
const call_target* find_function(COB_THIS* session, const rt_instruction* ip, const rt_translation& caller) {
    // Word 0 is PUSH_FUNC_CLASS with its operands in words 1 and 2. The call is word 3, so its
    // first operand, the slot, is word 1 + 2 + 1 = 4.
    const std::uint16_t* words = caller.code->code + ip->pc;
    std::uint16_t index = words[1], slot = words[1 + 2 + 1];
    ob_group* group = caller.group;
    ob_class_entry* record = ob_get_class_entry(session, &group, caller.class_id);
    // Gets the addresses of group, record and index and may redirect them, so the lines below must
    // use the values it leaves.
    if (!record || !ob_func_indirect(session, &group, &record, &index)) return nullptr;
    const OB_RUNTIME_CLASS* runtime_class = ob_get_runtime_class(session, group, record->header->class_id);
    return runtime_class ? find_target(session, runtime_class, slot, static_cast<std::uint32_t>(ip->a))
                         : nullptr;
}

// The opcodes in front of a call push references or values each time, so they are looked at once.
bool is_known_native(COB_THIS* session, const rt_instruction* call, const call_target* target) {
    // call_system does not prepare arguments again, so a yes here holds for all later runs of the
    // instruction.
    return target && target->routine.prototype().kind() == routine_system &&
           objmgr::prepare_arguments(session, target->routine, static_cast<std::uint32_t>(call->a), false);
}

}  // namespace

// ---- functions

position call_first(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // Finding the routine may load groups.
    complete(session, ip, at);
    // The translation is changed in place: a is kept, while run and the fields that the chosen
    // handler reads are filled in.
    auto* call = const_cast<rt_instruction*>(ip);
    const call_target* target = find_function(session, ip, *at->translated);
    if (is_known_native(session, ip, target)) {
        call->data = const_cast<call_target*>(target);
        call->run = call_system;
    } else if (!target || !target->code) {
        call->run = call_exactly;
    } else if (!target->code->uses_self && fit(*target, &slot(at, ip->c))) {
        // Only code that does not use its object gets here, because call_function puts none into
        // the frame. Offsets count bytes from the caller's frame: with c at 160 and a distance of
        // 96, the new frame starts at 256.
        call->b = ip->c + target->frame_distance;
        call->start = target->code->start();
        call->run = call_function;
    } else {
        call->data = const_cast<call_target*>(target);
        call->run = call_script;
    }
    return run_again(session, ip, at);
}

// Touches no session state: the arguments stay where they are, and the new frame merely links back
// to the caller and the call. If the frame would pass the stack limit, bail_out takes over before
// anything is written.
position call_function(COB_THIS* session, const rt_instruction* ip, frame* at) {
    frame* callee = reinterpret_cast<frame*>(&slot(at, ip->b));
    if (is_full(session, callee)) [[unlikely]]
        return bail_out(session, ip, at);
    callee->return_to = at;
    callee->call = ip;
    NEXT(ip->start, callee);
}

position call_script(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    const auto& target = *static_cast<const call_target*>(ip->data);
    // Arguments differ from call to call, so they are prepared each time. If that is refused, the
    // opcodes do the whole call.
    if (!objmgr::prepare_arguments(session, target.routine, static_cast<std::uint32_t>(ip->a), false))
        return call_exactly(session, ip, at);
    return open_script(session, ip, at, target, nullptr);
}

// PUSH_FUNC_CLASS, the call and POP_N_TIMES.
position call_exactly(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    return run_opcodes(session, 3, ip + 1, at);
}

// ---- system functions

namespace {

// Two opcodes, one with two operands and one with three, make 7 words. With the 2 words of
// POP_N_TIMES, call_system moves pcode_pc by 9 in all.
constexpr std::uint32_t words_of_call = 1 + 2 + 1 + 3;

// A result that is set, and neither in its own cell nor an object.
inline bool moves_at_once(const expr_stack_slot& result) {
    constexpr std::uint32_t types = 1u << type_int | 1u << type_uint | 1u << type_long | 1u << type_ulong |
                                    1u << type_boolean | 1u << type_char | 1u << type_string;
    // The test against 32 must come before the shift, which is undefined for a 32-bit number from
    // 32 on.
    return result.flags & expr_stack_slot::is_set && !result.value.is_array() && result.value.type < 32 &&
           types >> result.value.type & 1;
}

const call_target* find_system_function(COB_THIS* session, const rt_instruction* ip) {
    ob_group* group = session->system_typedef_group;
    const ob_class_entry* record = ob_get_class_entry(session, &group, system_functions);
    const OB_RUNTIME_CLASS* functions =
        record ? ob_get_runtime_class(session, group, system_functions) : nullptr;
    return functions ? find_target(session, functions, static_cast<std::uint16_t>(ip->b),
                                   static_cast<std::uint32_t>(ip->a))
                     : nullptr;
}

}  // namespace

position call_system_first(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    auto* call = const_cast<rt_instruction*>(ip);
    const call_target* target = find_system_function(session, ip);
    // May be null, but then the handler is call_exactly, which does not read it.
    call->data = const_cast<call_target*>(target);
    call->run = is_known_native(session, ip, target) ? call_system : call_exactly;
    return run_again(session, ip, at);
}

position call_system(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    const auto& target = *static_cast<const call_target*>(ip->data);
    auto count = static_cast<std::uint32_t>(ip->a);
    objmgr::native_routine body = objmgr::native_body(session, target.routine);
    // Must come before pcode_pc moves, since call_exactly starts with the first opcode of the
    // call.
    if (!body) [[unlikely]]
        return call_exactly(session, ip, at);
    session->pcode_pc += words_of_call;
    if (!objmgr::run_native(session, body, nullptr, count)) [[unlikely]]
        return fail_system_call(session, at);
    expr_stack_slot& returned = *session->last_return_record;
    if (moves_at_once(returned)) [[likely]] {
        const value_record value = returned.value;
        // The value moves to the operand stack, so the return record is emptied. Otherwise a
        // string would belong to both.
        returned.value.bits = 0;
        returned.flags = 0;
        // The arguments go first, so that the result takes the place of the first of them.
        drop(session, count);
        expr_stack_slot& pushed = push(session);
        pushed.value = value;
        pushed.group_id = no_index;
        own(pushed);
    } else {
        // Objects, arrays, unset results and the other types take the longer way through the
        // result register, as in the exact opcodes.
        expr_stack_slot* result = objmgr::result_register(session);
        if (!take_call_result(session, result)) return {nullptr, at};
        replace_by_result(session, count, result);
    }
    session->pcode_pc += 2;  // POP_N_TIMES is done, also for the exact loop
    return proceed(session, ip + 1, at);
}

// ---- methods

namespace {

// A method call is a pair of instructions: ip tells where the object is and which slot is called,
// ip[1] holds the number of arguments. The object may be null, so handlers test it before they
// read its class.
inline OB_OBJECT* called_object(const rt_instruction* ip, frame* at) {
    return slot(at, ip->a).value.pointer<OB_OBJECT>();
}
inline std::uint16_t method_slot(const rt_instruction* ip) { return static_cast<std::uint16_t>(ip->c); }

const call_target* find_method(COB_THIS* session, const rt_instruction* ip,
                               const OB_RUNTIME_CLASS* runtime_class) {
    return find_target(session, runtime_class, method_slot(ip), static_cast<std::uint32_t>(ip[1].a));
}

// A script that is no light one, or whatever else.
[[gnu::noinline]] position call_long_method(COB_THIS* session, const rt_instruction* ip, frame* at,
                                            const call_target& target) {
    OB_OBJECT* object = called_object(ip, at);
    complete(session, ip, at);
    auto count = static_cast<std::uint32_t>(ip[1].a);
    // The second instruction is passed on as the call, because open and fail_call read the number
    // of arguments from its a.
    if (target.code && objmgr::prepare_arguments(session, target.routine, count, false))
        return open_script(session, ip + 1, at, target, object);
    return run_opcodes(session, 2, ip + 2, at);
}

[[gnu::noinline]] position remember_method(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    const OB_RUNTIME_CLASS* runtime_class = called_object(ip, at)->runtime_class;
    const call_target* target = runtime_class ? find_method(session, ip, runtime_class) : nullptr;
    // Nothing is remembered here, so the next run searches again.
    if (!target) return run_opcodes(session, 2, ip + 2, at);
    // The entry keeps class and slot besides the target, since call_any_method compares both
    // before it trusts what it finds at this place.
    methods_of(session).at(runtime_class, method_slot(ip)) = {runtime_class, target, method_slot(ip)};
    return run_again(session, ip, at);
}

// From now on the class is looked up each time. Frames that need what the instruction knew are completed
// before.
[[gnu::noinline]] position meet_other_class(COB_THIS* session, const rt_instruction* ip, frame* at) {
    OB_OBJECT* object = called_object(ip, at);
    // call_method comes here for three reasons. With a null object, or with the expected class but
    // a full stack, the instruction stays as it is; only another class changes it for good.
    if (!object || object->runtime_class == ip->data) return bail_out(session, ip, at);
    complete(session, ip, at);
    auto* call = const_cast<rt_instruction*>(ip);
    call->run = call_any_method;
    call[1].start = nullptr;
    return run_again(session, ip, at);
}

}  // namespace

position call_method_first(COB_THIS* session, const rt_instruction* ip, frame* at) {
    OB_OBJECT* object = called_object(ip, at);
    if (!object || !object->runtime_class) return bail_out(session, ip, at);
    complete(session, ip, at);
    auto* call = const_cast<rt_instruction*>(ip);
    const call_target* target = find_method(session, ip, object->runtime_class);
    // Methods leave one slot free above the arguments, so the frame starts a slot higher than for
    // a function. With c at 160 and a distance of 96, b is 256 plus the size of a slot.
    if (target && fit(*target, &slot(at, ip[1].c) + 1)) {
        // call_method compares this class with that of the object; the start stored below is right
        // for this class alone.
        call->data = object->runtime_class;
        call[1].b = ip[1].c + static_cast<std::int32_t>(sizeof(expr_stack_slot)) + target->frame_distance;
        call[1].start = target->code->start();
        call->run = call_method;
    } else {
        call->run = call_any_method;
    }
    return run_again(session, ip, at);
}

// One comparison of classes replaces the lookup. The frame's call is ip + 1, the half that holds
// the arguments and the start.
position call_method(COB_THIS* session, const rt_instruction* ip, frame* at) {
    OB_OBJECT* object = called_object(ip, at);
    frame* callee = reinterpret_cast<frame*>(&slot(at, ip[1].b));
    if (!object || object->runtime_class != ip->data || is_full(session, callee)) [[unlikely]]
        return meet_other_class(session, ip, at);
    callee->return_to = at;
    callee->call = ip + 1;
    callee->object = object;
    NEXT(ip[1].start, callee);
}

position call_any_method(COB_THIS* session, const rt_instruction* ip, frame* at) {
    OB_OBJECT* object = called_object(ip, at);
    if (!object) [[unlikely]]
        return bail_out(session, ip, at);
    // Found by class and slot together, so one instruction can serve objects of many classes
    // without a new search each time.
    const known_methods::entry& known = methods_of(session).at(object->runtime_class, method_slot(ip));
    if (known.runtime_class != object->runtime_class || known.slot != method_slot(ip)) [[unlikely]]
        return remember_method(session, ip, at);
    const call_target& target = *known.target;
    if (!target.is_light) return call_long_method(session, ip, at, target);
    // The same place that call_method_first works out in advance, computed here on each run
    // because the distance depends on the target.
    frame* callee = reinterpret_cast<frame*>(&slot(at, ip[1].c) + 1);
    callee = reinterpret_cast<frame*>(&slot(callee, target.frame_distance));
    if (is_full(session, callee)) [[unlikely]]
        return bail_out(session, ip, at);
    callee->return_to = at;
    callee->call = ip + 1;
    callee->object = object;
    // The instruction names no fixed routine here, so the frame itself has to say whose code it
    // runs.
    callee->translated = target.code;
    NEXT(target.code->start(), callee);
}

position open_variables(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const auto& code = *static_cast<const rt_translation*>(ip->data);
    // The variables end right below the frame: with three of them, the first lies three slots
    // below at.
    expr_stack_slot* to = reinterpret_cast<expr_stack_slot*>(at) - code.initial.size();
    for (const expr_stack_slot& first : code.initial) {
        *to = first;
        // The copied address would still point into the shared initial values, so it is set to the
        // cell of this frame's own slot.
        if (first.flags & expr_stack_slot::holds_address) to->value.set_pointer(to->cell);
        ++to;
    }
    NEXT(ip + 1, at);
}

}  // namespace engine
