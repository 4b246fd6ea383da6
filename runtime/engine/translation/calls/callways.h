// The ways from translated code into a routine, which all steps that call share.
#pragma once

#include "../../loop.h"
#include "../steps/steps.h"
#include "calltargets.h"

namespace engine {

// The stack has a reserve that holds the operands of any routine.
inline bool is_full(COB_THIS* session, const frame* next) {
    return reinterpret_cast<const expr_stack_slot*>(next) > session->expr_stack_limit;
}

// The callee begins with the arguments that lie in front of its frame.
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
// Once the arguments are complete, the object lies below them.
inline expr_stack_slot& operand_of_object(const rt_instruction* ip, frame* at) {
    return *(&slot(at, first_argument(ip + 1)) - 1);
}

// ---- longer ways

// The arguments are complete, as the routine wants them. Goes on in it.
position open_script(COB_THIS* session, const rt_instruction* call, frame* at, const call_target& target,
                     OB_OBJECT* object);
// Ends the calling routine, too, with that error unless there is another.
position fail_call(COB_THIS* session, frame* at, std::uint32_t error);
// The result of a native routine takes the place of so many operands.
position finish_native_call(COB_THIS* session, std::uint32_t count, const rt_instruction* next, frame* at);

// The instruction was completed, and has another step now.
position run_again(COB_THIS* session, const rt_instruction* ip, frame* at);
// Run the opcodes of the call one by one.
position run_opcodes(COB_THIS* session, const rt_instruction* next, frame* at);
position run_method_opcodes(COB_THIS* session, const rt_instruction* ip, frame* at);

// An event without a script gives null. False when there may be something to release.
bool skips_event(const rt_instruction* call, frame* at, const call_target& target);

}  // namespace engine
