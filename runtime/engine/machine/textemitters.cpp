// Comparisons of texts that the first letters decide in which they part. All others take a closer look, which
// the steps have.
#include "textemitters.h"

#include "../opcodes.h"
#include "../translation/selections.h"
#include "convert.h"
#include "layouts.h"
#include "shr/sametext.h"

namespace engine::machine {

void slow_unless_lasting(writer& code, reg text) {
    code.emit_number(test, text, odd_eighth);
    code.slow(is_equal);
    code.emit_number(compare, memory{text, room_place}, 0);
    code.slow(is_unequal);
}

reg find_text(writer& code, const rt_instruction* operand) {
    if (operand->b == text_constant) {
        const reg constant = code.spare();
        code.load_number(constant, operand->bits);
        return constant;
    }
    constexpr std::int32_t kind = value_flag::storage | value_flag::null;
    const reg text = code.number(operand->a), flags = code.spare();
    code.emit(load, flags, flags_at(operand->a));
    code.emit_number(intersect, flags, kind);
    code.emit_number(compare, flags, value_word::heap & kind);
    code.slow(is_unequal);
    code.release(flags);
    code.slow_if_nothing(text);
    if (operand->b != text_operand) return text;
    const assembler::label is_lent = code.new_label();
    code.emit_number(test, memory{at_frame, operand->a + group_place}, expr_stack_slot::owns_value << 16);
    if (!knows_blocks) return code.slow(is_unequal), text;
    code.jump(is_equal, is_lent);
    slow_unless_lasting(code, text);
    code.place(is_lent);
    return text;
}

namespace {

// An operand shares or owns it, or a variable has it, or borrows it.
void slow_unless_in_block(writer& code, const rt_instruction* operand) {
    constexpr std::int32_t whose = value_flag::reference_mode | value_flag::array,
                           in_heap = expr_stack_slot::owns_value | expr_stack_slot::shares_value,
                           lent = expr_stack_slot::variable | expr_stack_slot::shares_value;
    const reg flags = code.spare();
    const assembler::label is_in_block = code.new_label();
    code.emit(load, flags, flags_at(operand->a));
    code.emit_number(intersect, flags, whose);
    if (operand->b == text_operand) {
        code.slow(is_unequal);
        code.emit_number(test, memory{at_frame, operand->a + group_place}, in_heap << 16);
        code.slow(is_equal);
    } else if (operand->a >= 0) {
        code.slow(is_unequal);
    } else {
        code.jump(is_equal, is_in_block);
        code.emit_number(compare, flags, value_flag::read_only);
        code.slow(is_unequal);
        code.emit(load_uint, flags, memory{at_frame, operand->a + flags_place});
        code.emit_number(intersect, flags, lent);
        code.emit_number(compare, flags, lent);
        code.slow(is_unequal);
    }
    code.place(is_in_block);
    code.release(flags);
}

}  // namespace

reg find_measured_text(writer& code, const rt_instruction* operand) {
    const reg text = find_text(code, operand);
    if (operand->b == text_constant) return text;
    slow_unless_in_block(code, operand);
    code.emit_number(test, text, odd_eighth);
    code.slow(is_equal);
    code.emit_number(compare, memory{text, length_place}, static_cast<std::int32_t>(values::unknown_length));
    code.slow(is_equal);
    return text;
}

namespace {

// Of the letter there, which decides by itself; 0 at the end of the text.
reg rank_at(writer& code, reg units) {
    const reg rank = code.spare(), letter = code.spare(), both = code.spare();
    const assembler::label is_known = code.new_label();
    code.emit(load_uint, rank, memory{units});
    code.emit(test, rank, rank);
    code.jump(is_equal, is_known);
    code.emit(load, letter, rank);
    code.emit(load_uint, both, memory{units, sizeof(char16_t)});
    code.emit(join, both, letter);
    code.emit_number(compare, both, shr::ascii_end);
    code.slow(is_not_below);
    code.load_number(rank, reinterpret_cast<std::uint64_t>(shr::ranks.data()));
    code.emit(load_byte, rank, memory{rank, 0, letter});
    code.emit(test, rank, rank);
    code.slow(is_equal);
    code.place(is_known);
    code.release(letter);
    code.release(both);
    return rank;
}

// Moves both addresses to where the first eight units part. Texts that end there together are equal.
void skip_common(writer& code, reg left, reg right, assembler::label is_equal_text) {
    constexpr std::int32_t in_page = 0xFFF, last_start = 0xFF0, all = 0xFFFF;
    const reg bits = code.spare(), place = code.spare();
    for (reg each : {left, right}) {
        code.emit(load, bits, each);
        code.emit_number(intersect, bits, in_page);
        code.emit_number(compare, bits, last_start);
        code.slow(is_above);
    }
    const reg units = code.spare_real(), like = code.spare_real(), ends = code.spare_real();
    code.emit(load_units, units, memory{left});
    code.emit(load_units, like, memory{right});
    code.emit(compare_units, like, units);
    code.emit(differ_real, ends, ends);
    code.emit(compare_units, ends, units);
    code.emit(bits_of_units, place, like);
    code.emit_number(differ, place, all);
    code.emit(bits_of_units, bits, ends);
    code.emit(join, place, bits);
    code.emit(lowest_bit, place, place);
    code.slow(is_equal);
    for (reg each : {left, right}) code.emit(load_address, each, memory{each, 0, place});
    code.emit(load_uint, bits, memory{left});
    code.emit(compare_int, bits, memory{right});
    code.jump(is_equal, is_equal_text);
    code.release(bits);
    code.release(place);
}

// Sets the processor's flags.
void compare_texts(writer& code, const rt_instruction* ip) {
    const reg texts[] = {find_text(code, ip + 1), find_text(code, ip + 2)};
    const reg left = code.spare(), right = code.spare(), first = code.spare();
    const assembler::label is_decided = code.new_label(), parts = code.new_label();
    code.emit(wide(load), left, texts[0]);
    code.emit(wide(load), right, texts[1]);
    for (reg each : texts) code.release(each);
    code.emit(wide(compare), left, right);
    code.jump(is_equal, is_decided);
    code.emit(load_uint, first, memory{left});
    code.emit(compare_int, first, memory{right});
    code.release(first);
    code.jump(is_unequal, parts);
    skip_common(code, left, right, is_decided);
    code.place(parts);
    const reg rank = rank_at(code, left);
    code.release(left);
    code.emit(compare, rank, rank_at(code, right));
    code.slow(is_equal);
    code.place(is_decided);
}

void add_comparison(emitter_table& table, std::uint16_t opcode, condition holds) {
    const text_comparison& steps = *find_text_comparison(opcode);
    for (bool when : {false, true})
        table.add(
            steps.jump[when],
            [=](writer& code, const rt_instruction* ip) {
                compare_texts(code, ip);
                code.go(when ? holds : opposite(holds), jump_target(ip));
                code.take_next(2);
            },
            may_come_back);
    table.add(
        steps.value,
        [=](writer& code, const rt_instruction* ip) {
            compare_texts(code, ip);
            const reg answer = code.spare();
            code.set_if(holds, answer);
            code.put_number(ip->c, answer);
            code.put_type(ip->c, type_boolean, value_word::inline16);
            clear_flags(code, {at_frame, ip->c});
            code.take_next(2);
        },
        may_come_back);
}

void write_selection(writer& code, const rt_instruction* ip) {
    const text_selection& all = prepared_selection(*ip);
    const reg text = find_text(code, ip + 1), letter = code.spare(), second = code.spare();
    const assembler::label is_known = code.new_label();
    code.emit(load_uint, letter, memory{text});
    code.emit(test, letter, letter);
    code.jump(is_equal, is_known);
    code.emit(load_uint, second, memory{text, sizeof(char16_t)});
    code.emit_number(compare, letter, text_selection::letter_count);
    code.slow(is_not_below);
    code.emit(test, second, second);
    code.jump(is_equal, is_known);
    code.emit_number(compare, second, text_selection::letter_count);
    code.slow(is_not_below);
    code.emit_number(add, letter, text_selection::letter_count);
    code.place(is_known);
    code.release(second);
    const reg table = code.spare();
    code.load_number(table, reinterpret_cast<std::uint64_t>(all.by_letter.data()));
    code.emit(load_byte, letter, memory{table, 0, letter});
    code.emit(test, letter, letter);
    code.slow(is_equal);
    for (std::size_t i = 1; i + 1 < all.targets.size(); ++i) {
        code.emit_number(compare, letter, static_cast<std::int32_t>(i));
        code.go(is_equal, all.targets[i]);
    }
    code.go(always, all.targets.back());
    code.take_next(2);
}

}  // namespace

void add_texts(emitter_table& table) {
    table.add(select_branch, write_selection, may_come_back);
    add_comparison(table, op_eq_string, is_equal);
    add_comparison(table, op_ne_string, is_unequal);
    add_comparison(table, op_gt_string, is_above);
    add_comparison(table, op_ge_string, is_not_below);
    add_comparison(table, op_lt_string, is_below);
    add_comparison(table, op_le_string, is_not_above);
}

}  // namespace engine::machine
