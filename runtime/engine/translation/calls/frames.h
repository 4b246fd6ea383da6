// Frames of translated code, and how the exact loop takes over from it.
//
// A call from translated code writes only three words of the new frame: `return_to`, `call` and `object`. The
// others are written before other code can look at them: complete() opens all such routines as native code
// would have opened them. From then on a routine returns through its complete frame: `call` names an
// instruction that ends it as the exact loop does, and `caller_call` keeps the call itself.
#pragma once

#include "../steps/objectsteps.h"
#include "callsteps.h"
#include "objmgr/group.h"

namespace engine {

// Lets translated code run in a routine that native code has opened.
void adopt(COB_THIS* session, frame* at, const rt_translation* code);

// The translation of the code that runs in the frame.
inline const rt_translation* translation_of(const frame* at) {
    return at->return_to == at || !at->call->start ? at->translated : &owner_of(at->call->start);
}
// Makes this the session's running routine.
inline void enter(COB_THIS* session, frame* at, const rt_translation& routine) {
    session->call_stack_list = session->current_routine_instance = at;
    session->running_class_handle = class_handle(routine.group->id, routine.class_id);
    session->current_routine = routine.code;
    session->current_group = routine.group;
}
// Whether a method was called: the instruction that its frame keeps runs nothing (callsteps.h).
inline bool is_method_call(const rt_instruction* call) { return !call->run; }
// Whether the object stays an operand under the result, which replaces it afterwards.
inline bool keeps_object(const rt_instruction* call) { return call[1].run == replace_object; }
// Returns where the caller goes on when the result is in its place.
inline const rt_instruction* end_of_call(const rt_instruction* call) { return call + 1 + keeps_object(call); }
inline bool is_outer_call(const rt_instruction* call) { return call->run == end_outer_call; }
// Whether the call runs the create event of a new object.
inline bool makes_object(const rt_instruction* call) { return call->run == begin_object; }
inline OB_OBJECT* new_object(const rt_instruction* call, frame* at) {
    return (&slot(at, call->c) - 1)->value.pointer<OB_OBJECT>();
}
// Returns the note of the topmost operand under the arguments.
inline std::uint16_t under_arguments(const rt_translation& caller, const rt_instruction* call) {
    std::uint16_t note = call->note;
    for (std::int32_t i = 0; i < call->a; ++i) note = caller.notes[note].below;
    return note;
}
// Returns the p-code behind the opcode that calls. A function's has PUSH_FUNC_CLASS in front.
inline const std::uint16_t* behind_call(const rt_translation& caller, const rt_instruction* call) {
    constexpr std::uint32_t words_of_method = 1 + 4, words_of_event = 1 + 5,
                            words_of_function = 1 + 2 + 1 + 3, words_of_creation = 1 + 2;
    const std::uint16_t* words = caller.code->code + call->pc;
    if (is_outer_call(call)) return words;
    return words + (is_method_call(call)     ? words_of_method
                    : makes_object(call)     ? words_of_creation
                    : *words == op_eventcall ? words_of_event
                                             : words_of_function);
}
// Skips the opcodes in front of a call's POP_N_TIMES: they free single arguments, and have nothing to do.
inline const std::uint16_t* skip_releases(const std::uint16_t* words) {
    while (*words == op_free_node_n || *words == op_free_ref_pak_n) words += 2;
    return words;
}

// Puts an operand into its slot, as its note says. If it holds an object, the object counts the operand.
void make_whole(COB_THIS* session, frame* at, const operand_note& note, std::uint16_t group_id);
// Make operands whole that wait (translation.h): one of a complete frame, or all of the innermost routine.
void end_waiting(COB_THIS* session, frame* at, expr_stack_slot& operand);
void end_waiting(COB_THIS* session);
// Copies the value that an any holds into an operand, with data of its own.
void copy_held(COB_THIS* session, expr_stack_slot& to, const expr_stack_slot& from);

// Whether no operand from this note down needs to be released.
bool owns_nothing(frame* at, const rt_translation& code, std::uint16_t top);

// Completes all frames up to the innermost one, whose operands and program counter stay as they are.
void complete_frames(COB_THIS* session, frame* innermost);
// Completes what the exact loop needs: the frames, the operands before the instruction, the program counter.
void complete_all(COB_THIS* session, const rt_instruction* ip, frame* at);
inline void complete(COB_THIS* session, const rt_instruction* ip, frame* at) {
    if (at != session->call_stack_list) return complete_all(session, ip, at);
    const rt_translation& code = *at->translated;
    const operand_note& top = code.notes[ip->note];
    if (!top.all_whole) return complete_all(session, ip, at);
    session->pcode_pc = code.code->code + ip->pc;
    session->expr_stack_top = at->operands() + top.count;
}

// Undoes what complete() has done to the counts of objects, so that translated code can run the instruction.
void take_back(const rt_instruction* ip, frame* at);

// Leaves the instruction, which has done nothing yet, to the exact loop.
position bail_out(COB_THIS* session, const rt_instruction* ip, frame* at);

// Whether an argument or operand of routines with incomplete frames may share the data of the value, which
// may itself be one of their variables.
bool may_be_shared(const COB_THIS* session, const frame* at, const value_record& value);
// Whether routines with incomplete frames may run on the object, or share what its fields hold.
bool is_in_use(COB_THIS* session, const frame* at, const OB_OBJECT* object);

// Whether routines with incomplete frames may share the array at the place, or its items, objects excepted.
bool is_array_in_use(const COB_THIS* session, const frame* at, const value_record& place);

// Ends an object that nothing counts any more, if that runs no script. When it returns false, the caller has
// to complete the frames first: until then they don't count the objects whose methods run.
bool end_quietly(COB_THIS* session, const frame* at, OB_OBJECT* object);
// Frees an array that is not shared, with the objects that end with it, if that runs no script. False when it
// stays, though some items may be empty.
bool free_quietly(COB_THIS* session, const frame* at, ob_array* array);

// Ends the innermost routine, whose frame is complete. The caller then stands behind the call, whose
// arguments are empty; the session has the result.
void close_frame(COB_THIS* session, frame* at);
// Notes that the create event of a new object has failed, so that the object ends without a destructor event.
void note_failed_beginning(const rt_instruction* call, frame* caller);
void push_used_arguments(COB_THIS* session, const rt_instruction* call);
// Leaves a null result for a routine that ended with an exception: a finally block of the caller goes on.
void leave_null_result(COB_THIS* session, const rt_instruction* call, const frame* caller);
// Leaves translated code in front of the instruction, with an exception pending. First ends routines with
// incomplete frames, which have no try statements, as far as that runs no script.
position unwind(COB_THIS* session, const rt_instruction* behind, frame* at);
// Closes the frame of a routine that has returned. Goes on in the caller.
position return_to_caller(COB_THIS* session, frame* at);

}  // namespace engine
