// Frames of translated code, and how the exact loop takes over from it.
//
// A call from translated code writes three words of the new frame. The others come when somebody can look:
// before handlers, errors and releases complete() opens all such routines as native code would have opened
// them. From then on a routine returns through its complete frame: `call` names an instruction that ends it
// as the exact loop does, and `caller_call` keeps the call itself.
#pragma once

#include "translation.h"

namespace engine {

// Lets translated code run in a routine that native code has opened.
void adopt(COB_THIS* session, frame* at, const rt_translation* code);

// Of the code that runs in the frame.
inline const rt_translation* translation_of(const frame* at) {
    return at->return_to == at || !at->call->start ? at->translated : &owner_of(at->call->start);
}
// The session works in the routine from now on.
void enter(COB_THIS* session, frame* at, const rt_translation& routine);
// The p-code behind the opcode that calls.
const std::uint16_t* behind_call(const rt_translation& caller, const rt_instruction* call);

// An operand in its slot, as its note says. An object counts it.
void make_whole(COB_THIS* session, frame* at, const operand_note& note, std::uint16_t group_id);

// Makes everything what the exact loop would have: the frames, the operands before the instruction, the
// program counter.
void complete_all(COB_THIS* session, const rt_instruction* ip, frame* at);
inline void complete(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (at != session->call_stack_list) return complete_all(session, ip, at);
    const rt_translation& code = *at->translated;
    const operand_note& top = code.notes[ip->note];
    if (!top.all_whole) return complete_all(session, ip, at);
    session->pcode_pc = code.code->code + ip->pc;
    session->expr_stack_top = at->operands() + top.count;
}

// The opposite, for an instruction whose operands translated code takes from where they are.
void take_back(COB_THIS* session, const rt_instruction* ip, frame* at);

// Leaves the instruction, which has done nothing yet, to the exact loop.
position bail_out(COB_THIS* session, const rt_instruction* ip, frame* at);

// Ends the innermost routine, whose frame is complete. Its caller is innermost then, behind the call, whose
// arguments are empty. The result is the session's last one.
void close_frame(COB_THIS* session, frame* at);
// The same for a routine that has returned. Goes on in the caller.
position return_to_caller(COB_THIS* session, frame* at);

// After other code has run: goes on, or leaves translated code when the session's state asks for it.
position proceed(COB_THIS* session, const rt_instruction* next, frame* at);

}  // namespace engine
