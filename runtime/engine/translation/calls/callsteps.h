// Steps that call and return.
//
// A frame keeps the instruction that called its routine. That has: a, the number of arguments; b, the
// distance of the new frame; c, the place of the first argument or of the object, and then of the result.
//
// A method is called by two instructions: the first has the place of the object in a and the slot of the
// method in c; the frame keeps the second, which runs nothing. An object that was pushed on the stack stays
// there while its method runs. Then c is the place behind it, and the instruction replace_object follows,
// which puts the result in its place.
#pragma once

#include "../translation.h"

namespace engine {

// Find the routine, and become the step that calls it. For a system function b is its slot.
step call_first, call_system_first, call_method_first;
// Calls a method that is looked up by its name. `data` has what earlier calls have found, null at first.
step call_named;
// Call a routine of an ancestor on the own object. An event is called by one instruction, as functions are; a
// method by two, with the ancestor's class in `bits` of the first.
step call_ancestor_event_first, call_inherited_first;

// Returns to native code that has called a routine (run_above in loop.cpp). Two such instructions stand in
// place of the call: the routine returns to the second.
step end_outer_call;

// Runs the create event of the object in front of the place c, which the instruction before has just made.
// The event has no arguments and no result.
step begin_object;
// Prepares a call by begin_object. False when the event can't be called lightly (call_target::is_light).
bool link_beginning(COB_THIS* session, const OB_RUNTIME_CLASS* its_class, rt_instruction& call);

// Counts the calls of a routine, at its start; bits: how many are left until it becomes machine code.
step count_call;

// Reports, for instance to a trace, the call of a system function that the steps before have computed.
step tell_computed;
// Reports that the line in `bits` begins.
step tell_line;

// Return the result at a, with its flags.
step return_inline, return_cell, return_whole;
// Returns the decimal at a. b: the null bit, if its flags are to be read.
step return_decimal;
// Returns the constant in `bits`. a: type, b: flags.
step return_constant;
step return_nothing;
// Moves the variable at a, which ends now, to a whole operand at c. b: the group.
step give_variable;
// Leaves it to the exact loop when the whole operand at a can't be a result as it is.
step check_result;
// Makes a null number of type b of the result at a, unless it is such a number. c: whether to bail out then.
step expect_number;

}  // namespace engine
