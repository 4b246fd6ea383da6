// Comparisons of texts that the first different letters decide. All others are left to the steps.
#include "../opcodes.h"
#include "foundtexts.h"
#include "layouts.h"
#include "shr/sametext.h"

namespace engine::machine {

namespace {

// Loads the rank of the letter there, which must be one that decides by itself; 0 at the end of the text.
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
    code.load_pointer(rank, shr::ranks.data());
    code.emit(load_byte, rank, memory{rank, 0, letter});
    code.emit(test, rank, rank);
    code.slow(is_equal);
    code.place(is_known);
    code.release(letter);
    code.release(both);
    return rank;
}

// Moves both addresses, eight units at a time, to where the texts differ, or are equal and end.
void skip_common(writer& code, reg left, reg right, assembler::label is_equal_text) {
    constexpr std::int32_t all = 0xFFFF, eight_units = 16;
    const reg bits = code.spare(), place = code.spare(), units = code.spare_real(), like = code.spare_real(),
              ends = code.spare_real();
    const assembler::label next_units = code.new_label(), part_here = code.new_label();
    code.place(next_units);
    for (reg each : {left, right}) slow_at_end_of_page(code, each, bits);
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
    code.jump(is_unequal, part_here);
    for (reg each : {left, right}) code.emit_number(wide(add), each, eight_units);
    code.jump(always, next_units);
    code.place(part_here);
    for (reg each : {left, right}) code.emit(load_address, each, memory{each, 0, place});
    code.emit(load_uint, bits, memory{left});
    code.emit(compare_int, bits, memory{right});
    code.jump(is_equal, is_equal_text);
    code.release(bits);
    code.release(place);
}

// Takes two letters of each text, from where they differ. Jumps to `otherwise` unless the first letters show
// that the texts are unequal, as the processor's flags then say. All registers are changed.
void test_standing_alone(writer& code, reg left, reg right, reg other, assembler::label otherwise) {
    // Clears what lies behind the end of a text. It does so without jumps, which would be hard to predict.
    for (reg each : {left, right}) {
        code.emit(load_uint, other, each);
        code.emit(negate, rax, other);
        code.emit(subtract_borrow, other, other);
        code.emit(intersect, each, other);
    }
    code.emit(load, other, left);
    code.emit(join, other, right);
    code.emit_number(test, other, beyond_ascii);
    code.jump(is_unequal, otherwise);
    code.load_pointer(other, shr::parting.data());
    for (reg each : {left, right}) {
        code.emit(load_uint, each, each);
        code.emit(load_byte, each, memory{other, 0, each});
    }
    code.emit(test, left, right);
    code.jump(is_equal, otherwise);
}

// Sets the processor's flags for two texts.
template <bool is_equality>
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
    if (is_equality) {
        const reg other = code.spare();
        code.emit(load, left, memory{left});
        code.emit(load, right, memory{right});
        test_standing_alone(code, left, right, other, code.slow_way());
        return code.place(is_decided);
    }
    const reg rank = rank_at(code, left);
    code.release(left);
    code.emit(compare, rank, rank_at(code, right));
    code.slow(is_equal);
    code.place(is_decided);
}

void add_comparison(emitter_table& table, std::uint16_t opcode, condition holds) {
    const bool is_equality = holds == is_equal || holds == is_unequal;
    auto* const compare_both = is_equality ? compare_texts<true> : compare_texts<false>;
    const pair_comparison& steps = *find_text_comparison(opcode);
    for (bool when : {false, true})
        table.add(
            steps.jump[when],
            [=](writer& code, const rt_instruction* ip) {
                compare_both(code, ip);
                code.go(when ? holds : opposite(holds), jump_target(ip));
                code.take_next(2);
            },
            may_come_back);
    table.add(
        steps.value,
        [=](writer& code, const rt_instruction* ip) {
            compare_both(code, ip);
            const reg answer = code.spare();
            code.set_if(holds, answer);
            put_operand(code, ip->c, answer, type_boolean, value_word::inline16);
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
