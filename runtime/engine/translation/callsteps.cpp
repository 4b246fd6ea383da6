/*
 * Runs the calls of translated code: functions, system functions, methods, events of ancestors and
 * the create event of new objects. A call begins with a step that finds its target and writes a
 * quicker step, with what that step needs, into the instruction. Light targets are entered by
 * laying a frame over the stack behind the arguments. Other scripts are opened through objmgr and
 * go on in the same loop, and the rest run natively or opcode by opcode. Paths other than the
 * light ones mostly call complete first, since they work from the session's pcode_pc and operand
 * stack.
 */
#include "callsteps.h"

#include "../loop.h"
#include "../machine/hotcode.h"
#include "../results.h"
#include "activities.h"
#include "calltargets.h"
#include "errornumbers.h"
#include "lending.h"
#include "prototypes.h"
#include "runstate.h"
#include "steps.h"
#include "systemtypes.h"
#include "translations.h"

namespace engine {

namespace {

// The stack has a reserve that holds the operands of any routine.
inline bool is_full(COB_THIS* session, const frame* next) {
    // Only the start of the frame is compared, so the frame and its operands may reach past the
    // limit into the reserve. A frame that begins exactly at the limit still fits.
    return reinterpret_cast<const expr_stack_slot*>(next) > session->expr_stack_limit;
}

// The call has not taken place: its arguments are empty.
position fail_call(COB_THIS* session, const rt_instruction* call, frame* at) {
    push_used_arguments(session, call);
    leave_no_result(session);
    // Either mark makes run_opcodes leave, so routine_failed is only needed when no exception is
    // pending.
    if (!session->pending_exception) session->routine_failed = 1;
    return leave(at);
}

// Opens the routine as native code does. The operands are complete.
[[gnu::noinline]] bool open(COB_THIS* session, const rt_instruction* call, const frame* at,
                            const call_target& target, OB_OBJECT* object) {
    auto count = static_cast<std::uint32_t>(call->a);
    const ob_prototype& prototype = target.routine.prototype();
    // The count in the names is capped at what the prototype declares: 5 arguments for 3 declared
    // parameters give 3 here, while open_routine below still gets 5.
    const objmgr::routine_names names{target.routine.group->id, target.routine.record->header->class_id,
                                      prototype.module_index, target.code->call_kind,
                                      std::min<std::uint32_t>(count, prototype.argument_count())};
    session->pcode_pc = behind_call(*at->translated, call);
    const objmgr::told_call told{target.routine.handle(), prototype.slot, object};
    // Both failing ways out below tell the exit as well, so entries and exits stay paired. On
    // success the routine still has to run, so nothing is told here.
    told.tell(session, moment::entry);
    if (!objmgr::begin_call(session, object)) return told.tell(session, moment::exit), false;
    // Only 1 means that the frame is open. Otherwise begin_call is undone by end_call before the
    // exit is told, in the reverse order of the beginning.
    if (objmgr::open_routine(session, target.body, names, count) != 1) {
        objmgr::end_call(session);
        return told.tell(session, moment::exit), false;
    }
    // The remembered line belongs to the caller. Without this, a line of the callee with the same
    // number could be taken for one already told.
    if (is_told(session, activity::line)) session->run->trace_last_line = no_index;
    // open_routine has put the new frame at the head of the list, so it can be read only now.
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
    // Constructors of its variables may have run.
    const rt_translation* code = fitting_translation(session);
    // The opened frame is the current one by now, so the step leaves with that frame and not with
    // the caller's. The translation is asked for again instead of taken from the target, and may
    // be null although target.code was not.
    if (session->pending_exception || session->stop_requested || !code) [[unlikely]]
        return leave(session->call_stack_list);
    NEXT(code->entry(code->code->code), session->call_stack_list);
}

// Ends the step when a native or library call has failed. Callers also come here when a stop was
// requested; that is no error of the function, so bad_function is reported only without one.
position fail_system_call(COB_THIS* session, frame* at) {
    if (!session->stop_requested) objmgr::report_failed_call(session, status::fail, error::bad_function);
    leave_no_result(session);
    if (!session->pending_exception) session->routine_failed = 1;
    return leave(at);
}

// The call knows its routine now.
position run_again(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // Callers have completed the frame for this instruction. That is reversed here, because the
    // step now in ip->run starts from the state before and may complete the frame itself.
    take_back(ip, at);
    NEXT(ip, at);
}

// Runs the opcodes of the call one by one.
position run_opcodes(COB_THIS* session, const rt_instruction* next, frame* at) {
    // The frame must be completed, so that pcode_pc stands at the first opcode of the call. The
    // opcode is compared before its handler runs, as the handler moves pcode_pc; op_pop_n_times
    // ends the call and is still run itself.
    for (bool is_last = false; !is_last;) {
        is_last = *session->pcode_pc == op_pop_n_times;
        call_handler(session, session->pcode_pc);
        if (session->pending_exception || session->routine_failed) return leave(at);
    }
    return proceed(session, next, at);
}

// The callee begins with the arguments that lie in front of its frame.
inline position enter_lightly(COB_THIS* session, const rt_instruction* call, frame* at, frame* callee,
                              OB_OBJECT* object, const rt_instruction* start) {
    // Nothing is allocated: the frame lies over the stack slots behind the arguments. `translated`
    // is not written here; call_any_method, whose target can change from call to call, sets it
    // beforehand.
    callee->return_to = at;
    callee->call = call;
    callee->object = object;
    NEXT(start, callee);
}

// Valid only for steps linked with a call_target in data. In other steps data holds something
// else: the entry point in call_system, the class in call_method.
inline const call_target& target_in(const rt_instruction* ip) {
    return *static_cast<const call_target*>(ip->data);
}

// An event without a script gives null. False when there may be something to release.
bool skips_event(const rt_instruction* call, frame* at, const call_target& target) {
    if (!target.is_empty) return false;
    const rt_translation& code = *translation_of(at);
    if (!owns_nothing(at, code, call->note)) return false;
    expr_stack_slot& result = slot(at, call->c);
    result.value.bits = 0;
    // The null gets the declared return type and goes straight to the place of the result, without
    // opening a routine.
    put_type(result, target.routine.prototype().return_type, value_word::inline32 | value_flag::null);
    result.group_id = code.group->id;
    result.flags = 0;
    return true;
}

// ---- functions, and the events of ancestors, which run on the caller's object

template <bool on_own_object>
position call_function(COB_THIS* session, const rt_instruction* ip, frame* at) {
    frame* callee = reinterpret_cast<frame*>(&slot(at, ip->b));
    // Tested before anything is written to the new frame, so bail_out finds the caller's operands
    // as they were.
    if (is_full(session, callee)) [[unlikely]]
        return bail_out(session, ip, at);
    return enter_lightly(session, ip, at, callee, on_own_object ? at->object : nullptr, ip->start);
}

// The fallback when no routine was found or a system function can't be linked. It stays in the
// instruction and does not search again.
position call_exactly(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    return run_opcodes(session, ip + 1, at);
}

// A script whose arguments need more than taking over, or none.
template <bool on_own_object>
position call_script(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const call_target& target = target_in(ip);
    // Comes before complete, because a skipped event needs no completed frame.
    if (skips_event(ip, at, target)) NEXT(ip + 1, at);
    complete(session, ip, at);
    // The arguments are prepared anew for each call, so even a script with a translation may have
    // to go through its opcodes this time.
    if (!target.code ||
        !objmgr::prepare_arguments(session, target.routine, static_cast<std::uint32_t>(ip->a), false))
        return run_opcodes(session, ip + 1, at);
    return open_script(session, ip, at, target, on_own_object ? at->object : nullptr);
}

// Chooses the lasting step of a script call: opcodes without a target, a light entry if the target
// fits, otherwise opening a full frame. The call that did the linking then runs through the new
// step.
template <bool on_own_object>
position link_function(COB_THIS* session, rt_instruction* call, frame* at, const call_target* target) {
    if (!target) {
        call->run = call_exactly;
    } else if (fit(session, *target)) {
        // Offsets are in bytes. A first argument at 64 and a frame distance of 48 put the callee's
        // frame at 112, which call_function then reads from b without any further sum.
        call->b = call->c + target->frame_distance;
        call->start = target->code->start();
        call->run = call_function<on_own_object>;
        lend_arguments(*at->translated, call, call->c, *target->code);
    } else {
        call->data = const_cast<call_target*>(target);
        call->run = call_script<on_own_object>;
    }
    return run_again(session, call, at);
}

// ---- system functions

// A result that is set, and neither in its own cell nor an object.
inline bool moves_at_once(const expr_stack_slot& result) {
    constexpr std::uint32_t types = 1u << type_int | 1u << type_uint | 1u << type_long | 1u << type_ulong |
                                    1u << type_boolean | 1u << type_char | 1u << type_string;
    // The test against 32 must come before the shift, as shifting a 32-bit number by 32 or more is
    // undefined. Double, longlong and decimal are not in the mask because their numbers lie in the
    // cell, so moving the bits alone would not move the value.
    return result.flags & expr_stack_slot::is_set && !result.value.is_array() && result.value.type < 32 &&
           types >> result.value.type & 1;
}

// The result takes the place of so many operands.
[[gnu::always_inline]] inline position finish_native_call(COB_THIS* session, std::uint32_t count,
                                                          const rt_instruction* next, frame* at) {
    expr_stack_slot& returned = *session->last_return_record;
    if (session->pending_exception) [[unlikely]] {
        take_call_result(session, objmgr::result_register(session));
        return leave(at);
    }
    // The opcodes that would drop the arguments are passed over, since drop or replace_by_result
    // does that below.
    session->pcode_pc = skip_releases(session->pcode_pc) + 2;
    if (moves_at_once(returned)) [[likely]] {
        // The result is read and its record emptied before the operands are dropped, so that
        // releasing them can't touch it and it has a single owner.
        std::uint64_t bits = std::exchange(returned.value.bits, 0);
        std::uint16_t type = returned.value.type, flags = returned.value.flags, owns = returned.flags;
        returned.flags = 0;
        drop(session, count);
        // The result lands where the first operand lay. With a count of 3 the stack ends two slots
        // lower than before the call.
        expr_stack_slot& pushed = *session->expr_stack_top++;
        pushed.value.bits = bits;
        put_type(pushed, type, flags);
        pushed.group_id = no_index;
        pushed.flags = owns & expr_stack_slot::owns_value;
    } else {
        // Objects, arrays, numbers in cells and results that were not set go the longer way
        // through the result register.
        expr_stack_slot* result = objmgr::result_register(session);
        take_call_result(session, result);
        replace_by_result(session, count, result);
    }
    return proceed(session, next, at);
}

// The function has begun a section, which ends its call as it does that of others.
[[gnu::noinline]] void tell_end_of_system_call(COB_THIS* session, const rt_instruction* ip, const frame* at) {
    // The slot is read from the caller's opcodes, because call_system keeps only the entry point
    // in data and not the target.
    const std::uint16_t slot = at->translated->code->code[ip->pc + 1 + 2 + 1];
    const ob_class_hndl functions =
        class_handle(session->system_typedef_group_id, system_type::systemfunctions::id);
    objmgr::told_call{functions, slot, nullptr}.tell(session, moment::exit);
}

position call_system(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    auto count = static_cast<std::uint32_t>(ip->a);
    // finish_native_call goes on from this place, so it must be set before the function runs.
    session->pcode_pc = behind_call(*at->translated, ip);
    if (!objmgr::run_native(session, reinterpret_cast<objmgr::native_routine>(ip->data), nullptr, count))
        [[unlikely]]
        return fail_system_call(session, at);
    // Asked after the call and not when linking, since the function itself may have switched the
    // telling on.
    if (is_told(session, activity::routine)) [[unlikely]]
        tell_end_of_system_call(session, ip, at);
    return finish_native_call(session, count, ip + 1, at);
}

// As native code calls it, which tells of the call.
position call_told(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    auto count = static_cast<std::uint32_t>(ip->a);
    session->pcode_pc = behind_call(*at->translated, ip);
    // Failure is a negative number here, where run_native gives false.
    if (objmgr::run_routine(session, target_in(ip).routine, nullptr, count) < 0 || session->stop_requested)
        return fail_system_call(session, at);
    return finish_native_call(session, count, ip + 1, at);
}

// Tells whether computes may hand the value to the function straight from its slot, without
// preparing the arguments.
bool is_simple(const value_record& value) {
    return value.type < simple_type_count && !value.is_array() && value.kind() != storage_kind::constant &&
           !value.is_packet();
}

// The first argument's place gets the result. False when nothing has happened.
[[gnu::noinline]] bool computes(COB_THIS* session, const rt_instruction* ip, frame* at) {
    auto count = static_cast<std::uint32_t>(ip->a);
    expr_stack_slot* first = &slot(at, ip->c);
    // All arguments are checked before anything changes, so that call_computing can still make the
    // whole call through call_system.
    for (std::uint32_t i = 0; i < count; ++i)
        if (!is_simple(first[i].value)) return false;
    expr_stack_slot* result = objmgr::result_register(session);
    expr_stack_slot* outer = std::exchange(session->return_record, result);
    // While this is set, a failure is noted in has_failed instead of being raised. Both marks are
    // reset below, so that a second call raises its error as usual.
    session->run->is_trying = true;
    objmgr::run_body(session, reinterpret_cast<objmgr::native_routine>(ip->data), first, count);
    session->run->is_trying = false;
    session->return_record = outer;
    bool failed = std::exchange(session->run->has_failed, false);
    // A missing or overflown result counts as a failure too. The arguments have not been released
    // yet, so call_system finds them whole.
    if (failed || !(result->flags & expr_stack_slot::is_set) || has_overflown(*result)) return false;
    // Released only once success is certain, and before the result overwrites the first place.
    // Without arguments the loop does nothing and the result simply goes to the slot at c.
    for (std::uint32_t i = 0; i < count; ++i)
        if (first[i].flags & expr_stack_slot::owns_value) objmgr::release_owned(session, first[i]);
    move_operand(*first, *result);
    first->flags = 0;
    objmgr::own(*first);
    // The value now belongs to the first place; clearing the register keeps it from being held
    // twice.
    result->value.bits = 0;
    return true;
}

// A function that only computes sees its arguments and nothing else, so its call is none: no frame is
// completed. If it fails, it is called again, and raises its error.
position call_computing(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (!computes(session, ip, at)) [[unlikely]]
        return call_system(session, ip, at);
    NEXT(ip + 1, at);
}

// The opcodes in front of a call push references or values each time, so they are looked at once.
bool link_native(COB_THIS* session, rt_instruction* call, const call_target* target) {
    // False leaves the instruction unchanged, so the caller can link it in another way.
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
    // With a null entry point the instruction keeps its first step and is linked again at the next
    // call. True is still right, as the opcodes make the call this time.
    if (call->data) call->run = routine.prototype().only_computes() ? call_computing : call_system;
    return true;
}

// ---- methods

inline OB_OBJECT* called_object(const rt_instruction* ip, frame* at) {
    // May be null, so the steps test the pointer before they read its class.
    return slot(at, ip->a).value.pointer<OB_OBJECT>();
}
// Takes the first instruction of the call. The c of the second one is a stack offset and not a
// slot number.
inline std::uint16_t method_slot(const rt_instruction* ip) { return static_cast<std::uint16_t>(ip->c); }

// The object lies one slot in front of the arguments, and c is its place unless keeps_object says
// that c is already the first argument. If a slot took 24 bytes, a c of 48 would give 72 or 48.
inline std::int32_t first_argument(const rt_instruction* call) {
    return call->c + (keeps_object(call) ? 0 : std::int32_t{sizeof(expr_stack_slot)});
}

// A method call takes two instructions: ip has the object and the method's slot, and ip[1] has the
// argument count and the offsets of the frame.
const call_target* find_method(COB_THIS* session, const rt_instruction* ip,
                               const OB_RUNTIME_CLASS* runtime_class) {
    return find_target(session, runtime_class, method_slot(ip), static_cast<std::uint32_t>(ip[1].a));
}

position run_method_opcodes(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // The slot in front of the first argument is the object's. Its waiting must end before the
    // opcodes run.
    end_waiting(session, at, *(&slot(at, first_argument(ip + 1)) - 1));
    return run_opcodes(session, end_of_call(ip + 1), at);
}

position call_library(COB_THIS* session, const rt_instruction* ip, frame* at, const call_target& target,
                      OB_OBJECT* object) {
    auto count = static_cast<std::uint32_t>(ip[1].a);
    session->pcode_pc = behind_call(*at->translated, ip + 1);
    if (objmgr::run_routine(session, target.routine, object, count) < 0 || session->stop_requested)
        return fail_system_call(session, at);
    // The object lies beneath the arguments and goes with them: a call with 2 arguments replaces 3
    // operands.
    return finish_native_call(session, count + 1, end_of_call(ip + 1), at);
}

// In b: whether the arguments fit light routines, which is not known before a class with a script has come
// along.
enum light_arguments { unfit, fitting, undecided };

// A script that is no light one, or whatever else.
[[gnu::noinline]] position call_long_method(COB_THIS* session, const rt_instruction* ip, frame* at,
                                            const call_target& target) {
    if (skips_event(ip + 1, at, target)) NEXT(ip + 2, at);
    OB_OBJECT* object = called_object(ip, at);
    complete(session, ip, at);
    // The first light script settles the question for this instruction. As b is no longer
    // undecided, the repeated call can't come back to this branch.
    if (ip->b == undecided && target.is_light) {
        const_cast<rt_instruction*>(ip)->b = fit(session, target) ? fitting : unfit;
        return run_again(session, ip, at);
    }
    auto count = static_cast<std::uint32_t>(ip[1].a);
    if (target.code && objmgr::prepare_arguments(session, target.routine, count, false))
        return open_script(session, ip + 1, at, target, object);
    // External routines are called without preparing arguments, while extensions need that to
    // succeed. Everything else, including scripts without a translation, runs its opcodes.
    const routine_kind kind = target.routine.prototype().kind();
    if (kind == routine_external ||
        (kind == routine_extension && objmgr::prepare_arguments(session, target.routine, count, false)))
        return call_library(session, ip, at, target, object);
    return run_method_opcodes(session, ip, at);
}

[[gnu::noinline]] position remember_method(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    const OB_RUNTIME_CLASS* runtime_class = called_object(ip, at)->runtime_class;
    const call_target* target = find_method(session, ip, runtime_class);
    // A method that was not found is not remembered, so the next such call searches again.
    if (!target) return run_method_opcodes(session, ip, at);
    methods_of(session).at(runtime_class, method_slot(ip)) = {runtime_class, target, method_slot(ip)};
    return run_again(session, ip, at);
}

// The class is looked up each time.
position call_any_method(COB_THIS* session, const rt_instruction* ip, frame* at) {
    OB_OBJECT* object = called_object(ip, at);
    if (!object || !object->runtime_class) [[unlikely]]
        return bail_out(session, ip, at);
    const known_methods::entry& known = methods_of(session).at(object->runtime_class, method_slot(ip));
    // Different classes and slots may share a place in the table, so both are compared. A mismatch
    // only overwrites the entry and tries again.
    if (known.runtime_class != object->runtime_class || known.slot != method_slot(ip)) [[unlikely]]
        return remember_method(session, ip, at);
    const call_target& target = *known.target;
    if (!target.is_light || ip->b != fitting) return call_long_method(session, ip, at, target);
    // The distance depends on the target found just now, so the frame's place is worked out for
    // each call, while call_method reads it from ip[1].b.
    frame* callee = reinterpret_cast<frame*>(&slot(at, first_argument(ip + 1) + target.frame_distance));
    if (is_full(session, callee)) [[unlikely]]
        return bail_out(session, ip, at);
    callee->translated = target.code;
    return enter_lightly(session, ip + 1, at, callee, object, target.code->start());
}

// From now on the class is looked up each time. Frames that need what the instruction knew are completed
// before.
[[gnu::noinline]] position meet_other_class(COB_THIS* session, const rt_instruction* ip, frame* at) {
    OB_OBJECT* object = called_object(ip, at);
    // call_method also comes here for a null object or a full stack. Those say nothing about the
    // class, so the instruction keeps its quick step and only this call bails out.
    if (!object || object->runtime_class == ip->data) return bail_out(session, ip, at);
    complete(session, ip, at);
    // The arguments were lent to suit one known callee. That must be undone before routines of
    // other classes can be called from here.
    take_back_arguments(session, at, ip);
    auto* call = const_cast<rt_instruction*>(ip);
    call->run = call_any_method;
    // The instruction no longer knows where its callee starts; call_any_method takes the start
    // from the target.
    call[1].start = nullptr;
    return run_again(session, ip, at);
}

// All objects have been of the class in bits.
position call_method(COB_THIS* session, const rt_instruction* ip, frame* at) {
    OB_OBJECT* object = called_object(ip, at);
    frame* callee = reinterpret_cast<frame*>(&slot(at, ip[1].b));
    // The order matters: the object must be known to exist before its class is read.
    if (!object || object->runtime_class != ip->data || is_full(session, callee)) [[unlikely]]
        return meet_other_class(session, ip, at);
    return enter_lightly(session, ip + 1, at, callee, object, ip[1].start);
}

// Prepares the second instruction for call_method or call_inherited, which both read the frame's
// offset and the start from it. Callers set data themselves: the class for the former, the target
// for the latter.
void link_light_method(rt_instruction* call, const frame* at, const call_target& target, step* run,
                       const OB_OBJECT* object) {
    const std::int32_t first = first_argument(call + 1);
    lend_arguments(*at->translated, call, first, *target.code, object);
    call[1].b = first + target.frame_distance;
    call[1].start = target.code->start();
    call->run = run;
}

// ---- methods of ancestors

position call_inherited(COB_THIS* session, const rt_instruction* ip, frame* at) {
    frame* callee = reinterpret_cast<frame*>(&slot(at, ip[1].b));
    // The target comes from a class named in the instruction, so the object's own class need not
    // be compared.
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

// As if the event had failed with the error that the stack is full.
[[gnu::noinline]] position refuse_object(COB_THIS* session, const rt_instruction* call, frame* at) {
    complete(session, call, at);
    note_failed_beginning(call, at);
    // b is in bytes and make_room wants slots. If a slot took 24 bytes, an offset of 2400 would
    // ask for 100 slots, which the stack can't give, and that raises the error.
    objmgr::make_room(session, static_cast<std::uint32_t>(call->b) / sizeof(expr_stack_slot));
    return leave(at);
}

}  // namespace

// Enters the create event with the new object as its own, not the caller's. link_beginning must
// have filled in b and start.
position begin_object(COB_THIS* session, const rt_instruction* ip, frame* at) {
    frame* callee = reinterpret_cast<frame*>(&slot(at, ip->b));
    if (is_full(session, callee)) [[unlikely]]
        return refuse_object(session, ip, at);
    return enter_lightly(session, ip, at, callee, new_object(ip, at), ip->start);
}

// Links the create event, which takes no arguments, if it is light. On false the instruction is
// untouched, and the caller has to begin the object in another way.
bool link_beginning(COB_THIS* session, const OB_RUNTIME_CLASS* its_class, rt_instruction& call) {
    const call_target* target = find_target(session, its_class, system_type::kernobject::slot::create, 0);
    if (!target || !target->is_light) return false;
    call.b = call.c + target->frame_distance;
    call.start = target->code->start();
    call.run = begin_object;
    return true;
}

// The steps themselves are local to this file, so other code gets their addresses through these
// two functions.
step* call_step(bool on_own_object) { return on_own_object ? call_function<true> : call_function<false>; }
step* method_step() { return call_method; }

position count_call(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // Counts down in the instruction itself: from 3, the third run reaches zero and has the
    // routine written. The loop then goes on with the next instruction either way.
    if (--const_cast<rt_instruction*>(ip)->bits == 0) [[unlikely]]
        machine::write_routine(session, owner_of(ip), at);
    NEXT(ip + 1, at);
}

position call_first(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // Finding the routine may load groups.
    complete(session, ip, at);
    auto* call = const_cast<rt_instruction*>(ip);
    const call_target* target = find_named_function(session, *at->translated, ip);
    // A native function runs through its opcodes this once and uses the linked step from the next
    // call on. A script is linked and then run again at once.
    if (link_native(session, call, target)) return run_opcodes(session, ip + 1, at);
    return link_function<false>(session, call, at, target);
}

position call_ancestor_event_first(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    // complete has set pcode_pc to the opcodes of this call, which name the class and the slot of
    // the event.
    const std::uint16_t* words = session->pcode_pc;
    return link_function<true>(session, const_cast<rt_instruction*>(ip), at,
                               find_in_class(session, *at->translated, words[3], words[1], ip->a));
}

position call_system_first(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    auto* call = const_cast<rt_instruction*>(ip);
    const call_target* target =
        find_system_function(session, static_cast<std::uint16_t>(ip->b), static_cast<std::uint32_t>(ip->a));
    // There is no script to fall back on, so a function that can't be linked stays with its
    // opcodes.
    if (!link_native(session, call, target)) call->run = call_exactly;
    return run_opcodes(session, ip + 1, at);
}

position call_method_first(COB_THIS* session, const rt_instruction* ip, frame* at) {
    OB_OBJECT* object = called_object(ip, at);
    if (!object || !object->runtime_class) return bail_out(session, ip, at);
    complete(session, ip, at);
    auto* call = const_cast<rt_instruction*>(ip);
    const call_target* target = find_method(session, ip, object->runtime_class);
    // An empty event says nothing about whether the arguments fit, so the decision waits for a
    // class with a script. A missing method counts as unfit.
    call->b = !target ? unfit : target->is_empty ? undecided : fit(session, *target) ? fitting : unfit;
    call->data = object->runtime_class;
    // Only a fitting target ties the instruction to this one class; unfit and undecided calls look
    // the class up each time.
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
    // The instruction keeps this first step, so the search is repeated at the next call.
    if (!target) return run_method_opcodes(session, ip, at);
    auto* call = const_cast<rt_instruction*>(ip);
    call->data = const_cast<call_target*>(target);
    if (fit(session, *target))
        link_light_method(call, at, *target, call_inherited, nullptr);
    else
        call->run = call_long_inherited;
    return run_again(session, ip, at);
}

}  // namespace engine
