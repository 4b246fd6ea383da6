#include "foundtexts.h"

#include "layouts.h"
#include "values/convert.h"

namespace engine::machine {

namespace {

using label = assembler::label;

constexpr std::int32_t null_or_elsewhere = value_flag::storage | value_flag::null,
                       all_kinds = null_or_elsewhere | value_flag::reference_mode | value_flag::array,
                       own_text = value_word::heap & all_kinds;

void test_type(writer& code, const memory& record, reg type, std::int32_t bits) {
    code.emit(load, type, record.part(type_place));
    code.emit_number(intersect, type, bits);
    code.emit_number(compare, type, own_text);
}
// Loads the flags that tell who owns the value.
void load_flags(writer& code, std::int32_t slot, reg flags, std::int32_t bits) {
    code.emit(load_uint, flags, memory{at_frame, slot + flags_place});
    code.emit_number(intersect, flags, bits);
}
void test_lasting(writer& code, reg text, label otherwise) {
    code.emit_number(test, text, odd_eighth);
    code.jump(is_equal, otherwise);
    code.emit_number(compare, memory{text, room_place}, 0);
    code.jump(is_unequal, otherwise);
}

// These tests may be made again where control enters the code. `text` has the number in the slot.

// Jumps to `otherwise` unless the text is there, and nothing has to be released after it was read.
template <std::int32_t kind>
void test_readable(writer& code, std::int32_t slot, reg text, reg other, label otherwise) {
    test_type(code, {at_frame, slot}, other, null_or_elsewhere);
    code.jump(is_unequal, otherwise);
    code.emit(wide(test), text, text);
    code.jump(is_equal, otherwise);
    if (kind != text_operand) return;
    const label is_lent = code.new_label();
    test_flags(code, slot, expr_stack_slot::owns_value);
    if (!knows_blocks) return code.jump(is_unequal, otherwise);
    code.jump(is_equal, is_lent);
    test_lasting(code, text, otherwise);
    code.place(is_lent);
}

// Jumps to `otherwise` unless the text lies in a block: an operand shares or owns it, or a variable has it,
// or borrows it.
template <std::int32_t kind>
void test_block(writer& code, std::int32_t slot, reg text, reg other, label otherwise) {
    constexpr std::int32_t in_heap = expr_stack_slot::owns_value | expr_stack_slot::shares_value,
                           lent = expr_stack_slot::variable | expr_stack_slot::shares_value;
    const label is_in_block = code.new_label();
    test_type(code, {at_frame, slot}, other, all_kinds);
    if (kind == text_operand) {
        code.jump(is_unequal, otherwise);
        load_flags(code, slot, other, in_heap);
        code.emit_number(compare, other, expr_stack_slot::shares_value);
        code.jump(is_equal, is_in_block);
        code.emit_number(compare, other, expr_stack_slot::owns_value);
        code.jump(is_unequal, otherwise);
        test_lasting(code, text, otherwise);
    } else if (slot >= 0) {
        code.jump(is_unequal, otherwise);
    } else {
        code.jump(is_equal, is_in_block);
        code.emit_number(compare, other, own_text | value_flag::read_only);
        code.jump(is_unequal, otherwise);
        load_flags(code, slot, other, lent);
        code.emit_number(compare, other, lent);
        code.jump(is_unequal, otherwise);
    }
    code.place(is_in_block);
}
// Tests for a block that tells the length of its text.
template <std::int32_t kind>
void test_measured(writer& code, std::int32_t slot, reg text, reg other, label otherwise) {
    test_block<kind>(code, slot, text, other, otherwise);
    code.emit_number(test, text, odd_eighth);
    code.jump(is_equal, otherwise);
    code.emit_number(compare, memory{text, length_place}, static_cast<std::int32_t>(values::unknown_length));
    code.jump(is_equal, otherwise);
}

// Tests for a text of the variable's own in a measured block.
void test_own_measured(writer& code, std::int32_t slot, reg text, reg other, label otherwise) {
    test_type(code, {at_frame, slot}, other, all_kinds);
    code.jump(is_unequal, otherwise);
    code.emit_number(test, text, odd_eighth);
    code.jump(is_equal, otherwise);
}

// Tests for a lasting text that the slot owns.
void test_own_lasting(writer& code, std::int32_t slot, reg text, reg other, label otherwise) {
    test_type(code, {at_frame, slot}, other, all_kinds);
    code.jump(is_unequal, otherwise);
    if (slot >= 0) {
        test_flags(code, slot, expr_stack_slot::owns_value);
        code.jump(is_equal, otherwise);
    }
    test_lasting(code, text, otherwise);
}

template <auto* test>
void test_again(writer& code, std::int32_t slot, label otherwise) {
    code.emit(wide(load), rax, memory{at_frame, slot});
    test(code, slot, rax, rcx, otherwise);
}

}  // namespace

bool has_lasting_text(writer& code, std::int32_t slot) {
    return code.knows({test_again<test_own_lasting>, slot});
}
void learn_lasting_text(writer& code, std::int32_t slot) {
    if (knows_blocks) code.learn({test_again<test_own_lasting>, slot});
}

namespace {

// Does the test unless it has been done.
template <auto* test>
void expect(writer& code, std::int32_t slot, reg text) {
    const writer::fact tested{test_again<test>, slot};
    if (code.knows({test_again<test_own_lasting>, slot}, tested) || code.knows(tested)) return;
    const reg other = code.spare();
    test(code, slot, text, other, code.slow_way());
    code.release(other);
    code.learn(tested);
}

reg constant_text(writer& code, const rt_instruction* operand) {
    const reg constant = code.spare();
    code.load_number(constant, operand->bits);
    return constant;
}

}  // namespace

reg find_text(writer& code, const rt_instruction* operand) {
    if (operand->b == text_constant) return constant_text(code, operand);
    const reg text = code.number(operand->a);
    if (operand->b != text_operand) {
        expect<test_readable<text_record>>(code, operand->a, text);
        return text;
    }
    code.complete_cell(operand->a);
    expect<test_readable<text_operand>>(code, operand->a, text);
    return text;
}

reg find_measured_text(writer& code, const rt_instruction* operand) {
    if (operand->b == text_constant) return constant_text(code, operand);
    const reg text = code.number(operand->a);
    if (operand->b == text_operand)
        expect<test_measured<text_operand>>(code, operand->a, text);
    else
        expect<test_measured<text_record>>(code, operand->a, text);
    return text;
}

reg find_block(writer& code, std::int32_t variable) {
    const reg found = code.number(variable);
    expect<test_block<text_record>>(code, variable, found);
    return found;
}

void slow_unless_own_block(writer& code, const memory& record, reg other) {
    test_type(code, record, other, all_kinds);
    code.slow(is_unequal);
}
void slow_unless_own_lasting(writer& code, std::int32_t slot, reg text) {
    expect<test_own_lasting>(code, slot, text);
}
void slow_unless_owned(writer& code, std::int32_t operand, reg text, reg other) {
    slow_unless_own_block(code, {at_frame, operand}, other);
    test_flags(code, operand, expr_stack_slot::owns_value);
    code.slow(is_equal);
    code.slow_if_nothing(text);
}
void slow_unless_own_measured(writer& code, std::int32_t slot, reg text) {
    expect<test_own_measured>(code, slot, text);
}

void slow_at_end_of_page(writer& code, reg address, reg other) {
    constexpr std::int32_t in_page = 0xFFF, last_start = 0xFEE;
    code.emit(load, other, address);
    code.emit_number(intersect, other, in_page);
    code.emit_number(compare, other, last_start);
    code.slow(is_above);
}

// Does the same as shr_heap_free.
void free_text([[maybe_unused]] writer& code, [[maybe_unused]] reg block, [[maybe_unused]] reg other,
               [[maybe_unused]] reg another) {
#if !OV_HEAP_CHECKED
    using namespace shr::heap_part;
    constexpr std::uint8_t by_pointer = 3, slice_bits = std::countr_zero(slice_size);
    static_assert(sizeof(void*) == 1 << by_pointer);
    const label is_other = code.new_label(), is_done = code.new_label();
    const reg chunk = code.spare();
    code.emit(wide(load), chunk, block);
    code.emit_number(wide(intersect), chunk, -std::int32_t{chunk_size});
    code.emit(wide(load), other, memory{chunk});
    code.emit(differ, another, another);
    code.emit(load_of_thread, another, memory{another});
    code.emit(wide(compare), another, memory{other, offsetof(shelf, owner)});
    code.jump(is_unequal, is_other);
    code.emit(load, another, block);
    code.emit(subtract, another, chunk);
    code.shift(shift_right, another, slice_bits);
    code.emit(load_byte, another, memory{chunk, offsetof(shr::heap_part::chunk, slice_class), another});
    code.emit(load_address, another, memory{other, offsetof(shelf, free), another, by_pointer});
    code.emit(wide(load), other, memory{another});
    code.emit(wide(store), other, memory{block});
    code.emit(wide(store), block, memory{another});
    code.jump(always, is_done);
    code.place(is_other);
    slow_unless_lasting(code, block);
    code.place(is_done);
    code.release(chunk);
#endif
}

void slow_unless_lasting(writer& code, reg text) { test_lasting(code, text, code.slow_way()); }
void jump_if_lasting(writer& code, reg text, label to) {
    const label is_other = code.new_label();
    code.emit_number(test, text, odd_eighth);
    code.jump(is_equal, is_other);
    code.emit_number(compare, memory{text, room_place}, 0);
    code.jump(is_equal, to);
    code.place(is_other);
}

}  // namespace engine::machine
