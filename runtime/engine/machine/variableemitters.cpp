// The first values of variables, arguments that become parameters, and the release of variables.
//
// Steps that handle several variables skip those that are done already. So the code here may hand over to the
// step anywhere among them.
#include "../translation/calls/variablesteps.h"

#include "engine/itemplaces.h"
#include "foundtexts.h"
#include "layouts.h"
#include "shr/smalldecimal.h"
#include "values/assign.h"

namespace engine::machine {

namespace {

// ---- parameters

// Gives the parameter its declared type, and keeps only these flags of the argument.
void write_declared_type(writer& code, const rt_instruction* ip, std::int32_t kept) {
    const reg type = code.spare();
    code.emit(load, type, flags_at(ip->a));
    code.emit_number(intersect, type, kept);
    code.emit_number(join, type, ip->b & ~kept);
    code.put_type(ip->a, type);
    code.load_number(type, expr_stack_slot::variable);
    code.emit(store_int, type, memory{at_frame, ip->a + flags_place});
}

// A decimal with other places than declared is rounded by the step.
void write_decimal_parameter(writer& code, const rt_instruction* ip) {
    const unsigned places = value_record{0, static_cast<std::uint16_t>(ip->b), type_decimal}.detail();
    if (places != no_places) {
        const reg form = code.spare();
        code.emit(wide(load), form, code.number(cell_of(ip->a) + second_half));
        code.shift(wide(shift_right), form, shr::small_decimal::flags_shift);
        code.emit_number(intersect, form, UINT8_MAX);
        code.emit_number(compare, form, static_cast<std::int32_t>(places));
        code.slow(is_unequal);
    }
    write_declared_type(code, ip, value_flag::null | value_flag::storage);
}

// Counts an object as that of a variable from now on, and not of an operand.
void write_object_parameter(writer& code, const rt_instruction* ip) {
    const reg object = code.number(ip->a);
    const assembler::label is_none = code.new_label();
    code.emit(wide(test), object, object);
    code.jump(is_equal, is_none);
    code.emit_number(subtract, operands_of(object), 1);
    code.emit_number(add, variables_of(object), 1);
    code.place(is_none);
    write_declared_type(code, ip, value_flag::null);
}

// Data that the operand doesn't own stays borrowed.
void write_data_parameter(writer& code, const rt_instruction* ip) {
    constexpr std::int32_t kept = value_flag::null | value_flag::storage;
    code.slow_if_nothing(code.number(ip->a));
    const reg type = code.spare(), given = code.spare();
    const assembler::label is_owned = code.new_label(), is_told = code.new_label();
    code.emit(load, type, flags_at(ip->a));
    code.emit_number(intersect, type, kept);
    code.emit_number(join, type, ip->b & ~kept);
    code.emit(load_uint, given, memory{at_frame, ip->a + flags_place});
    code.emit_number(test, given, expr_stack_slot::owns_value);
    code.jump(is_unequal, is_owned);
    code.emit_number(join, type, value_flag::read_only);
    code.emit_number(intersect, given, expr_stack_slot::shares_value);
    code.emit_number(join, given, expr_stack_slot::variable);
    code.jump(always, is_told);
    code.place(is_owned);
    code.load_number(given, expr_stack_slot::variable);
    code.place(is_told);
    code.put_type(ip->a, type);
    code.emit(store_int, given, memory{at_frame, ip->a + flags_place});
}

// ---- other variables

// Gives the variables of a routine their first values.
void write_variables(writer& code, const rt_instruction* ip) {
    const std::vector<expr_stack_slot>& initial = ip->owner->initial;
    std::int32_t place = -static_cast<std::int32_t>(initial.size() * sizeof(expr_stack_slot));
    for (const expr_stack_slot& first : initial) {
        std::uint64_t cell[2];
        std::memcpy(cell, first.cell, sizeof cell);
        if (first.flags & expr_stack_slot::holds_address) {
            code.put_constant(cell_of(place), cell[0]);
            code.put_constant(cell_of(place) + 8, cell[1]);
            code.put_own_cell(place);
        } else {
            code.put_constant(place, first.value.bits);
        }
        code.put_type(place, std::uint32_t{first.value.type} << 16 | first.value.flags);
        code.store_number({at_frame, place + group_place}, first.flags << 16 | first.group_id);
        place += static_cast<std::int32_t>(sizeof first);
    }
}

// ---- the end of variables

// Releases a value that is no object. Borrowed data stays as it is. Texts are freed, and packets to
// variables. All else is left to the step.
void slow_if_owned(writer& code, std::int32_t place, reg value, reg type, reg other) {
    constexpr std::int32_t kind = value_flag::storage | value_flag::array | value_flag::reference_mode;
    const assembler::label is_free = code.new_label(), is_packet = code.new_label(), frees = code.new_label();
    code.emit(load, other, type);
    code.emit_number(intersect, other, value_flag::reference_mode);
    code.emit_number(compare, other, value_flag::read_only);
    code.jump(is_equal, is_free);
    code.emit_number(compare, other, value_flag::reference_packet);
    code.jump(is_equal, is_packet);
    code.emit_number(intersect, type, static_cast<std::int32_t>(0xFFFF0000 | kind));
    code.emit_number(compare, type, type_string << 16 | (value_word::heap & kind));
    code.slow(is_unequal);
    code.place(frees);
    if (!knows_blocks) code.slow(always);
    free_text(code, value, type, other);
    code.jump(always, is_free);
    code.place(is_packet);
    test_flags(code, place, expr_stack_slot::owns_packet);
    code.jump(is_equal, is_free);
    code.emit_number(compare, memory{value, offsetof(ot_refpak, kind)}, refpak_variable);
    code.slow(is_unequal);
    code.emit_number(compare, memory{value, offsetof(ot_refpak, item_index)}, objmgr::keeps_array);
    code.slow(is_equal);
    code.jump(always, frees);
    code.place(is_free);
}

// Jumps if an any holds a number, which needs no release.
void jump_if_number(writer& code, std::int32_t place, reg value, reg type, reg other, assembler::label to) {
    code.emit(load_address, other, memory{at_frame, cell_of(place)});
    code.emit(wide(compare), value, other);
    code.jump(is_equal, to);
    const assembler::label is_held = code.new_label();
    code.emit(load, other, type);
    code.emit_number(intersect, other, value_flag::storage);
    code.emit_number(compare, other, value_word::heap & value_flag::storage);
    code.jump(is_equal, is_held);
    code.emit_number(test, type, value_flag::array | value_flag::reference_mode);
    code.jump(is_equal, to);
    code.place(is_held);
}

const value_record& declared_at(const rt_translation& routine, std::int32_t place) {
    const std::int32_t from_end = place / std::int32_t{sizeof(expr_stack_slot)};
    const auto index = from_end + static_cast<std::int32_t>(routine.variable_count);
    return routine.routine->locals.entry(static_cast<std::uint32_t>(index))->value;
}

// Releases a variable. Values that its declared type rules out are not tested for. Lasting texts stay.
void release_variable(writer& code, std::int32_t place, const value_record& variable) {
    const passing declared = passing_of(variable);
    const reg value = code.number(place), type = code.spare(), other = code.spare();
    const assembler::label is_object = code.new_label(), is_done = code.new_label();
    const bool may_be_object = declared != passing::data && declared != passing::packet;
    code.emit(wide(test), value, value);
    code.jump(is_equal, is_done);
    if (knows_blocks && declared == passing::data && variable.type == type_string && !variable.is_array())
        jump_if_lasting(code, value, is_done);
    if (declared != passing::object) {
        code.emit(load, type, flags_at(place));
        if (may_be_object) jump_if_object(code, type, other, is_object);
        if (declared == passing::any) jump_if_number(code, place, value, type, other, is_done);
        slow_if_owned(code, place, value, type, other);
        code.jump(always, is_done);
    }
    code.place(is_object);
    if (may_be_object) let_go(code, value, other, variables_of(value));
    code.place(is_done);
    for (reg each : {value, type, other}) code.release(each);
    code.put_constant(place, 0);
}
void write_releases(writer& code, const rt_instruction* ip) {
    for (std::int32_t place : ip->owner->owners)
        release_variable(code, place, declared_at(*ip->owner, place));
}

}  // namespace

void add_variables(emitter_table& table) {
    table.add(step_of_passing(passing::item), [](writer& code, const rt_instruction* ip) {
        write_declared_type(code, ip, value_flag::null);
    });
    table.add(step_of_passing(passing::decimal), write_decimal_parameter, may_come_back);
    table.add(step_of_passing(passing::object), write_object_parameter);
    table.add(step_of_passing(passing::data), write_data_parameter, may_come_back);
    table.add(open_variables, write_variables);
    table.add(release_objects, write_releases, may_come_back);
    table.add(release_variables, write_releases, may_come_back);
}

}  // namespace engine::machine
