// Steps that call and return.
//
// The instruction that a frame keeps has: a, the number of arguments; b, the distance of the new frame; c,
// the place of the first argument or of the object, and then of the result. In calls of objects it stands
// second and runs nothing; the first has: a, the place of the object; c, the slot of the method. A whole
// object stays an operand while its method runs: c is the place behind it, and replace_object follows.
#pragma once

#include "../translation.h"

namespace engine {

// These find the routine, and become the step that calls it. For a system function b is the class's slot.
step call_first, call_system_first, call_method_first;
// A method by its name. bits: null.
step call_named;
// TriggerEvent. The event that the first argument names is called itself, and tell_triggered makes the result
// at a of it; b of the call is then this mark.
inline constexpr std::int32_t triggers = -1;
step trigger_event, tell_triggered;
void put_triggered(expr_stack_slot& result, bool has_run);
// On the own object: an event of an ancestor, which is called as a function is; and a method of the ancestor
// in bits.
step call_ancestor_event_first, call_inherited_first;

// Native code that calls a routine (run_above in loop.cpp) has two such instructions in place of a call: the
// routine returns to the second one, which gives control back.
step end_outer_call;

// Runs the create event of the object in front of the place c, which the instruction before has just made.
// The event has no arguments and no result.
step begin_object;
// Lets the call run that event. False when it can't be called as light routines are.
bool link_beginning(COB_THIS* session, const OB_RUNTIME_CLASS* its_class, rt_instruction& call);

// Counts the calls of the routine that it begins; bits: how many are left until it becomes machine code.
step count_call;

// Tells of a system function that the steps before have computed.
step tell_computed;
// The line in bits begins.
step tell_line;

// a: the result, with its flags.
step return_inline, return_cell, return_whole;
// b: the null bit, if there are flags to take it from.
step return_decimal;
// The result stands in the instruction. a: type, b: flags.
step return_constant;
step return_nothing;
// Makes a whole operand of the variable at a, which ends now and need not keep its text or array. b: the
// group.
step give_variable;
// Leaves it to the exact loop when the whole operand at a can't be a result as it is.
step check_result;
// The result at a is a number of the type b, or becomes a null one. That is left to the exact loop if c is 1.
step expect_number;

}  // namespace engine
