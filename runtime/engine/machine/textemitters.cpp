// Comparisons of texts that their first letters decide. All others take a closer look, which the steps have.
#include "textemitters.h"

#include "../opcodes.h"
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

// An empty text has rank 0, and no second letter.
struct ranked_text {
    reg rank, first, second;
};
ranked_text rank(writer& code, reg units) {
    const reg rank = code.spare(), first = code.spare(), second = code.spare();
    const assembler::label is_empty = code.new_label();
    code.load_number(rank, 0);
    code.emit(load_uint, first, memory{units});
    code.emit(test, first, first);
    code.jump(is_equal, is_empty);
    code.emit(load_uint, second, memory{units, sizeof(char16_t)});
    code.emit(load, rank, first);
    code.emit(join, rank, second);
    code.emit_number(compare, rank, shr::ascii_end);
    code.slow(is_not_below);
    code.load_number(rank, reinterpret_cast<std::uint64_t>(shr::ranks.data()));
    code.emit(load_byte, rank, memory{rank, 0, first});
    code.emit(test, rank, rank);
    code.slow(is_equal);
    code.place(is_empty);
    return {rank, first, second};
}

void compare_with_constant(writer& code, const ranked_text& text, const rt_instruction* constant) {
    const auto* units = static_cast<const char16_t*>(constant->data);
    if (!shr::stands_alone(units)) return code.slow(always);
    const assembler::label is_decided = code.new_label();
    const std::int32_t rank = *units ? shr::ranks[*units] : 0;
    code.emit_number(compare, text.rank, rank);
    if (!rank) return;
    code.jump(is_unequal, is_decided);
    // Letters of both cases have one rank.
    if (constant->c != 1) return code.slow(always), code.place(is_decided);
    code.emit_number(compare, text.first, *units);
    code.slow(is_unequal);
    code.emit(test, text.second, text.second);
    code.slow(is_unequal);
    code.place(is_decided);
}

// Sets the processor's flags.
void compare_texts(writer& code, const rt_instruction* ip) {
    const rt_instruction *left = ip + 1, *right = ip + 2;
    if (left->b == text_constant) return code.slow(always);
    const reg units = find_text(code, left);
    if (right->b == text_constant) return compare_with_constant(code, rank(code, units), right);
    const reg others = find_text(code, right), first = code.spare();
    code.emit(load_uint, first, memory{units});
    code.emit(compare_int, first, memory{others});
    code.slow(is_equal);
    code.release(first);
    const ranked_text text = rank(code, units);
    for (reg each : {units, text.first, text.second}) code.release(each);
    code.emit(compare, text.rank, rank(code, others).rank);
    code.slow(is_equal);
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

}  // namespace

void add_texts(emitter_table& table) {
    add_comparison(table, op_eq_string, is_equal);
    add_comparison(table, op_ne_string, is_unequal);
    add_comparison(table, op_gt_string, is_above);
    add_comparison(table, op_ge_string, is_not_below);
    add_comparison(table, op_lt_string, is_below);
    add_comparison(table, op_le_string, is_not_above);
}

}  // namespace engine::machine
