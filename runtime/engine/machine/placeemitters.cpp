#include "placeemitters.h"

#include "../translation/calls/variablesteps.h"
#include "../translation/steps/transfersteps.h"
#include "values/assign.h"

namespace engine::machine {

namespace {

// ---- reading

void write_load(writer& code, const rt_instruction* ip, const place_writer& place, bool is_value) {
    const memory record = place.find(code, ip).record;
    const reg type = code.spare();
    code.emit(load, type, record.part(type_place));
    if (is_value) {
        code.emit_number(test, type, value_flag::null);
        code.slow(is_unequal);
    }
    code.put_type(ip->c, type);
    code.emit(wide(load), type, record);
    code.put_number(ip->c, type);
}

// Makes the operand share the record's data, and count as a use of its object.
void share_record(writer& code, std::int32_t slot, const memory& record) {
    const reg type = code.spare(), other = code.spare();
    code.emit(load, type, record.part(type_place));
    code.load_number(other, 0);
    const assembler::label is_reference = code.new_label(), is_object = code.new_label(),
                           is_counted = code.new_label();
    code.emit_number(test, type, value_flag::reference_mode);
    code.jump(is_unequal, is_reference);
    code.load_number(other, expr_stack_slot::shares_value);
    code.place(is_reference);
    code.emit(store_int, other, memory{at_frame, slot + flags_place});
    code.put_type(slot, type);
    const reg value = code.spare();
    code.emit(wide(load), value, record);
    jump_if_object(code, type, other, is_object);
    code.jump(always, is_counted);
    code.place(is_object);
    code.emit(wide(test), value, value);
    code.jump(is_equal, is_counted);
    code.emit_number(add, operands_of(value), 1);
    code.place(is_counted);
    code.put_number(slot, value);
}

// Loads a record, and the group that its class id belongs to, if it has one.
void write_record_load(writer& code, const rt_instruction* ip, const place_writer& place, bool is_whole) {
    const found_place found = place.find(code, ip);
    const reg type = code.spare(), group = code.spare();
    code.emit(load, type, found.record.part(type_place));
    code.load_number(group, no_index);
    code.emit_number(compare, type, first_class);
    const assembler::label is_simple = code.new_label();
    code.jump(is_below, is_simple);
    place.load_group(code, ip, found, group);
    code.place(is_simple);
    code.emit(store_int, group, memory{at_frame, ip->c + group_place});
    if (is_whole) return share_record(code, ip->c, found.record);
    code.put_type(ip->c, type);
    code.emit(wide(load), type, found.record);
    code.put_number(ip->c, type);
}

// Loads what an any holds. An array has to be copied, which is left to the step.
void write_held_load(writer& code, const rt_instruction* ip, const place_writer& place) {
    code.emit_number(test, place.find(code, ip).record.part(type_place), value_flag::array);
    code.slow(is_unequal);
    write_record_load(code, ip, place, false);
}

void write_whole_variable(writer& code, const rt_instruction* ip) {
    code.emit_number(test, flags_at(ip->a), value_flag::reference_mode);
    code.slow(is_unequal);
    share_record(code, ip->c, {at_frame, ip->a});
    const reg group = code.spare();
    code.load_number(group, static_cast<std::uint16_t>(ip->b));
    code.emit(store_int, group, memory{at_frame, ip->c + group_place});
}

// Returns the address of the record's cell. The step handles null, a missing cell and other types.
reg find_cell(writer& code, const memory& record, std::optional<std::uint16_t> type = {}) {
    const std::uint32_t checked = value_flag::storage | value_flag::null | (type ? 0xFFFF0000 : 0);
    const reg cell = code.spare();
    code.emit(load, cell, record.part(type_place));
    code.emit_number(intersect, cell, static_cast<std::int32_t>(checked));
    code.emit_number(compare, cell, type.value_or(0) << 16 | (value_word::heap & value_flag::storage));
    code.slow(is_unequal);
    code.emit(wide(load), cell, record);
    code.slow_if_nothing(cell);
    return cell;
}

void write_cell_load(writer& code, const rt_instruction* ip, const place_writer& place, std::uint16_t type) {
    const reg cell = find_cell(code, place.find(code, ip).record, type);
    const reg number = type == type_double ? code.spare_real() : code.spare();
    code.emit(type == type_double ? load_real : wide(load), number, memory{cell});
    code.put_number(cell_of(ip->c), number);
    code.put_type(ip->c, type, value_word::heap);
}

void write_decimal_load(writer& code, const rt_instruction* ip, const place_writer& place) {
    const reg cell = find_cell(code, place.find(code, ip).record, type_decimal), form = code.spare();
    code.emit(wide(load), form, memory{cell, second_half});
    code.emit(wide(load), cell, memory{cell});
    code.put_number(cell_of(ip->c), cell);
    code.put_number(cell_of(ip->c) + second_half, form);
    code.put_type(ip->c, type_decimal, value_word::heap);
}

void write_condition(writer& code, const rt_instruction* ip, const place_writer& place) {
    const memory record = place.find(code, ip).record;
    code.emit_number(test, record.part(type_place), value_flag::null);
    code.slow(is_unequal);
    const reg value = code.spare();
    code.emit(load_uint, value, record);
    code.emit(test, value, value);
    code.go(is_equal, jump_target(ip + 1));
    code.take_next();
}

// Puts the operand through which the place is assigned to.
void write_address(writer& code, const rt_instruction* ip, const place_writer& place) {
    const found_place found = place.find(code, ip);
    const bool is_item = found.array != no_register;
    const reg word = code.spare();
    place.load_group(code, ip, found, word);
    code.emit_number(join, word,
                     (expr_stack_slot::holds_address | (is_item ? expr_stack_slot::item : 0)) << 16);
    code.emit(store, word, memory{at_frame, ip->c + group_place});
    code.emit(load, word, found.record.part(type_place));
    code.put_type(ip->c, word);
    code.emit(load_address, word, found.record);
    code.put_number(ip->c, word);
}

// ---- writing

// Marks the place as not null. The flags of an item are those of all items, except for these bits.
void write_no_null(writer& code, const found_place& place) {
    const memory type = place.record.part(type_place);
    if (place.record.base == at_frame) return code.clear_null(place.record.distance);
    if (place.array == no_register) return code.emit_number(intersect, type, ~std::int32_t{value_flag::null});
    constexpr std::int32_t varying = value_flag::null | value_flag::declared;
    const reg word = code.spare();
    code.emit(load, word, memory{place.array, offsetof(ob_array, item_flags)});
    code.emit_number(intersect, word, ~varying);
    code.emit(store, word, type);
}

void write_store(writer& code, const rt_instruction* ip, const place_writer& place, bool may_be_null) {
    if (may_be_null) code.slow_if_null(ip->c);
    const reg value = code.number(ip->c);
    const found_place to = place.find_for_number(code, ip);
    write_no_null(code, to);
    code.emit(wide(store), value, to.record);
    if (place.may_be_variable) code.forget_all();
}

void write_constant_store(writer& code, const rt_instruction* ip, const place_writer& place) {
    const found_place to = place.find_for_number(code, ip);
    write_no_null(code, to);
    const reg value = code.spare();
    code.load_number(value, static_cast<std::uint32_t>(ip->c));
    code.emit(wide(store), value, to.record);
    if (place.may_be_variable) code.forget_all();
}

void write_cell_store(writer& code, const rt_instruction* ip, const place_writer& place) {
    code.slow_if_null(ip->c);
    const reg value = code.real(ip->c);
    const memory record = place.find_for_number(code, ip).record;
    code.emit(store_real, value, memory{find_cell(code, record)});
    if (place.may_be_variable) code.forget_all();
}

// A number with other places than declared is left to the step.
void write_decimal_store(writer& code, const rt_instruction* ip, const place_writer& place) {
    code.slow_if_null(ip->c);
    const memory record = place.find_for_number(code, ip).record;
    const reg declared = code.spare(), form = code.number(cell_of(ip->c) + second_half);
    const assembler::label fits = code.new_label();
    code.emit(load, declared, record.part(type_place));
    code.emit_number(intersect, declared, value_flag::detail);
    code.emit_number(compare, declared, no_places << 1);
    code.jump(is_equal, fits);
    code.shift(wide(shift_left), declared, shr::small_decimal::flags_shift - 1);
    code.emit(wide(differ), declared, form);
    code.shift(wide(shift_right), declared, shr::small_decimal::flags_shift);
    code.emit_number(intersect, declared, UINT8_MAX);
    code.slow(is_unequal);
    code.place(fits);
    code.release(declared);
    const reg cell = find_cell(code, record);
    code.emit(wide(store), form, memory{cell, second_half});
    code.release(form);
    code.emit(wide(store), code.number(cell_of(ip->c)), memory{cell});
    if (place.may_be_variable) code.forget_all();
}

// Puts the packet that a parameter has.
void write_passed_packet(writer& code, const rt_instruction* ip) {
    const reg packet = code.number(ip->a), word = code.spare();
    code.slow_if_nothing(packet);
    code.emit(load, word, flags_at(ip->a));
    code.emit_number(intersect, word, value_flag::reference_mode);
    code.emit_number(compare, word, value_flag::reference_packet);
    code.slow(is_unequal);
    const reg flags = code.spare();
    code.emit(load_uint, word, memory{packet, offsetof(ot_refpak, type)});
    code.shift(shift_left, word, 16);
    code.emit(load_uint, flags, memory{packet, offsetof(ot_refpak, flags)});
    code.emit(join, word, flags);
    code.emit_number(intersect, word, ~std::int32_t{value_flag::reference_mode});
    code.emit_number(join, word, value_flag::reference_packet);
    code.put_type(ip->c, word);
    code.emit(load_uint, word, memory{packet, offsetof(ot_refpak, class_group)});
    code.emit_number(join, word, expr_stack_slot::holds_address << 16);
    code.emit(store, word, memory{at_frame, ip->c + group_place});
    code.put_number(ip->c, code.changed(ip->c, packet));
}

}  // namespace

void add_place(emitter_table& table, const place_steps& steps, const place_writer& place) {
    const auto add_with = [&](continuation behind, step* replaced, auto write, auto... how) {
        table.add(
            replaced, [=](writer& code, const rt_instruction* ip) { write(code, ip, place, how...); },
            behind);
    };
    const auto add = [&](auto... what) { add_with(goes_on, what...); };
    // These may need their step often, to make an item, or to find the field in another class.
    const auto add_store = [&](auto... what) { add_with(may_come_back, what...); };
    add(steps.load[as_record], write_record_load, false);
    add(steps.load_whole, write_record_load, true);
    add(steps.load[as_held], write_held_load);
    add(steps.load[as_inline], write_load, false);
    add(steps.load_value[as_inline], write_load, true);
    for (const auto& loads : {steps.load, steps.load_value}) {
        add(loads[as_double], write_cell_load, type_double);
        add(loads[as_longlong], write_cell_load, type_longlong);
        add(loads[as_decimal], write_decimal_load);
    }
    add(steps.load_condition, write_condition);
    add_store(steps.address, write_address);
    add_store(steps.load_grown, write_record_load, false);
    add_store(steps.store, write_store, true);
    add_store(steps.store_plain, write_store, false);
    add_store(steps.store_constant, write_constant_store);
    add_store(steps.store_cell, write_cell_store);
    add_store(steps.store_decimal, write_decimal_store);
    add_store(steps.store_texts, write_text_store);
}

void add_records(emitter_table& table) {
    table.add(pass_packet, write_passed_packet, may_come_back);
    table.add(make_variable_whole, write_whole_variable, may_come_back);
    table.add(make_record_whole, [](writer& code, const rt_instruction* ip) {
        share_record(code, ip->c, {at_frame, ip->c});
    });
}

}  // namespace engine::machine
