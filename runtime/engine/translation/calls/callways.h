// The ways from translated code into a routine, which all steps that call share.
#pragma once

#include "../../loop.h"
#include "../steps/steps.h"
#include "calltargets.h"

namespace engine {

// Whether the stack is full. Behind its limit there is room for the operands of any routine.
inline bool is_full(COB_THIS* session, const frame* next) {
    return reinterpret_cast<const expr_stack_slot*>(next) > session->expr_stack_limit;
}

// Goes on in the callee, whose first variables are the arguments in front of its frame.
inline position enter_lightly(COB_THIS* session, const rt_instruction* call, frame* at, frame* callee,
                              OB_OBJECT* object, const rt_instruction* start) {
    callee->return_to = at;
    callee->call = call;
    callee->object = object;
    NEXT(start, callee);
}

inline const call_target& target_in(const rt_instruction* ip) {
    return *static_cast<const call_target*>(ip->data);
}

// ---- calls of objects: the instruction, and the call behind it

inline OB_OBJECT* called_object(const rt_instruction* ip, frame* at) {
    return slot(at, ip->a).value.pointer<OB_OBJECT>();
}
inline std::uint16_t method_slot(const rt_instruction* ip) { return static_cast<std::uint16_t>(ip->c); }

inline std::int32_t first_argument(const rt_instruction* call) {
    return call->c + (keeps_object(call) ? 0 : std::int32_t{sizeof(expr_stack_slot)});
}
// Returns the operand of the object, which lies below the arguments once these are complete.
inline expr_stack_slot& operand_of_object(const rt_instruction* ip, frame* at) {
    return *(&slot(at, first_argument(ip + 1)) - 1);
}

// ---- slower calls

// Opens the routine, and goes on in it. The arguments are on the stack, and have been converted.
position open_script(COB_THIS* session, const rt_instruction* call, frame* at, const call_target& target,
                     OB_OBJECT* object);
// Ends the calling routine, too, with the error unless another one is pending.
position fail_call(COB_THIS* session, frame* at, std::uint32_t error);
// Puts the result of a native routine in the place of `count` operands.
position finish_native_call(COB_THIS* session, std::uint32_t count, const rt_instruction* next, frame* at);

// Runs an instruction again that has got another step. Its operands were completed meanwhile.
position run_again(COB_THIS* session, const rt_instruction* ip, frame* at);
// Run the opcodes of the call through their handlers.
position run_opcodes(COB_THIS* session, const rt_instruction* next, frame* at);
position run_method_opcodes(COB_THIS* session, const rt_instruction* ip, frame* at);

// Whether the call is done: its event has no script, so it gives null, and nothing has to be released.
bool skips_event(const rt_instruction* call, frame* at, const call_target& target);

}  // namespace engine
