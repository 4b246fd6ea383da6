// Steps for texts.
//
// Each text that a step reads is named by an instruction behind it, which runs nothing. That has the place of
// the text in a, and a text_kind in b. For a constant, `bits` is a lasting text (lastingtexts.h), and c its
// length.
#pragma once

#include "../steps/numbersteps.h"

namespace engine {

enum text_kind : std::int32_t {
    text_constant,
    text_record,   // in the record of a variable, an item or a field
    text_operand,  // an operand in its slot, which may own the text
    text_number,   // a long, or an int if c has that type; only to be joined
    text_part      // a part of another text, with address and length in the slot; only to be compared
};
inline constexpr std::size_t most_pieces = 8;

// Joins c texts to one that the operand at a owns; b: whether more will be joined to it.
step join_texts;
// Puts the lasting text in `data` into the operand at a, as if that owned it.
step hand_out_text;
// Do the work of place_steps::store_texts on the record that it has found. When the first text is the
// record's own, the others are appended. The second is for texts that operands of other routines may share.
position put_texts(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record);
position put_public_texts(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record);

// Joins `count` texts to one that the operand owns. False when there is no memory: nothing has changed then.
bool join(COB_THIS* session, const rt_instruction* texts, std::int32_t count, frame* at, expr_stack_slot& to,
          bool grows = false);

// Whether no operand of another routine shares the record's data.
bool may_replace_data(COB_THIS* session, frame* at, const value_record& record);

// Writes the length to c. A null text is left to the exact loop if a is 1.
step take_text_length;
// Writes the code of the first letter to c, as the type in b: int or char.
step take_code;
// Returns the step that writes the code of the letter at a position (take_letter). bits: the type.
step* code_inside(null_form null);
// Writes the char at a to c as a text.
step make_letter;

// Returns the step that tells whether a text names a number, a date or a time. Null for other opcodes.
step* find_text_test(std::uint16_t opcode);

// Steps that compare two texts, or other values named like texts, and write the answer to c or jump on it.
struct pair_comparison {
    step* value;
    step* jump[2];
};
// Returns the step that leaves a text_part where `taker` copies part of a text. Null when there is none.
step* lender_of_part(step* taker);
// Returns the steps that compare a text_part with a text. Null for opcodes other than = and <>.
const pair_comparison* find_part_comparison(std::uint16_t opcode);
// Returns null when the opcode compares no texts.
const pair_comparison* find_text_comparison(std::uint16_t opcode);

// System functions on texts; the result goes to c. Numbers that they take are at a and b. bits: the session's
// texts of one letter, or for parts whether more will be joined to the result. A result of one letter, or
// none, is a lasting text.
step find_text, find_text_from, find_last_text, find_last_text_until, take_left, take_right, take_rest,
    take_middle, take_trimmed, take_left_trimmed, take_right_trimmed, take_reversed, take_upper, take_lower,
    fill_text, make_spaces, replace_part;
// Writes the letter at the position at a to c, as a text. b: whether the position may be null.
step take_letter;
// Writes to c whether the text matches the compiled pattern in `data`.
step match_text;

// Returns the step that writes the number at a as a text to c: in the usual form, with the mask that follows
// as a constant, or with the shr::plain_mask in b. Null for types that have no such step.
enum class writing { usual, through_mask, through_plain_mask };
step* find_number_writer(std::uint16_t type, writing how);

// Writes the date or time that the next instruction names as a text to c, with the compiled mask in the
// instruction after that, or without one in the usual form. a: shr_kind_date, shr_kind_time or
// shr_kind_datetime.
step write_moment;

// Returns an empty text with room for so many units. Null when memory runs out; no error is raised.
char16_t* new_text(COB_THIS* session, std::uint64_t room);

}  // namespace engine
