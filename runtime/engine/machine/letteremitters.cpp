// Functions on texts that return a letter or a number, and texts that are passed on. Under the address
// sanitizer blocks look different, and all is left to the steps.
#include "../translation/patterns/lending.h"
#include "../translation/steps/momentsteps.h"
#include "foundtexts.h"
#include "layouts.h"
#include "shr/sametext.h"
#include "values/lastingtexts.h"

namespace engine::machine {

namespace {

// Makes the operand own a lasting text.
void put_text(writer& code, std::int32_t slot, reg text) {
    code.put_number(slot, text);
    code.put_type(slot, type_string, value_word::heap);
    code.store_number(memory{at_frame, slot + group_place}, expr_stack_slot::owns_value << 16 | no_index);
    learn_lasting_text(code, slot);
}

// Makes the text of the letter the result. The step makes this text when it is first needed.
void put_letter(writer& code, const rt_instruction* ip, reg letter) {
    constexpr std::uint8_t by_address = 3;
    code.emit_number(compare, letter, ob_lasting_texts::letter_count);
    code.slow(is_not_below);
    const reg letters = code.spare();
    code.load_number(letters, ip->bits);
    code.emit(wide(load), letter, memory{letters, 0, letter, by_address});
    code.slow_if_nothing(letter);
    put_text(code, ip->c, letter);
}

reg find_letter(writer& code, const rt_instruction* ip) {
    const reg units = find_measured_text(code, ip + 1), place = code.number(ip->a), index = code.spare();
    if (ip->b) code.slow_if_null(ip->a);
    code.emit(narrow(load_address), index, memory{place, -1});
    code.emit(compare, index, memory{units, length_place});
    code.slow(is_not_below);
    code.emit(load_uint, index, memory{units, 0, index, 1});
    return index;
}
void write_letter_inside(writer& code, const rt_instruction* ip) {
    put_letter(code, ip, find_letter(code, ip));
    code.take_next();
}
void write_plain_code_inside(writer& code, const rt_instruction* ip) {
    code.put_number(ip->c, find_letter(code, ip));
    if (ip[1].b == text_operand) clear_flags(code, {at_frame, ip->c});
    code.take_next();
}
void write_code_inside(writer& code, const rt_instruction* ip) {
    put_operand(code, ip->c, find_letter(code, ip), static_cast<std::uint16_t>(ip->bits),
                value_word::inline16);
    code.take_next();
}

void write_other_case(writer& code, const rt_instruction* ip, char16_t first_changed) {
    constexpr std::int32_t alphabet = 26, other_case = 0x20;
    const reg units = find_measured_text(code, ip + 1), letter = code.spare(), distance = code.spare();
    code.emit_number(compare, memory{units, length_place}, 1);
    code.slow(is_unequal);
    code.emit(load_uint, letter, memory{units});
    code.emit_number(compare, letter, shr::ascii_end);
    code.slow(is_not_below);
    const assembler::label stays = code.new_label();
    code.emit(narrow(load_address), distance, memory{letter, -std::int32_t{first_changed}});
    code.emit_number(compare, distance, alphabet);
    code.jump(is_not_below, stays);
    code.emit_number(differ, letter, other_case);
    code.place(stays);
    code.release(distance);
    put_letter(code, ip, letter);
    code.take_next();
}

void write_letter(writer& code, const rt_instruction* ip) {
    const reg letter = code.spare();
    code.slow_if_null(ip->a);
    code.emit(load_uint, letter, code.number(ip->a));
    put_letter(code, ip, letter);
}

void write_length(writer& code, const rt_instruction* ip) {
    const reg units = find_measured_text(code, ip + 1), length = code.spare();
    code.emit(load, length, memory{units, length_place});
    put_operand(code, ip->c, length, type_long, value_word::inline32);
    code.take_next();
}

// Lends a variable's text to an argument, as long as the instruction has the step for that.
void write_lent_text(writer& code, const rt_instruction* ip) {
    const reg step = code.spare(), its_bits = code.spare();
    code.load_pointer(step, lend_text);
    code.load_pointer(its_bits, &ip->bits);
    code.emit(wide(compare), step, memory{its_bits});
    code.run_anew(is_unequal);
    const bool is_date = is_moment(static_cast<std::uint16_t>(ip->c));
    const reg text = is_date ? find_block(code, ip[1].a) : find_measured_text(code, ip + 1);
    const reg type = code.spare();
    code.emit(load, type, flags_at(ip[1].a));
    code.put_number(ip->a, text);
    code.put_type(ip->a, type);
    code.store_number(memory{at_frame, ip->a + group_place}, expr_stack_slot::shares_value << 16 | no_index);
    code.take_next();
}

void write_constant(writer& code, const rt_instruction* ip) {
    const reg text = code.spare();
    code.load_number(text, ip->bits);
    put_text(code, ip->a, text);
}

void write_code(writer& code, const rt_instruction* ip) {
    const reg units = find_text(code, ip + 1), letter = code.spare();
    code.emit(load_uint, letter, memory{units});
    put_operand(code, ip->c, letter, static_cast<std::uint16_t>(ip->b), value_word::inline16);
    code.take_next();
}

}  // namespace

void add_letters(emitter_table& table) {
    if (!knows_blocks) return;
    table.add(make_letter, write_letter, may_come_back);
    table.add(take_letter, write_letter_inside, may_come_back);
    table.add(code_inside(plain), write_plain_code_inside, may_come_back);
    table.add(code_inside(marked), write_code_inside, may_come_back);
    table.add(
        take_upper, [](writer& code, const rt_instruction* ip) { write_other_case(code, ip, u'a'); },
        may_come_back);
    table.add(
        take_lower, [](writer& code, const rt_instruction* ip) { write_other_case(code, ip, u'A'); },
        may_come_back);
    table.add(take_text_length, write_length, may_come_back);
    table.add(hand_out_text, write_constant);
    table.add(lend_text, write_lent_text, may_come_back);
    table.add(take_code, write_code, may_come_back);
}

}  // namespace engine::machine
