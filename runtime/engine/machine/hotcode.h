// Machine code for what runs often.
//
// A step spends most of its time on finding its operands and the next step. So the rounds of loops are
// counted and the calls of routines, and what goes on for long is written as machine code. That is a step
// like any other: it takes session, instruction and frame, has the same effect on memory, and ends by jumping
// to the next step. It is put in place of the steps that control comes to from outside; all other
// instructions keep theirs.
//
// What there is no emitter for (emitters.h) runs as ever: the code ends before that instruction, and begins
// again behind it. And what is rare, such as null and errors, it doesn't do at all: it goes to the step of
// that very instruction, which finds everything as it was.
//
// Inner loops mostly get their code first. One around them, or the whole routine, is written later and takes
// them in. Where an inner loop needs its code last, what is around it is written anew.
#pragma once

#include "../translation/translation.h"

namespace engine::machine {

// The instructions at these places jump, and lead where they should by now. The loops among them become
// machine code after so many rounds.
std::shared_ptr<hot_loops> count_rounds(std::vector<rt_instruction>& instructions,
                                        std::vector<std::uint32_t> jumps, std::uint32_t rounds);

// For a routine that was called so often, now with this frame. Its decimals tell how many places to expect.
void write_routine(COB_THIS* session, const rt_translation& code);

}  // namespace engine::machine
