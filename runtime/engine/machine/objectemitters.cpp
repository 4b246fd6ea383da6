// Tests of objects and arrays, and objects that are assigned, copied and dropped.
#include "../translation/steps/objectsteps.h"

#include "../translation/patterns/lending.h"
#include "../translation/steps/placesteps.h"
#include "layouts.h"

namespace engine::machine {

namespace {

// Puts a boolean that is null when an operand was; `flags` has the flags of all operands.
void put_answer(writer& code, const rt_instruction* ip, reg answer, reg flags) {
    // Of all the flags only the null bit survives, so the answer is null if any operand was. The
    // register of `flags` is used up.
    code.emit_number(intersect, flags, value_flag::null);
    // The type takes the upper 16 bits of the word and the flags the lower ones, so one store
    // writes both.
    code.emit_number(join, flags, type_boolean << 16 | value_word::inline16);
    code.put_type(ip->c, flags);
    code.put_number(ip->c, answer);
}

void write_null_test(writer& code, const rt_instruction* ip) {
    const reg answer = code.spare();
    // The flags of a are read before anything is written to c, so both may be the same slot. The
    // answer itself is never null.
    code.emit_number(test, flags_at(ip->a), value_flag::null);
    code.set_if(is_unequal, answer);
    code.put_number(ip->c, answer);
    code.put_type(ip->c, type_boolean, value_word::inline16);
}

// Loads type and flags of an object. Anything else is left to the step. `other` is changed.
void load_flags_of_object(writer& code, std::int32_t slot, reg flags, reg other) {
    const assembler::label is_object = code.new_label();
    code.emit(load, flags, flags_at(slot));
    jump_if_object(code, flags, other, is_object);
    // Reached only if the jump above wasn't taken. On the other path `flags` still has type and
    // flags for the caller.
    code.slow(always);
    code.place(is_object);
}

// Valid means that the reference isn't 0. `object` is only compared and never followed, so this
// also works after the operand's hold has been given up.
void put_validity(writer& code, const rt_instruction* ip, reg object, reg flags, reg answer) {
    code.emit(wide(test), object, object);
    code.set_if(is_unequal, answer);
    const assembler::label is_there = code.new_label();
    code.emit_number(test, flags, value_flag::null);
    code.jump(is_equal, is_there);
    // Sets the answer to 0 if the operand is null, so that a null boolean has no stray value.
    code.emit(differ, answer, answer);
    code.place(is_there);
    put_answer(code, ip, answer, flags);
}

void write_validity_test(writer& code, const rt_instruction* ip) {
    const reg object = code.number(ip->a), flags = code.spare(), answer = code.spare();
    load_flags_of_object(code, ip->a, flags, answer);
    put_validity(code, ip, object, flags, answer);
}

void write_object_comparison(writer& code, const rt_instruction* ip) {
    const reg a = code.number(ip->a), b = code.number(ip->b), flags = code.spare(), answer = code.spare();
    code.emit(load, flags, flags_at(ip->a));
    // With the flags of both operands joined, one test finds an autoinstantiated object on either
    // side, and put_answer finds a null on either side.
    code.emit(join, flags, flags_at(ip->b));
    code.emit_number(test, flags, value_flag::autoinstantiated);
    code.slow(is_unequal);
    code.emit(wide(compare), a, b);
    // The comparison is one of references, not of contents. A nonzero ip->bits asks for
    // inequality.
    code.set_if(ip->bits ? is_unequal : is_equal, answer);
    put_answer(code, ip, answer, flags);
}

// The upper bound of an unbounded array is the number of its items.
void write_upper_bound(writer& code, const rt_instruction* ip) {
    const reg array = code.number(ip->a), bound = code.spare();
    code.emit(load, bound, flags_at(ip->a));
    code.emit_number(intersect, bound, value_flag::array | value_flag::null);
    // Equal only if the array flag is set and the null flag isn't, so a null array and a value
    // that is no array both go to the step.
    code.emit_number(compare, bound, value_flag::array);
    code.slow(is_unequal);
    code.slow_if_nothing(array);
    slow_unless_unbounded(code, array, bound);
    // This reads memory behind the reference, so the tests for nothing and for an unbounded array
    // must come first.
    code.emit(load, bound, item_count_of(array));
    code.put_number(ip->c, bound);
    code.put_type(ip->c, type_long, value_word::inline32);
}

// Assigns an object to a variable. The former object must have another holder, so that it doesn't end here.
// The next instruction is a part of this one.
emitter variable_stores(bool is_counted) {
    // Slot c has the object that is given and slot a is the variable. Tests that may leave for the
    // step come before the count of the given object changes; otherwise the step would count it a
    // second time.
    return [=](writer& code, const rt_instruction* ip) {
        const reg given = code.number(ip->c), former = code.number(ip->a), type = code.spare(),
                  other = code.spare();
        const assembler::label is_object = code.new_label(), had_none = code.new_label();
        code.slow_if_nothing(given);
        code.slow_if_null(ip->c);
        code.emit(load, type, flags_at(ip->c));
        jump_if_object(code, type, other, is_object);
        code.slow(always);
        code.place(is_object);
        code.emit_number(test, flags_at(ip->a), value_flag::autoinstantiated);
        code.slow(is_unequal);
        code.emit(wide(test), former, former);
        // A variable that held nothing has no count to lower.
        code.jump(is_equal, had_none);
        let_go(code, former, other, variables_of(former));
        code.place(had_none);
        // This follows let_go, which leaves for the step if the former object has no other holder.
        code.emit_number(add, variables_of(given), 1);
        // The operand's hold passes to the variable: counts of 1 variable and 1 operand become 2
        // and 0, and their sum is what it was before. Without is_counted only the variable's count
        // rises.
        if (is_counted) code.emit_number(subtract, operands_of(given), 1);
        // The given object was tested for null above, so a variable that was null no longer is.
        code.clear_null(ip->a);
        code.put_number(ip->a, given);
        code.take_next();
    };
}

// The original is used, without a copy, if no more places hold it than the instruction allows (lending.h).
void write_structure_copy(writer& code, const rt_instruction* ip) {
    const reg object = code.number(ip->c), count = code.spare(), most = code.spare();
    const assembler::label is_none = code.new_label();
    code.emit(wide(test), object, object);
    code.jump(is_equal, is_none);
    code.emit(load, count, variables_of(object));
    code.emit(add, count, holders_of(object));
    // The limit is read from the instruction each time the code runs and isn't built into it, so
    // the instruction must stay at this address. With a limit of 1, an object with a count of 1 is
    // used as it is, and one with 2 goes to the step.
    code.load_pointer(most, &ip->a);
    code.emit(compare, count, memory{most});
    code.slow(is_above);
    code.place(is_none);
}
void write_array_copy(writer& code, const rt_instruction* ip) {
    const reg most = code.spare();
    code.load_pointer(most, &ip->a);
    // This too is read while the code runs. Any other value than `lent` is left to the step.
    code.emit_number(compare, memory{most}, lent);
    code.slow(is_unequal);
}

// Drops an operand. An object must have another holder, or this is left to the step.
void write_drop(writer& code, const rt_instruction* ip) {
    const reg value = code.number(ip->a), type = code.spare(), other = code.spare();
    const assembler::label is_object = code.new_label(), is_done = code.new_label();
    // Values and packets that the slot owns are left to the step. The test precedes let_go, so no
    // count has changed by then.
    test_flags(code, ip->a, expr_stack_slot::owns_value | expr_stack_slot::owns_packet);
    code.slow(is_unequal);
    code.emit(wide(test), value, value);
    code.jump(is_equal, is_done);
    code.emit(load, type, flags_at(ip->a));
    jump_if_object(code, type, other, is_object);
    // What is neither an object nor owned by the slot has no count, so there is nothing to do.
    code.jump(always, is_done);
    code.place(is_object);
    let_go(code, value, other, operands_of(value));
    code.place(is_done);
}

void write_null_test_at_end(writer& code, const rt_instruction* ip) {
    // The drop comes first because it may still leave for the step, which needs slot a as it was.
    // It writes no flags to the slot, so the null test still finds them.
    write_drop(code, ip);
    write_null_test(code, ip);
    // The result is a plain boolean, so slot c must not keep flags of ownership from an earlier
    // value.
    clear_flags(code, {at_frame, ip->c});
}
void write_validity_test_at_end(writer& code, const rt_instruction* ip) {
    const reg object = code.number(ip->a), flags = code.spare(), other = code.spare();
    const assembler::label is_done = code.new_label();
    // Unlike write_drop, this leaves for the step if the operand is no object.
    load_flags_of_object(code, ip->a, flags, other);
    test_flags(code, ip->a, expr_stack_slot::owns_value | expr_stack_slot::owns_packet);
    code.slow(is_unequal);
    code.emit(wide(test), object, object);
    code.jump(is_equal, is_done);
    let_go(code, object, other, operands_of(object));
    code.place(is_done);
    // `other` was only a scratch register until now, and here it receives the answer.
    put_validity(code, ip, object, flags, other);
    clear_flags(code, {at_frame, ip->c});
}

}  // namespace

void add_objects(emitter_table& table) {
    const place_steps& variables = steps_of(place_kind::variable);
    // The index tells whether an operand's hold is given up in the assignment.
    for (bool is_counted : {false, true})
        table.add(variables.store_object[is_counted], variable_stores(is_counted), may_come_back);
    table.add(copy_structure, write_structure_copy, may_come_back);
    table.add(copy_array, write_array_copy, may_come_back);
    table.add(drop_operand, write_drop, may_come_back);
    table.add(test_null, write_null_test);
    table.add(test_valid, write_validity_test);
    table.add(test_null_at_end, write_null_test_at_end, may_come_back);
    table.add(test_valid_at_end, write_validity_test_at_end, may_come_back);
    table.add(compare_objects, write_object_comparison);
    table.add(take_upper_bound, write_upper_bound, may_come_back);
}

}  // namespace engine::machine
