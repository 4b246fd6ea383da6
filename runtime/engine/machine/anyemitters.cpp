// Values of type any that are numbers or booleans: read, compared, computed with, and put into a place.
//
// The type is looked at each time. A double or a decimal lies where its record leads to; whoever copies one
// takes it from there. Texts and all that owns something are left to the steps.
#include "../translation/steps/anysteps.h"

#include "../opcodes.h"
#include "../translation/calls/variablesteps.h"
#include "foundtexts.h"
#include "placeemitters.h"
#include "values/assign.h"

namespace engine::machine {

namespace {

using label = assembler::label;

constexpr std::int32_t all_types = static_cast<std::int32_t>(0xFFFF0000), kind = value_flag::storage,
                       heap = value_word::heap & kind, any_places = value_flag::detail;

constexpr std::int32_t type_word(std::uint16_t type) { return type << 16; }

// ---- numbers behind their records

// Jumps for one that isn't, with its kind in `other`. The processor tells then whether it is a decimal.
void jump_unless_cell(writer& code, reg type, reg other, label otherwise) {
    code.emit(load, other, type);
    code.emit_number(intersect, other, kind);
    code.emit_number(compare, other, heap);
    code.jump(is_unequal, otherwise);
    code.emit(load, other, type);
    slow_unless_double_or_decimal(code, other);
}

// The same for one that is no text. A text must be there.
void jump_unless_text(writer& code, reg value, reg type, reg other, label otherwise) {
    code.emit(load, other, type);
    code.emit_number(intersect, other, all_types | kind);
    code.emit_number(compare, other, type_word(type_string) | heap);
    code.jump(is_unequal, otherwise);
    if (!knows_blocks) code.slow(always);
    code.emit(wide(test), value, value);
    code.slow(is_equal);
}

// Jumps for a text, which must be a lasting one: these need no copy.
void jump_if_text(writer& code, reg value, reg type, reg other, label to) {
    const label is_none = code.new_label();
    jump_unless_text(code, value, type, other, is_none);
    slow_unless_lasting(code, value);
    code.jump(always, to);
    code.place(is_none);
}

// What only errors leave is no result. It begins like the greatest double, and so does hardly any decimal.
void slow_if_overflown(writer& code, reg cell) {
    constexpr std::int32_t greatest = 0x7FEFFFFF;
    code.emit_number(compare, memory{cell, sizeof greatest}, greatest);
    code.slow(is_equal);
}

// To the slot c, which owns what it gets. It may be the same slot.
void write_held_copy(writer& code, const rt_instruction* ip) {
    const reg value = code.spare(), type = code.spare(), low = code.spare(), high = code.spare(),
              owner = code.spare();
    code.emit(wide(load), value, code.number(ip->a));
    code.load_number(owner, static_cast<std::uint16_t>(ip->b));
    code.emit(load, type, flags_at(ip->a));
    code.emit_number(test, type, value_flag::array | value_flag::reference_mode | value_flag::null);
    code.slow(is_unequal);
    code.emit_number(compare, type, first_class);
    code.slow(is_not_below);
    const label is_text = code.new_label(), is_inline = code.new_label(), is_double = code.new_label(),
                is_ready = code.new_label();
    jump_if_text(code, value, type, low, is_text);
    jump_unless_cell(code, type, low, is_inline);
    code.jump(is_unequal, is_double);
    code.emit(wide(load), high, memory{value, second_half});
    code.place(is_double);
    slow_if_overflown(code, value);
    code.emit(wide(load), low, memory{value});
    code.emit(load_address, value, memory{at_frame, cell_of(ip->c)});
    code.emit_number(intersect, type, all_types);
    code.emit_number(join, type, value_word::heap);
    code.jump(always, is_ready);
    code.place(is_inline);
    code.emit_number(compare, low, value_word::real & kind);
    code.slow(is_equal);
    code.jump(always, is_ready);
    code.place(is_text);
    code.emit_number(join, owner, expr_stack_slot::owns_value << 16);
    code.place(is_ready);
    code.put_number(cell_of(ip->c), low);
    code.put_number(cell_of(ip->c) + second_half, high);
    code.put_number(ip->c, value);
    code.put_type(ip->c, type);
    code.emit(store, owner, memory{at_frame, ip->c + group_place});
    code.learn(is_result(ip->c));
}

// ---- reading

void slow_unless(writer& code, std::int32_t slot, std::uint16_t wanted, std::int32_t none_of) {
    const reg type = code.spare();
    code.emit(load, type, flags_at(slot));
    code.emit_number(intersect, type, all_types | none_of);
    code.emit_number(compare, type, type_word(wanted));
    code.slow(is_unequal);
    code.release(type);
}
void write_type_check(writer& code, const rt_instruction* ip) {
    slow_unless(code, ip->a, static_cast<std::uint16_t>(ip->b), value_flag::array);
}

// An int or a long, as a long.
reg whole_number(writer& code, std::int32_t slot) {
    const reg number = code.spare(), type = code.spare();
    const label is_long = code.new_label();
    code.emit(load, number, code.number(slot));
    code.emit(load, type, flags_at(slot));
    code.emit_number(intersect, type, all_types | value_flag::null | value_flag::array);
    code.emit_number(compare, type, type_word(type_long));
    code.jump(is_equal, is_long);
    code.emit_number(compare, type, type_word(type_int));
    code.slow(is_unequal);
    code.emit(load_int, number, number);
    code.place(is_long);
    code.release(type);
    return number;
}

void write_long_reading(writer& code, const rt_instruction* ip, bool is_complete) {
    code.put_number(ip->c, whole_number(code, ip->a));
    if (is_complete) code.put_type(ip->c, type_long, value_word::inline32);
}

void write_cell_reading(writer& code, const rt_instruction* ip, std::uint16_t type, bool is_complete) {
    constexpr std::int32_t checked = all_types | kind | value_flag::null | value_flag::array;
    const reg cell = code.spare();
    code.emit(load, cell, flags_at(ip->a));
    code.emit_number(intersect, cell, checked);
    code.emit_number(compare, cell, type_word(type) | heap);
    code.slow(is_unequal);
    code.complete_cell(ip->a);
    code.emit(wide(load), cell, code.number(ip->a));
    code.slow_if_nothing(cell);
    const reg number = type == type_double ? code.spare_real() : code.spare();
    code.emit(type == type_double ? load_real : wide(load), number, memory{cell});
    if (type == type_decimal) code.emit(wide(load), cell, memory{cell, second_half});
    code.put_number(cell_of(ip->c), number);
    if (type == type_decimal) code.put_number(cell_of(ip->c) + second_half, cell);
    if (is_complete) code.put_type(ip->c, type, value_word::heap);
}

void write_boolean_reading(writer& code, const rt_instruction* ip) {
    slow_unless(code, ip->a, type_boolean, value_flag::null | value_flag::array);
    const reg value = code.spare();
    code.emit(load_uint, value, code.number(ip->a));
    code.put_number(ip->c, value);
    code.put_type(ip->c, type_boolean, value_word::inline16);
}

void add_readings(emitter_table& table) {
    const auto add = [&](std::uint16_t type, auto write) {
        const held_reading& steps = *find_held_reading(type);
        for (step* each : {steps.plain, steps.complete, steps.nullable})
            table.add(
                each,
                [=, is_complete = each != steps.plain](writer& code, const rt_instruction* ip) {
                    write(code, ip, is_complete);
                },
                may_come_back);
    };
    add(type_long, write_long_reading);
    for (std::uint16_t type : {type_double, type_decimal})
        add(type, [=](writer& code, const rt_instruction* ip, bool is_complete) {
            write_cell_reading(code, ip, type, is_complete);
        });
    table.add(find_held_reading(type_boolean)->nullable, write_boolean_reading, may_come_back);
}

// ---- comparing and computing

// With a constant text the other value is a text, too.
void add_comparison(emitter_table& table, std::uint16_t opcode, std::uint16_t of_texts, condition holds) {
    const pair_comparison &steps = *find_any_comparison(opcode), &texts = *find_text_comparison(of_texts);
    add_pair_comparison(
        table, steps,
        [](writer& code, const rt_instruction* ip) {
            const reg left = whole_number(code, ip[1].a);
            code.emit(compare, left, whole_number(code, ip[2].a));
        },
        holds);
    const auto add = [&](step* compared, step* as_texts) {
        table.add(
            compared,
            [numbers = table.find(compared)->write, texts = table.find(as_texts)->write](
                writer& code, const rt_instruction* ip) {
                const bool is_text = ip[2].b == text_constant;
                if (!is_text && ip[1].b != text_constant) return numbers(code, ip);
                slow_unless(code, ip[is_text ? 1 : 2].a, type_string, value_flag::array);
                texts(code, ip);
            },
            may_come_back);
    };
    add(steps.value, texts.value);
    for (bool when : {false, true}) add(steps.jump[when], texts.jump[when]);
}

void add_operation(emitter_table& table, std::uint16_t operation, const opcode& compute) {
    table.add(
        find_any_operation(operation),
        [=](writer& code, const rt_instruction* ip) {
            code.take_next(2);
            if (ip[1].b == text_constant || ip[2].b == text_constant) return code.slow(always);
            const reg result = whole_number(code, ip[1].a);
            code.emit(compute, result, whole_number(code, ip[2].a));
            put_operand(code, ip->c, result, type_long, value_word::inline32);
        },
        may_come_back);
}

// ---- what gets them

// Jumps with a text that the operand does not own, which stays lent unless it lasts. `type` tells that then.
void lend_text(writer& code, std::int32_t slot, reg value, reg type, reg other, label to) {
    const label is_none = code.new_label();
    jump_unless_text(code, value, type, other, is_none);
    test_flags(code, slot, expr_stack_slot::shares_value);
    code.slow(is_equal);
    jump_if_lasting(code, value, to);
    code.emit_number(join, type, value_flag::read_only);
    code.load_number(other, expr_stack_slot::variable | expr_stack_slot::shares_value);
    code.emit(store_int, other, memory{at_frame, slot + flags_place});
    code.jump(always, to);
    code.place(is_none);
}

// A parameter of type any.
void write_parameter(writer& code, const rt_instruction* ip) {
    constexpr std::int32_t modes = value_flag::array | value_flag::reference_mode;
    const reg value = code.number(ip->a), type = code.spare(), other = code.spare();
    const label is_object = code.new_label(), is_plain = code.new_label();
    code.emit(load, type, flags_at(ip->a));
    code.emit_number(test, type, modes);
    code.slow(is_unequal);
    jump_if_object(code, type, other, is_object);
    test_flags(code, ip->a, expr_stack_slot::owns_value);
    code.jump(is_unequal, is_plain);
    lend_text(code, ip->a, value, type, other, is_plain);
    jump_unless_cell(code, type, other, is_plain);
    code.jump(is_unequal, is_plain);
    code.emit_number(join, type, any_places);
    code.jump(always, is_plain);
    code.place(is_object);
    code.emit(wide(test), value, value);
    code.jump(is_equal, is_plain);
    code.emit_number(subtract, operands_of(value), 1);
    code.emit_number(add, variables_of(value), 1);
    code.place(is_plain);
    code.emit_number(join, type, value_flag::declared);
    code.put_type(ip->a, type);
}

// ---- putting numbers into places

// With type and flags of the number, and those of what is there.
struct number_store {
    memory record;
    std::int32_t from;  // slot
    reg type, former;
};

// A double or a decimal needs a cell there of its own type.
void store_in_cell(writer& code, const number_store& put, reg other) {
    constexpr std::int32_t whole = kind | value_flag::array | value_flag::reference_mode | value_flag::null;
    const label is_put = code.new_label();
    code.emit(load, other, put.type);
    code.emit(differ, other, put.former);
    code.emit_number(test, other, all_types | whole);
    code.slow(is_unequal);
    code.emit_number(test, put.type, value_flag::null);
    code.slow(is_unequal);
    const reg to = code.spare(), from = code.spare();
    code.emit(wide(load), to, put.record);
    code.emit(wide(test), to, to);
    code.slow(is_equal);
    code.emit(wide(load), from, memory{at_frame, put.from});
    code.emit(wide(load), other, memory{from});
    code.emit(wide(store), other, memory{to});
    code.emit_number(test, put.type, (type_decimal ^ type_double) << 16);
    code.jump(is_equal, is_put);
    code.emit(wide(load), other, memory{from, second_half});
    code.emit(wide(store), other, memory{to, second_half});
    code.emit_number(join, put.type, any_places);
    code.place(is_put);
}

// `other` has where the number is kept.
void store_inline(writer& code, const number_store& put, reg other) {
    code.emit_number(compare, other, value_word::constant & kind);
    code.slow(is_equal);
    code.emit(load, other, put.former);
    code.emit_number(intersect, other, kind);
    code.emit_number(compare, other, heap);
    code.slow(is_equal);
    code.emit(wide(load), other, memory{at_frame, put.from});
    code.emit(wide(store), other, put.record);
}

// What a text takes the place of: of what lies behind its record it must be a text, which lasts or is a
// variable's own.
void let_former_go(writer& code, const number_store& put, reg other) {
    constexpr std::int32_t shape = kind | value_flag::array | value_flag::reference_mode;
    const label is_behind = code.new_label(), is_gone = code.new_label();
    const reg former = code.spare();
    code.emit(load, other, put.former);
    code.emit_number(intersect, other, shape);
    code.emit_number(compare, other, heap);
    code.jump(is_equal, is_behind);
    code.emit_number(test, other, shape & ~kind);
    code.slow(is_unequal);
    code.jump(always, is_gone);
    code.place(is_behind);
    code.emit(wide(load), former, put.record);
    code.emit(wide(test), former, former);
    code.jump(is_equal, is_gone);
    code.emit(load, other, put.former);
    code.emit_number(intersect, other, all_types);
    code.emit_number(compare, other, type_word(type_string));
    code.slow(is_unequal);
    if (put.record.base == at_frame) {
        const reg another = code.spare();
        free_text(code, former, other, another);
        code.release(another);
    } else {
        slow_unless_lasting(code, former);
    }
    code.place(is_gone);
    code.release(former);
}

// Jumps behind a text, which lasts or is what its operand owns. Others need a copy.
void store_text(writer& code, const number_store& put, bool is_operand, reg other, label is_put) {
    const label is_none = code.new_label(), is_given = code.new_label();
    const reg text = code.spare();
    code.emit(load, other, put.type);
    code.emit_number(intersect, other, all_types | kind | value_flag::null | value_flag::reference_mode);
    code.emit_number(compare, other, type_word(type_string) | heap);
    code.jump(is_unequal, is_none);
    if (!knows_blocks) code.slow(always);
    code.emit(wide(load), text, memory{at_frame, put.from});
    code.emit(wide(test), text, text);
    code.slow(is_equal);
    if (is_operand) {
        test_flags(code, put.from, expr_stack_slot::owns_value);
        code.jump(is_unequal, is_given);
    }
    slow_unless_lasting(code, text);
    code.place(is_given);
    let_former_go(code, put, other);
    code.emit(wide(store), text, put.record);
    if (is_operand) code.store_number(memory{at_frame, put.from + group_place}, no_index);
    code.jump(always, is_put);
    code.place(is_none);
    code.release(text);
}

// A number takes the place of another one, or a text that of either. `source` tells whose the text is; null
// for a number.
void write_store(writer& code, const rt_instruction* ip, const place_writer& place, std::int32_t slot,
                 const rt_instruction* source = nullptr) {
    constexpr std::int32_t taken = all_types | value_flag::null | value_flag::detail | kind;
    const found_place found = place.find(code, ip);
    const memory& record = found.record;
    if (found.array != no_register) code.release(found.array);
    const reg type = code.spare(), former = code.spare(), other = code.spare();
    const label is_inline = code.new_label(), is_put = code.new_label();
    code.emit(load, type, flags_at(slot));
    code.emit_number(test, type, value_flag::array);
    code.slow(is_unequal);
    code.emit_number(compare, type, first_class);
    code.slow(is_not_below);
    code.emit(load, former, record.part(type_place));
    const number_store put{record, slot, type, former};
    if (source) store_text(code, put, source->b == text_operand, other, is_put);
    jump_unless_cell(code, type, other, is_inline);
    store_in_cell(code, put, other);
    code.jump(always, is_put);
    code.place(is_inline);
    store_inline(code, put, other);
    code.place(is_put);
    code.emit_number(intersect, type, taken);
    code.emit_number(intersect, former, values::kept_flags);
    code.emit(join, type, former);
    code.emit_number(join, type, value_flag::takes_any);
    code.emit(store, type, record.part(type_place));
    if (place.may_be_variable) code.forget_all();
}

}  // namespace

void add_any_stores(emitter_table& table, const place_steps& steps, const place_writer& place) {
    table.add(
        steps.store_any_number,
        [=](writer& code, const rt_instruction* ip) { write_store(code, ip, place, ip->c); }, may_come_back);
    table.add(
        steps.store_any,
        [=](writer& code, const rt_instruction* ip) {
            code.take_next(ip->c);
            if (ip->c != 1 || ip[1].b == text_constant) return code.slow(always);
            write_store(code, ip, place, ip[1].a, ip + 1);
        },
        may_come_back);
}

void add_anys(emitter_table& table) {
    for (step* each : {make_held_whole, give_held}) table.add(each, write_held_copy, may_come_back);
    table.add(expect_held, write_type_check);
    table.add(pass, [](writer&, const rt_instruction*) {});
    table.add(step_of_passing(passing::any), write_parameter, may_come_back);
    add_readings(table);
    add_comparison(table, op_eq_any, op_eq_string, is_equal);
    add_comparison(table, op_ne_any, op_ne_string, is_unequal);
    add_comparison(table, op_gt_any, op_gt_string, is_greater);
    add_comparison(table, op_ge_any, op_ge_string, is_not_less);
    add_comparison(table, op_lt_any, op_lt_string, is_less);
    add_comparison(table, op_le_any, op_le_string, is_not_greater);
    add_operation(table, op_add_any, add);
    add_operation(table, op_sub_any, subtract);
    add_operation(table, op_mult_any, multiply);
}

}  // namespace engine::machine
