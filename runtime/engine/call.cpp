// Opcodes that call routines. The arguments stay on the stack until another opcode drops them; the result
// goes to the result register.
#include "objmgr/classes.h"
#include "results.h"
#include "values/dynamiccalls.h"

namespace {

using namespace engine;

std::int32_t take_result(COB_THIS* session, expr_stack_slot* result) {
    take_call_result(session, result);
    return go_on;
}

// Takes a number as the result. It is null when the routine has set none.
template <std::uint16_t type>
std::int32_t take_number(COB_THIS* session, expr_stack_slot* result) {
    std::int32_t status = take_result(session, result);
    // A result of another type is replaced by a null zero as well, so the register holds the
    // expected type either way.
    if (result->value.type != type || result->value.is_null())
        numbers::put<type>(*result, numbers::zero<numbers::number<type>>, true);
    return status;
}

std::int32_t fail_call(COB_THIS* session) {
    leave_no_result(session);
    return stop;
}

using taker = std::int32_t(COB_THIS* session, expr_stack_slot* result);

// The first operand takes two words, ip[1] and ip[2], so the next ones are ip[3] and ip[4]. In
// minimal mode nothing is called and the result register is left alone.
std::int32_t call_object(COB_THIS* session, const std::uint16_t* ip, expr_stack_slot* result, taker* take) {
    if (session->run_mode == mode_minimal) return stop;
    return ot_process_dotfunccall(session, wide(ip + 1), ip[3], ip[4]) ? take(session, result)
                                                                       : fail_call(session);
}

// The operand above the arguments is the class.
std::int32_t call_class(COB_THIS* session, const std::uint16_t* ip, expr_stack_slot* result, taker* take) {
    // Copied, because the slot is dropped before the call, which needs the arguments on top of the
    // stack.
    const expr_stack_slot of_class = operand(session, 1);
    drop_numbers(session);
    return ot_process_classcall(session, of_class.group_id, of_class.value.pointer<ob_class_entry>(), ip[1],
                                ip[2], ip[3])
               ? take(session, result)
               : fail_call(session);
}

// Unlike call_class, calls nothing in minimal mode.
std::int32_t call_class_in_program(COB_THIS* session, const std::uint16_t* ip, expr_stack_slot* result,
                                   taker* take) {
    if (session->run_mode != mode_minimal) return call_class(session, ip, result, take);
    // Takes the class off as call_class does, so that the arguments are on top whether or not the
    // call took place.
    drop_numbers(session);
    return stop;
}

}  // namespace

OPCODE(dotfunccall) { return call_object(session, ip, result, take_result); }
OPCODE(dotfunccall_any) { return call_object(session, ip, result, take_result); }
OPCODE(dotfunccall_double) { return call_object(session, ip, result, take_number<type_double>); }
OPCODE(dotfunccall_longlong) { return call_object(session, ip, result, take_number<type_longlong>); }
OPCODE(dotfunccall_dec) { return call_object(session, ip, result, take_number<type_decimal>); }

// The one class call that goes straight to call_class, so it also runs in minimal mode, where the
// four below stop.
OPCODE(class_call) { return call_class(session, ip, result, take_result); }
OPCODE(class_call_any) { return call_class_in_program(session, ip, result, take_result); }
OPCODE(class_call_double) { return call_class_in_program(session, ip, result, take_number<type_double>); }
OPCODE(class_call_longlong) { return call_class_in_program(session, ip, result, take_number<type_longlong>); }
OPCODE(class_call_dec) { return call_class_in_program(session, ip, result, take_number<type_decimal>); }

// Has no test for minimal mode, unlike the calls through an object.
OPCODE(eventcall) {
    return ot_process_eventcall(session, ip[1], ip[2], ip[3]) ? take_result(session, result)
                                                              : fail_call(session);
}

// Up to exit_embedded, class ids and constants in the code are those of the group that has this class.
OPCODE(enter_embedded) {
    // Works on copies, since ob_class_indirect gets the addresses of both and may change them.
    ob_group* group = session->current_group;
    ob_class_id class_id = ip[1];
    bool is_found = ob_class_indirect(session, &group, &class_id) == 1;
    // When the class is not found, the current group is added once more. That keeps the list
    // balanced, as exit_embedded releases one entry in any case.
    ob_add_group_to_session_list(session, is_found ? group : session->current_group);
    return go_on;
}

// Must be paired with enter_embedded: it releases the one entry that was added there.
OPCODE(exit_embedded) {
    ob_release_session_groups(session, 1);
    return go_on;
}
