/*
 * Carries out the calls that enter_lightly can't make, and brings results back to translated code.
 * A script is opened as a complete frame and goes on in its translation; other calls run their
 * opcodes through the handlers, or have a native result put in the place of their operands. A call
 * that fails leaves a null result and either a pending exception or routine_failed, and gives up
 * control through leave. The operands must be complete on the stack before a script is opened
 * here.
 */
#include "callways.h"

#include "../../results.h"
#include "../translations.h"
#include "engine/runstate.h"
#include "objmgr/activities.h"
#include "objmgr/prototypes.h"

namespace engine {

namespace {

// Ends a call that has not taken place. Its arguments are used up, so nulls take their place.
position refuse_call(COB_THIS* session, const rt_instruction* call, frame* at) {
    push_used_arguments(session, call);
    leave_no_result(session);
    // A pending exception already says that the call failed, so the flag is set only without one.
    if (!session->pending_exception) session->routine_failed = 1;
    return leave(at);
}

// Opens the routine as native code does. The operands are complete.
[[gnu::noinline]] bool open(COB_THIS* session, const rt_instruction* call, const frame* at,
                            const call_target& target, OB_OBJECT* object) {
    auto count = static_cast<std::uint32_t>(call->a);
    const ob_prototype& prototype = target.routine.prototype();
    const objmgr::routine_names names{target.routine.group->id, target.routine.record->header->class_id,
                                      prototype.module_index, target.code->call_kind,
                                      std::min<std::uint32_t>(count, prototype.argument_count())};
    session->pcode_pc = behind_call(*at->translated, call);
    const objmgr::told_call told{target.routine.handle(), prototype.slot, object};
    told.tell(session, moment::entry);
    if (!objmgr::begin_call(session, object)) return told.tell(session, moment::exit), false;
    if (objmgr::open_routine(session, target.body, names, count) != 1) {
        objmgr::end_call(session);
        return told.tell(session, moment::exit), false;
    }
    // The line reported last was one of the caller's; it must not be taken for a line of the new
    // routine.
    if (is_told(session, activity::line)) session->run->trace_last_line = no_index;
    frame* opened = session->call_stack_list;
    adopt(session, opened, target.code);
    // adopt sets caller_call to null, so this has to follow it. With null, return_to_caller would
    // leave to native code instead of going on in the caller.
    opened->caller_call = call;
    enter(session, opened, *target.code);
    return true;
}

// Whether the result is set, and can be copied as it is: it has no cell of its own, and is no object.
inline bool moves_at_once(const expr_stack_slot& result) {
    constexpr std::uint32_t types = 1u << type_int | 1u << type_uint | 1u << type_long | 1u << type_ulong |
                                    1u << type_boolean | 1u << type_char | 1u << type_string;
    // The type is tested against 32 before the shift, which would be undefined for larger ones.
    // Types missing from the mask go the longer way through the result register.
    return result.flags & expr_stack_slot::is_set && !result.value.is_array() && result.value.type < 32 &&
           types >> result.value.type & 1;
}

}  // namespace

position open_script(COB_THIS* session, const rt_instruction* call, frame* at, const call_target& target,
                     OB_OBJECT* object) {
    if (!open(session, call, at, target, object)) return refuse_call(session, call, at);
    // Constructors of the routine's variables may have run, and outdated its translation.
    const rt_translation* code = fitting_translation(session);
    if (session->pending_exception || session->stop_requested || !code) [[unlikely]]
        return leave(session->call_stack_list);
    // The entry is looked up in the translation just fetched; `target.start` may point into the
    // outdated one.
    NEXT(code->entry(code->code->code), session->call_stack_list);
}

position fail_call(COB_THIS* session, frame* at, std::uint32_t error) {
    // A requested stop ends the routine without an error being reported, though the result and the
    // failure flag are still set.
    if (!session->stop_requested) objmgr::report_failed_call(session, status::fail, error);
    leave_no_result(session);
    if (!session->pending_exception) session->routine_failed = 1;
    return leave(at);
}

position run_again(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // Completing the operands has counted the objects in record operands. The step starts from the
    // notes again, so these counts are lowered first.
    take_back(ip, at);
    NEXT(ip, at);
}

position run_opcodes(COB_THIS* session, const rt_instruction* next, frame* at) {
    for (bool is_last = false; !is_last;) {
        // This is read before the handler runs, because the handler moves pcode_pc. The closing
        // opcode is thus still carried out, and the loop ends after it.
        is_last = *session->pcode_pc == op_pop_n_times;
        call_handler(session, session->pcode_pc);
        if (session->pending_exception || session->routine_failed) return leave(at);
    }
    return proceed(session, next, at);
}

bool skips_event(const rt_instruction* call, frame* at, const call_target& target) {
    if (!target.is_empty) return false;
    const rt_translation& code = *translation_of(at);
    // An argument that owns something would have to be released, so then the call takes the usual
    // way. Otherwise the null result can simply overwrite the operands.
    if (!owns_nothing(at, code, call->note)) return false;
    expr_stack_slot& result = slot(at, call->c);
    result.value.bits = 0;
    put_type(result, target.routine.prototype().return_type, value_word::inline32 | value_flag::null);
    result.group_id = code.group->id;
    result.flags = 0;
    return true;
}

position finish_native_call(COB_THIS* session, std::uint32_t count, const rt_instruction* next, frame* at) {
    expr_stack_slot& returned = *session->last_return_record;
    if (session->pending_exception) [[unlikely]] {
        take_call_result(session, objmgr::result_register(session));
        return leave(at);
    }
    // Passes the releasing opcodes, and then the closing opcode with its one word. Its work,
    // removing the operands, is done below.
    session->pcode_pc = skip_releases(session->pcode_pc) + 2;
    if (moves_at_once(returned)) [[likely]] {
        // The value is taken out and its record cleared before the operands are dropped. Ownership
        // moves with it: a string that both places owned would be released twice.
        std::uint64_t bits = std::exchange(returned.value.bits, 0);
        std::uint16_t type = returned.value.type, flags = returned.value.flags, owns = returned.flags;
        returned.flags = 0;
        drop(session, count);
        expr_stack_slot& pushed = *session->expr_stack_top++;
        pushed.value.bits = bits;
        put_type(pushed, type, flags);
        pushed.group_id = no_index;
        pushed.flags = owns & expr_stack_slot::owns_value;
    } else {
        expr_stack_slot* result = objmgr::result_register(session);
        take_call_result(session, result);
        replace_by_result(session, count, result);
    }
    return proceed(session, next, at);
}

position run_method_opcodes(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // The handlers read the object from the stack, so an operand that still waits must become real
    // before they run.
    end_waiting(session, at, operand_of_object(ip, at));
    return run_opcodes(session, end_of_call(ip + 1), at);
}

}  // namespace engine
