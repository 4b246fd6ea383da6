// Comparisons, alone and with the jump behind them.
#include "../opcodes.h"
#include "numberemitters.h"

namespace engine::machine {

namespace {

void compare_longs(writer& code, const rt_instruction* ip, operand_form form) {
    const reg left = code.number(ip->a);
    if (form == from_slot)
        code.emit(compare, left, code.number(ip->b));
    else if (ip->bits)
        code.emit_number(compare, left, static_cast<std::int32_t>(ip->bits));
    else
        code.emit(test, left, left);
}

void compare_longlongs(writer& code, const rt_instruction* ip, operand_form form) {
    const reg right = form == from_slot ? code.number(cell_of(ip->b)) : code.spare();
    if (form == from_instruction) code.load_number(right, ip->bits);
    code.emit(wide(compare), code.number(cell_of(ip->a)), right);
}

// Compares numbers of 16 bits, which `extend` makes longer.
void compare_short(writer& code, const rt_instruction* ip, operand_form form, opcode extend,
                   std::uint32_t constant) {
    const reg left = code.spare(), right = code.spare();
    code.emit(extend, left, code.number(ip->a));
    if (form == from_slot)
        code.emit(extend, right, code.number(ip->b));
    else
        code.load_number(right, constant);
    code.emit(compare, left, right);
}
void compare_uints(writer& code, const rt_instruction* ip, operand_form form) {
    compare_short(code, ip, form, load_uint, static_cast<std::uint16_t>(ip->bits));
}
void compare_ints(writer& code, const rt_instruction* ip, operand_form form) {
    compare_short(code, ip, form, load_int,
                  static_cast<std::uint32_t>(std::int32_t{static_cast<std::int16_t>(ip->bits)}));
}

void compare_reals(writer& code, const rt_instruction* ip, operand_form form) {
    const reg left = code.real(ip->a);
    if (form == from_slot)
        code.emit(compare_real, left, code.real(ip->b));
    else
        code.emit(compare_real, left, code.constant(ip->bits));
}
// Compares in reverse: the processor's flags for "above" are right with NaN, those for "below" are not.
void compare_reals_reversed(writer& code, const rt_instruction* ip, operand_form form) {
    const reg right = form == from_slot ? code.real(ip->b) : code.spare_real();
    if (form == from_instruction) code.emit(load_real, right, code.constant(ip->bits));
    code.emit(compare_real, right, code.real(ip->a));
}

// Tests the lower 16 bits of two booleans at once for OR. AND has to test each of them.
void join_booleans(writer& code, const rt_instruction* ip, operand_form form) {
    const reg joined = code.spare();
    code.emit(load, joined, code.number(ip->a));
    if (form == from_slot)
        code.emit(join, joined, code.number(ip->b));
    else
        code.emit_number(join, joined, static_cast<std::int32_t>(ip->bits));
    code.emit_number(test, joined, UINT16_MAX);
}
void intersect_booleans(writer& code, const rt_instruction* ip, operand_form form) {
    const reg left = code.spare(), right = code.spare();
    code.emit_number(test, code.number(ip->a), UINT16_MAX);
    code.set_if(is_unequal, left);
    if (form == from_slot) {
        code.emit_number(test, code.number(ip->b), UINT16_MAX);
        code.set_if(is_unequal, right);
    } else {
        code.load_number(right, static_cast<std::uint16_t>(ip->bits) != 0);
    }
    code.emit(test, left, right);
}

void write_jump(writer& code, const rt_instruction* ip, const relation& tested, operand_form form,
                bool when) {
    tested.compare(code, ip, form);
    const rt_instruction* to = jump_target(ip);
    if (!tested.is_equality_of_reals) return code.go(when ? tested.holds : opposite(tested.holds), to);
    const bool if_equal = (tested.holds == is_equal) == when;
    if (!if_equal) {
        code.go(is_unordered, to);
        return code.go(is_unequal, to);
    }
    const assembler::label behind = code.new_label();
    code.jump(is_unordered, behind);
    code.go(is_equal, to);
    code.place(behind);
}

void write_value(writer& code, const rt_instruction* ip, const relation& tested, operand_form form) {
    tested.compare(code, ip, form);
    const reg result = code.spare();
    code.set_if(tested.holds, result);
    if (tested.is_equality_of_reals) {
        const reg ordered = code.spare();
        code.set_if(tested.holds == is_equal ? is_ordered : is_unordered, ordered);
        code.emit(tested.holds == is_equal ? intersect : join, result, ordered);
    }
    code.put_number(ip->c, result);
    code.put_type(ip->c, type_boolean, value_word::inline16);
}

void slow_if_null(writer& code, const rt_instruction* ip, operand_form form) {
    code.slow_if_null(ip->a);
    if (form == from_slot) code.slow_if_null(ip->b);
}

// OR of booleans that may be null. If one is, the step computes it.
void write_either(writer& code, const rt_instruction* ip) {
    slow_if_null(code, ip, from_slot);
    write_value(code, ip, {join_booleans, is_unequal}, from_slot);
}

}  // namespace

void add_comparison(emitter_table& table, std::uint16_t opcode, const relation& tested) {
    const comparison_steps& steps = *find_comparison(opcode);
    for (operand_form form : {from_slot, from_instruction})
        for (null_form null : {nullable, plain}) {
            table.add(
                steps.value[form][null],
                [=](writer& code, const rt_instruction* ip) {
                    if (null == nullable) slow_if_null(code, ip, form);
                    write_value(code, ip, tested, form);
                },
                tested.behind);
            for (bool when : {false, true})
                table.add(
                    steps.jump[form][null][when],
                    [=](writer& code, const rt_instruction* ip) {
                        if (null == nullable) slow_if_null(code, ip, form);
                        write_jump(code, ip, tested, form, when);
                    },
                    tested.behind);
        }
}

void add_comparisons(emitter_table& table) {
#define SIGNED_COMPARISONS(name, how)                        \
    add_comparison(table, op_eq_##name, {how, is_equal});    \
    add_comparison(table, op_ne_##name, {how, is_unequal});  \
    add_comparison(table, op_gt_##name, {how, is_greater});  \
    add_comparison(table, op_lt_##name, {how, is_less});     \
    add_comparison(table, op_ge_##name, {how, is_not_less}); \
    add_comparison(table, op_le_##name, {how, is_not_greater})
    SIGNED_COMPARISONS(long, compare_longs);
    SIGNED_COMPARISONS(int, compare_ints);
    SIGNED_COMPARISONS(uint, compare_uints);  // extended to longs, which are signed
    SIGNED_COMPARISONS(longlong, compare_longlongs);
#undef SIGNED_COMPARISONS
    for (std::uint16_t opcode : {op_eq_bool, op_eq_enum, op_eq_char})
        add_comparison(table, opcode, {compare_ints, is_equal});
    for (std::uint16_t opcode : {op_ne_bool, op_ne_enum, op_ne_char})
        add_comparison(table, opcode, {compare_ints, is_unequal});
    add_comparison(table, op_or, {join_booleans, is_unequal});
    add_comparison(table, op_and, {intersect_booleans, is_unequal});
    table.add(either_holds, write_either, may_come_back);
    add_comparison(table, op_eq_double, {compare_reals, is_equal, true});
    add_comparison(table, op_ne_double, {compare_reals, is_unequal, true});
    add_comparison(table, op_gt_double, {compare_reals, is_above});
    add_comparison(table, op_ge_double, {compare_reals, is_not_below});
    add_comparison(table, op_lt_double, {compare_reals_reversed, is_above});
    add_comparison(table, op_le_double, {compare_reals_reversed, is_not_below});
}

}  // namespace engine::machine
