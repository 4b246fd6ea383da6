// Machine code for what runs often.
//
// A step spends most of its time on finding its operands and the next step. So the rounds of loops and the
// calls of routines are counted, and those that reach a limit are written as machine code. That is a step
// like any other: it takes session, instruction and frame, has the same effect on memory, and ends by jumping
// to the next step. It is put in place of the steps that control comes to from outside; all other
// instructions keep theirs.
//
// An instruction without an emitter (emitters.h) keeps its step: the code ends before the instruction, and
// begins again behind it. Rare cases, such as null and errors, are left to the step of the same instruction,
// which finds everything as it was.
//
// Inner loops mostly get their code first. The loop around them, or the whole routine, is written later and
// takes them in. If an inner loop needs its code last, the code around it is written anew.
#pragma once

#include "../translation/translation.h"

namespace engine::machine {

// Starts to count the rounds of loops, which become machine code after so many. `jumps` are the places of all
// jumps, whose targets must be set.
std::shared_ptr<hot_loops> count_rounds(std::vector<rt_instruction>& instructions,
                                        std::vector<std::uint32_t> jumps, std::uint32_t rounds);

// Writes machine code for a whole routine, which was called often.
void write_routine(COB_THIS* session, const rt_translation& code);

}  // namespace engine::machine
