// Calls of translated routines, from the arguments to the result.
#include <bit>
#include <limits>

#include "../translation/calls/callsteps.h"
#include "../translation/calls/callways.h"
#include "../translation/calls/variablesteps.h"
#include "../translation/steps/transfersteps.h"
#include "../translation/translations.h"
#include "layouts.h"
#include "objmgr/session.h"

namespace engine::machine {

namespace {

constexpr std::int32_t cell_place = offsetof(expr_stack_slot, cell);

// ---- arguments

void write_constant_argument(writer& code, const rt_instruction* ip) {
    code.put_constant(ip->c, ip->bits);
    code.put_type(ip->c, static_cast<std::uint32_t>(ip->a));
    clear_flags(code, {at_frame, ip->c});
}

emitter arguments(bool is_real) {
    return [=](writer& code, const rt_instruction* ip) {
        if (ip->b & value_flag::null) code.slow_if_null(ip->a);
        if (is_real)
            code.put_real(ip->c, code.changed_real(ip->c, code.real(ip->a)));
        else
            code.put_number(ip->c, code.changed(ip->c, code.number(ip->a)));
        code.put_type(ip->c, static_cast<std::uint16_t>(ip->bits >> 16),
                      static_cast<std::uint16_t>(ip->bits));
        clear_flags(code, {at_frame, ip->c});
    };
}

// ---- calls

// Opens the frame for the call that the instruction describes. `other` is used.
void open_frame(writer& code, const rt_instruction* call, reg object, reg callee, reg other) {
    code.load_pointer(other, &code.session()->expr_stack_limit);
    code.emit(wide(compare), callee, memory{other});
    code.slow(is_above);
    code.emit(wide(store), at_frame, memory{callee, offsetof(frame, return_to)});
    code.emit(wide(store), object, memory{callee, own_object});
    code.load_pointer(other, call);
    code.emit(wide(store), other, memory{callee, offsetof(frame, call)});
}

void enter(writer& code, const rt_instruction* call, reg object) {
    const reg callee = code.spare(), other = code.spare();
    code.emit(load_address, callee, memory{at_frame, call->b});
    open_frame(code, call, object, callee, other);
    code.load_pointer(other, call->start);
    code.leave(other, callee);
}

void write_call(writer& code, const rt_instruction* ip) {
    const reg object = code.spare();
    code.load_number(object, 0);
    enter(code, ip, object);
}
void write_call_on_own_object(writer& code, const rt_instruction* ip) {
    enter(code, ip, code.number(own_object));
}

// The second instruction is the call that the frame keeps. When another class comes along it loses its
// routine, and the first one gets another step.
void write_method_call(writer& code, const rt_instruction* ip) {
    const reg object = code.number(ip->a), other = code.spare();
    code.load_pointer(other, &ip[1].start);
    code.emit_number(wide(compare), memory{other}, 0);
    code.run_anew(is_equal);
    code.slow_if_nothing(object);
    code.load_number(other, ip->bits);
    code.emit(wide(compare), other, memory{object, place_in_object(&OB_OBJECT::runtime_class)});
    code.slow(is_unequal);
    enter(code, ip + 1, object);
    code.take_next();
}

void write_inherited_call(writer& code, const rt_instruction* ip) {
    const reg object = code.number(own_object);
    code.slow_if_nothing(object);
    enter(code, ip + 1, object);
    code.take_next();
}

// Leaves what the call leads to for the class in `target`, as called_classes::at() finds it.
void load_target(writer& code, const called_classes* known, reg target, reg place, reg other) {
    using entry = called_classes::entry;
    code.load_pointer(other, known);
    code.emit(load, place, target);
    code.emit(multiply, place, memory{other, offsetof(called_classes, factor)});
    code.shift(shift_right, place, 32 - called_classes::bits);
    code.shift(shift_left, place, std::countr_zero(sizeof(entry)));
    code.emit(load_address, place, memory{other, offsetof(called_classes, entries), place});
    code.emit(wide(compare), target, memory{place, offsetof(entry, runtime_class)});
    code.slow(is_unequal);
    code.emit(wide(load), target, memory{place, offsetof(entry, target)});
}

// The class is looked up each time.
void write_any_method_call(writer& code, const rt_instruction* ip) {
    code.take_next();
    if (!has_light_arguments(ip) || !ip->data) return code.slow(always);
    const reg object = code.number(ip->a), target = code.spare(), callee = code.spare(), other = code.spare();
    load_class(code, object, target);
    load_target(code, static_cast<const called_classes*>(ip->data), target, callee, other);
    code.emit_number(test, memory{target, offsetof(call_target, is_light)}, UINT8_MAX);
    code.slow(is_equal);
    code.emit(load_long, callee, memory{target, offsetof(call_target, frame_distance)});
    code.emit(load_address, callee, memory{at_frame, first_argument(ip + 1), callee});
    open_frame(code, ip + 1, object, callee, other);
    code.emit(wide(load), other, memory{target, offsetof(call_target, code)});
    code.emit(wide(store), other, memory{callee, offsetof(frame, translated)});
    code.emit(wide(load), other, memory{target, offsetof(call_target, start)});
    code.leave(other, callee);
}

void write_expected_number(writer& code, const rt_instruction* ip) {
    const reg type = code.spare();
    code.emit(load, type, flags_at(ip->a));
    code.emit_number(differ, type, ip->b << 16);
    code.emit_number(test, type, static_cast<std::int32_t>(0xFFFF0000 | value_flag::null));
    code.slow(is_unequal);
}

// ---- returns

// The operand that gets the result, and where the caller goes on.
struct way_back {
    explicit way_back(writer& code, std::int32_t returned = 0)
        : call(code.spare()), caller(code.spare()), place(code.spare()), result{caller, 0, place} {
        code.end_operands(returned);
        code.emit(wide(load), call, memory{at_frame, offsetof(frame, call)});
        code.emit(wide(load), caller, memory{at_frame, offsetof(frame, return_to)});
        code.emit(load_long, place, memory{call, offsetof(rt_instruction, c)});
    }
    void write(writer& code) const {
        clear_flags(code, result);
        go(code);
    }
    void go(writer& code) const {
        code.emit(load_address, call, memory{call, sizeof(rt_instruction)});
        code.leave(call, caller);
    }

    reg call, caller, place;
    memory result;
};

void write_return_inline(writer& code, const rt_instruction* ip) {
    const reg value = code.number(ip->a), type = code.spare();
    const way_back back(code, ip->a);
    code.emit(load, type, flags_at(ip->a));
    code.emit(wide(store), value, back.result);
    code.emit(store, type, back.result.part(type_place));
    back.write(code);
}

void write_return_cell(writer& code, const rt_instruction* ip) {
    const reg value = code.real(ip->a), type = code.spare();
    code.emit(compare_real, value,
              code.constant(std::bit_cast<std::uint64_t>(std::numeric_limits<double>::max())));
    code.slow(is_equal);
    const way_back back(code, ip->a);
    code.emit(load, type, flags_at(ip->a));
    code.emit(store, type, back.result.part(type_place));
    code.emit(store_real, value, back.result.part(cell_place));
    code.emit(load_address, type, back.result.part(cell_place));
    code.emit(wide(store), type, back.result);
    back.write(code);
}

void write_return_decimal(writer& code, const rt_instruction* ip) {
    if (ip->b) code.slow_if_null(ip->a);
    const reg digits = code.number(cell_of(ip->a)), form = code.number(cell_of(ip->a) + second_half);
    const way_back back(code, ip->a);
    const reg cell = code.spare();
    code.emit(load_address, cell, back.result.part(cell_place));
    code.emit(wide(store), digits, memory{cell});
    code.emit(wide(store), form, memory{cell, second_half});
    code.emit(wide(store), cell, back.result);
    code.store_number(back.result.part(type_place), type_decimal << 16 | value_word::heap);
    back.write(code);
}

// With all that the operand owns.
void write_return_whole(writer& code, const rt_instruction* ip) {
    const reg value = code.spare(), other = code.spare();
    code.emit(wide(load), value, code.number(ip->a));
    const way_back back(code, ip->a);
    const assembler::label is_elsewhere = code.new_label();
    code.emit(load_address, other, memory{at_frame, cell_of(ip->a)});
    code.emit(wide(compare), value, other);
    code.jump(is_unequal, is_elsewhere);
    for (std::int32_t half : {0, second_half}) {
        code.emit(wide(load), other, memory{value, half});
        code.emit(wide(store), other, back.result.part(cell_place + half));
    }
    code.emit(load_address, value, back.result.part(cell_place));
    code.place(is_elsewhere);
    code.emit(wide(store), value, back.result);
    code.emit(load, other, flags_at(ip->a));
    code.emit(store, other, back.result.part(type_place));
    for (std::int32_t part : {group_place, flags_place}) {
        code.emit(load_uint, other, memory{at_frame, ip->a + part});
        code.emit(store_int, other, back.result.part(part));
    }
    back.go(code);
}

// A variable that ends now: it leaves its text or array to the operand, which shares all else.
void write_given_variable(writer& code, const rt_instruction* ip) {
    const reg value = code.number(ip->a), type = code.spare(), left = code.spare(), word = code.spare();
    const assembler::label is_object = code.new_label(), is_data = code.new_label(),
                           is_ready = code.new_label();
    code.emit(load, type, flags_at(ip->a));
    code.emit_number(test, type, value_flag::reference_mode);
    code.slow(is_unequal);
    code.load_number(word, expr_stack_slot::shares_value << 16 | static_cast<std::uint16_t>(ip->b));
    code.emit(wide(load), left, value);
    code.emit(wide(test), value, value);
    code.jump(is_equal, is_ready);
    jump_if_object(code, type, left, is_object);
    code.emit_number(test, type, value_flag::array);
    code.jump(is_unequal, is_data);
    code.emit_number(intersect, left, value_flag::storage);
    code.emit_number(compare, left, value_word::heap & value_flag::storage);
    code.slow(is_unequal);
    code.place(is_data);
    code.load_number(word, expr_stack_slot::owns_value << 16 | static_cast<std::uint16_t>(ip->b));
    code.emit(differ, left, left);
    code.jump(always, is_ready);
    code.place(is_object);
    code.emit_number(add, operands_of(value), 1);
    code.emit(wide(load), left, value);
    code.place(is_ready);
    code.emit(store, word, memory{at_frame, ip->c + group_place});
    code.put_type(ip->c, type);
    code.put_number(ip->c, value);
    code.put_number(ip->a, left);
    code.learn(is_result(ip->c));
}

// Texts and arrays must be the result's own. Of numbers some count as errors.
void write_result_check(writer& code, const rt_instruction* ip) {
    if (code.knows(is_result(ip->a))) return;
    constexpr std::int32_t real = value_word::real & value_flag::storage;
    const assembler::label is_fine = code.new_label();
    const reg value = code.number(ip->a), type = code.spare(), other = code.spare();
    test_flags(code, ip->a, expr_stack_slot::owns_value);
    code.jump(is_unequal, is_fine);
    code.emit(load, type, flags_at(ip->a));
    code.emit_number(test, type, value_flag::array);
    code.slow(is_unequal);
    code.emit_number(compare, type, first_class);
    code.jump(is_not_below, is_fine);
    code.emit(load, other, type);
    code.emit_number(intersect, other, value_flag::storage);
    code.emit_number(compare, other, real);
    code.slow(is_equal);
    code.emit_number(compare, other, value_word::heap & value_flag::storage);
    code.jump(is_unequal, is_fine);
    code.emit_number(test, type, value_flag::null);
    code.slow(is_unequal);
    slow_unless_double_or_decimal(code, type);
    code.load_number(other, std::bit_cast<std::uint64_t>(std::numeric_limits<double>::max()));
    code.emit(wide(compare), other, memory{value});  // as no decimal begins
    code.slow(is_equal);
    code.place(is_fine);
}

void write_return_constant(writer& code, const rt_instruction* ip) {
    const way_back back(code);
    const reg value = code.spare();
    code.load_number(value, ip->bits);
    code.emit(wide(store), value, back.result);
    code.store_number(back.result.part(type_place), ip->a << 16 | ip->b);
    back.write(code);
}

void write_return_nothing(writer& code, const rt_instruction*) {
    const way_back back(code);
    code.store_number(back.result, 0, true);
    code.store_number(back.result.part(type_place), type_void << 16 | value_flag::declared);
    back.write(code);
}

}  // namespace

void add_calls(emitter_table& table) {
    table.add(make_constant_whole, write_constant_argument);
    table.add(make_number_whole, arguments(false));
    table.add(make_cell_whole, arguments(true));
    table.add(count_call, [](writer&, const rt_instruction*) {});
    table.add(call_step(false), write_call, comes_back);
    table.add(call_step(true), write_call_on_own_object, comes_back);
    table.add(method_step(), write_method_call, comes_back);
    table.add(any_method_step(), write_any_method_call, comes_back);
    table.add(inherited_step(), write_inherited_call, comes_back);
    table.add(give_variable, write_given_variable, may_come_back);
    table.add(check_result, write_result_check, may_come_back);
    table.add(return_whole, write_return_whole);
    table.add(expect_number, write_expected_number);
    table.add(return_inline, write_return_inline);
    table.add(return_cell, write_return_cell);
    table.add(return_decimal, write_return_decimal);
    table.add(return_constant, write_return_constant);
    table.add(return_nothing, write_return_nothing);
}

}  // namespace engine::machine
