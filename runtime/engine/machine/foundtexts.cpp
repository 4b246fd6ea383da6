#include "foundtexts.h"

#include "convert.h"
#include "layouts.h"

namespace engine::machine {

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

}  // namespace engine::machine
