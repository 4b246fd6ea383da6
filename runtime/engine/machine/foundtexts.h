// How machine code finds texts.
#pragma once

#include "../translation/texts/textsteps.h"
#include "emitters.h"

namespace engine::machine {

// The text that such an instruction names (textsteps.h), if nothing has to be released after it was read.
reg find_text(writer& code, const rt_instruction* operand);

// Measured blocks begin at odd eighths of bytes, with length and room in front. Under the address sanitizer
// they look different.
#if OV_HEAP_CHECKED
inline constexpr bool knows_blocks = false;
#else
inline constexpr bool knows_blocks = true;
#endif
inline constexpr std::int32_t length_place = -8, room_place = -4, odd_eighth = 8;

// The same in a measured block that has its length.
reg find_measured_text(writer& code, const rt_instruction* operand);
// Any block that a variable has or borrows.
reg find_block(writer& code, std::int32_t variable);
// For a text in a block: its room is 0 then.
void slow_unless_lasting(writer& code, reg text);
// For any text: what is none of ours is as good as a lasting one.
void jump_if_lasting(writer& code, reg text, assembler::label to);

// Eight units from the address on, and the one behind them, lie in one page, so all of them can be read.
// `other` is used.
void slow_at_end_of_page(writer& code, reg address, reg other);

// Bits that neither of two letters has if both are ASCII.
inline constexpr auto beyond_ascii = static_cast<std::int32_t>(0xFF80FF80);

// Frees the block of a text, unless it lasts. The other registers are used. What another thread would have to
// free is left to the step.
void free_text(writer& code, reg block, reg other, reg another);

// The record owns a block, or its value field is 0. It is neither null nor an array. `other` is used.
void slow_unless_own_block(writer& code, const memory& record, reg other);

// The slot has a lasting text of its own.
void learn_lasting_text(writer& code, std::int32_t slot);
bool has_lasting_text(writer& code, std::int32_t slot);
// `text` is the number there.
void slow_unless_own_lasting(writer& code, std::int32_t slot, reg text);
// The operand has a text, and owns it. `other` is used.
void slow_unless_owned(writer& code, std::int32_t operand, reg text, reg other);
// The same for any text of its own in a measured block.
void slow_unless_own_measured(writer& code, std::int32_t slot, reg text);

}  // namespace engine::machine
