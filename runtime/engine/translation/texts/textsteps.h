// Steps for texts.
//
// The texts that a step reads are named by instructions behind it, which run nothing: a, the place; b, a
// text_kind. A constant one stands there itself: bits, a lasting text, and c, its length.
#pragma once

#include "../steps/numbersteps.h"

namespace engine {

enum text_kind : std::int32_t {
    text_constant,
    text_record,   // of a variable, an item or a field
    text_operand,  // in its slot, which may own it
    text_number,   // of a long, or an int if c says so: only to be joined
    text_part      // in its slot, which has the address and the length: only to be compared
};
inline constexpr std::size_t most_pieces = 8;

// c texts become one that the operand at a owns; b: others will be joined to it.
step join_texts;
// The operand at a gets the lasting text in data, as if it were its own.
step hand_out_text;
// The rest of place_steps::store_texts, once the record is found. When the first text is the record's own,
// the others are appended. Operands of other routines may share the text of a public record.
position put_texts(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record);
position put_public_texts(COB_THIS* session, const rt_instruction* ip, frame* at, value_record& record);

// Joins `count` texts to one that the operand owns. False when there is no memory: nothing has changed then.
bool join(COB_THIS* session, const rt_instruction* texts, std::int32_t count, frame* at, expr_stack_slot& to,
          bool grows = false);

// Whether no operand of another routine has the data of the public record.
bool may_replace_data(COB_THIS* session, frame* at, const value_record& record);

// To c. A null text is left to the exact loop if a is 1.
step take_text_length;
// The code of the first letter, as an int or a char: b, which type.
step take_code;
// The same for a letter inside of the text (take_letter); bits: the type.
step* code_inside(null_form null);
// The char at a as a text.
step make_letter;

// Whether a text names a number, a date or a time, to c. Null for other opcodes.
step* find_text_test(std::uint16_t opcode);

// Steps that compare two texts, or other values that are named so: the answer goes to c, or they jump when it
// is false, or true.
struct pair_comparison {
    step* value;
    step* jump[2];
};
// For a step that cuts a text which nobody has to free: one that leaves a text_part. Null for other steps.
step* lender_of_part(step* taker);
// Of such a part with a text, whichever comes first; for equality alone.
const pair_comparison* find_part_comparison(std::uint16_t opcode);
// Null for other opcodes.
const pair_comparison* find_text_comparison(std::uint16_t opcode);

// Functions on texts, to c. The numbers that they take are at a and b; bits: the session's letters, or for
// parts whether others will be joined to the result. A result of one letter, or none, is a lasting text.
step find_text, find_text_from, find_last_text, find_last_text_until, take_left, take_right, take_rest,
    take_middle, take_trimmed, take_left_trimmed, take_right_trimmed, take_reversed, take_upper, take_lower,
    fill_text, make_spaces, replace_part;
// The letter at the position at a, which may be null if b is 1.
step take_letter;
// Whether the text matches the compiled pattern in data, to c.
step match_text;

// Makes the number at a the text at c: in the usual form, through the mask that follows as a constant, or
// through the shr::plain_mask in b. Null for types that have no such step.
enum class writing { usual, through_mask, through_plain_mask };
step* find_number_writer(std::uint16_t type, writing how);

// The date or time that the instruction behind names, to c: through the compiled mask that follows that one,
// or in the usual form when there is none; a: the shr_moment_kind.
step write_moment;

// With room for so many units, and empty. Null when memory runs out; no error is raised.
char16_t* new_text(COB_THIS* session, std::uint64_t room);

}  // namespace engine
