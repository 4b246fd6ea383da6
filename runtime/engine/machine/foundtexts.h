// How machine code finds texts. Functions named slow_... leave the instruction to its step on a condition.
#pragma once

#include "../translation/texts/textsteps.h"
#include "emitters.h"

namespace engine::machine {

// Returns the text that the instruction names (textsteps.h). One that must be released is left to the step.
reg find_text(writer& code, const rt_instruction* operand);

// Measured blocks begin at odd multiples of 8 bytes, with length and room in front. Under the address
// sanitizer they look different.
#if OV_HEAP_CHECKED
inline constexpr bool knows_blocks = false;
#else
inline constexpr bool knows_blocks = true;
#endif
inline constexpr std::int32_t length_place = -8, room_place = -4, odd_eighth = 8;

// Returns the text if it lies in a measured block that has its length.
reg find_measured_text(writer& code, const rt_instruction* operand);
// Returns any block that a variable owns or borrows.
reg find_block(writer& code, std::int32_t variable);
// The text must lie in a block. A lasting one (lastingtexts.h) has no room.
void slow_unless_lasting(writer& code, reg text);
// Works for any text. One from outside of the heap may look lasting, which is right: it isn't freed either.
void jump_if_lasting(writer& code, reg text, assembler::label to);

// Goes on if the next nine units lie in one page, so that all can be read. `other` is changed.
void slow_at_end_of_page(writer& code, reg address, reg other);

// Bits that neither of two letters has if both are ASCII.
inline constexpr auto beyond_ascii = static_cast<std::int32_t>(0xFF80FF80);

// Frees the block of a text, unless it is a lasting one. The other registers are changed. A block of another
// thread is left to the step.
void free_text(writer& code, reg block, reg other, reg another);

// Goes on if the record owns a block, or a null pointer, and is neither null nor an array. Changes `other`.
void slow_unless_own_block(writer& code, const memory& record, reg other);

// Notes that the slot has a lasting text of its own.
void learn_lasting_text(writer& code, std::int32_t slot);
bool has_lasting_text(writer& code, std::int32_t slot);
// `text` must be the number in the slot.
void slow_unless_own_lasting(writer& code, std::int32_t slot, reg text);
// Goes on if the operand has a text and owns it. `other` is changed.
void slow_unless_owned(writer& code, std::int32_t operand, reg text, reg other);
// Goes on if the slot has a text of its own in a measured block. `text` must be the number in the slot.
void slow_unless_own_measured(writer& code, std::int32_t slot, reg text);

}  // namespace engine::machine
