// Reading and writing shared variables, what references lead to, fields and items.
#include "../translation/placesteps.h"

#include <bit>

#include "../translation/transfersteps.h"
#include "../translation/variablesteps.h"
#include "arrays.h"
#include "assign.h"
#include "layouts.h"
#include "shr/smalldecimal.h"

namespace engine::machine {

namespace {

constexpr std::int32_t record_size = sizeof(value_record);

struct found_place {
    memory record;
    reg array = no_register;  // that it is an item of
};

// What differs between kinds of places. One that isn't there is left to the step.
struct place_writer {
    std::function<found_place(writer& code, const rt_instruction* ip)> find;
    // The group that names the class of what has been found. Only some records need it, so it asks for no
    // register.
    std::function<void(writer& code, const rt_instruction* ip, const found_place& place, reg to)> load_group;
    bool may_be_variable = false;  // of this routine
};

// ---- records

found_place find_fixed(writer& code, const rt_instruction* ip) {
    const reg record = code.spare();
    code.load_number(record, ip->bits);
    return {{record}};
}

found_place find_by_address(writer& code, const rt_instruction* ip) {
    code.emit_number(test, memory{at_frame, ip->a + group_place}, expr_stack_slot::holds_address << 16);
    code.slow(is_equal);
    return {{code.number(ip->a)}};
}

memory find_own_field(writer& code, std::int32_t distance) {
    const reg object = code.number(own_object), fields = code.spare();
    code.release(object);
    slow_if_nothing(code, object);
    code.emit(wide(load), fields, memory{object, place_in_object(&OB_OBJECT::fields)});
    return {fields, distance};
}

// The object must have a class, and so many fields. The distance may be in a register.
void slow_without_field(writer& code, reg object, reg other) {
    slow_if_nothing(code, object);
    code.emit(wide(load), other, memory{object, place_in_object(&OB_OBJECT::runtime_class)});
    slow_if_nothing(code, other);
}

found_place find_field(writer& code, const rt_instruction* ip, bool knows_class) {
    const reg object = code.number(ip->a), fields = code.spare();
    if (knows_class) {
        slow_if_nothing(code, object);
        code.load_number(fields, reinterpret_cast<std::uint64_t>(&ip->data));
        code.emit(wide(load), fields, memory{fields});
        code.emit(wide(compare), fields, memory{object, place_in_object(&OB_OBJECT::runtime_class)});
        code.slow(is_unequal);
    } else {
        slow_without_field(code, object, fields);
    }
    code.emit_number(compare, memory{object, place_in_object(&OB_OBJECT_WITH_FIELDS::field_count)},
                     ip->b / record_size);
    code.slow(is_not_above);
    code.emit(wide(load), fields, memory{object, place_in_object(&OB_OBJECT::fields)});
    return {{fields, ip->b}};
}

// A reference to a variable, or to a field of an object.
memory find_referent(writer& code, std::int32_t carrier, bool reaches_fields) {
    constexpr std::int32_t mode = value_flag::reference_mode;
    const reg packet = code.number(carrier), record = code.spare();
    code.emit(load, record, flags_at(carrier));
    code.emit_number(intersect, record, mode);
    code.emit_number(compare, record, value_flag::reference_packet);
    code.slow(is_unequal);
    slow_if_nothing(code, packet);
    code.emit(wide(load), record, memory{packet, offsetof(ot_refpak, target)});
    code.emit_number(compare, memory{packet, offsetof(ot_refpak, kind)}, refpak_variable);
    if (!reaches_fields) {
        code.slow(is_unequal);
        return {record};
    }
    const assembler::label is_found = code.new_label();
    const reg field = code.spare();
    code.jump(is_equal, is_found);
    code.emit_number(compare, memory{packet, offsetof(ot_refpak, kind)}, refpak_field);
    code.slow(is_unequal);
    slow_without_field(code, record, field);
    code.emit(load, field, memory{packet, offsetof(ot_refpak, field_index)});
    code.emit(compare, field, memory{record, place_in_object(&OB_OBJECT_WITH_FIELDS::field_count)});
    code.slow(is_not_below);
    code.emit(wide(load), record, memory{record, place_in_object(&OB_OBJECT::fields)});
    code.emit(load_address, field, memory{field, 0, field, 1});
    code.emit(load_address, record, memory{record, 0, field, 2});
    code.place(is_found);
    code.release(field);
    code.release(packet);
    return {record};
}

// ---- items

// The array, which is no null.
reg find_array(writer& code, const rt_instruction* ip, array_source source) {
    if (source == array_source::slot) {
        code.slow_if_null(ip->a);
        return code.number(ip->a);
    }
    const writer::finding sought{static_cast<std::uint32_t>(source), ip->a, own_object};
    if (const reg known = code.find(sought); known != no_register) return known;
    const memory holder =
        source == array_source::own_field ? find_own_field(code, ip->a) : find_referent(code, ip->a, true);
    code.emit_number(test, holder.part(type_place), value_flag::null);
    code.slow(is_unequal);
    code.emit(wide(load), holder.base, holder);
    code.remember(sought, holder.base);
    return holder.base;
}

// Leaves the address of the item in `block`. `index` counts from 0.
void find_unbounded_item(writer& code, reg array, reg index, reg block) {
    constexpr std::int32_t elements = sizeof(ob_array), is_unbounded = 1,
                           first = sizeof(std::uintptr_t) * ob_dynarray::first_bit;
    code.emit(load_uint, block, memory{array, offsetof(ob_array, shape)});
    code.emit_number(compare, block, is_unbounded);
    code.slow(is_unequal);
    code.emit(compare, index, memory{array, elements + std::int32_t{offsetof(ob_dynarray, used)}});
    code.slow(is_not_below);
    code.emit_number(add, index, ob_dynarray::first_block);
    code.emit(highest_bit, block, index);
    code.emit(wide(load), block,
              memory{array, elements + std::int32_t{offsetof(ob_dynarray, blocks)} - first, block, 3});
}
void find_bounded_item(writer& code, reg array, reg index, reg block) {
    code.emit(compare, index, memory{array, offsetof(ob_array, count)});
    code.slow(is_not_below);
    code.emit(wide(load), block, memory{array, offsetof(ob_array, items)});
}

// Items never move.
found_place find_item(writer& code, const rt_instruction* ip, item_kind kind, array_source source,
                      bool is_plain) {
    const writer::finding sought{
        static_cast<std::uint32_t>(source) | (static_cast<std::uint32_t>(kind) + 1) << 8, ip->a, ip->b};
    if (!is_plain) code.slow_if_null(ip->b);
    const reg array = find_array(code, ip, source);
    if (const reg known = code.find(sought); known != no_register) return {{known}, array};
    const reg subscript = code.number(ip->b), index = code.spare();
    code.release(subscript);
    const reg item = code.spare();
    slow_if_nothing(code, array);
    code.emit(narrow(load_address), index, memory{subscript, kind == item_kind::positioned ? 0 : -1});
    if (kind == item_kind::unbounded)
        find_unbounded_item(code, array, index, item);
    else
        find_bounded_item(code, array, index, item);
    code.emit(load_address, index, memory{index, 0, index, 1});
    code.emit(load_address, item, memory{item, 0, index, 2});
    code.release(index);
    code.remember(sought, item);
    return {{item}, array};
}

// ---- positions in arrays of several dimensions

// How far the subscript is from its lower bound, times the stride. The array has no item there for one out of
// bounds.
reg write_position(writer& code, std::int32_t subscript, std::uint64_t packed_bounds, std::int32_t stride) {
    const auto bounds = std::bit_cast<ob_array_bound>(packed_bounds);
    const reg position = code.spare();
    code.emit(load, position, code.number(subscript));
    code.emit_number(subtract, position, bounds.lower);
    code.emit_number(compare, position,
                     static_cast<std::int32_t>(static_cast<std::uint32_t>(bounds.upper) -
                                               static_cast<std::uint32_t>(bounds.lower)));
    code.slow(is_above);
    if (stride != 1) code.emit_number(multiply, position, stride);
    return position;
}

void write_first_position(writer& code, const rt_instruction* ip) {
    code.slow_if_null(ip->a);
    code.put_number(ip->c, write_position(code, ip->a, ip->bits, ip[1].a));
    code.take_next();
}
void write_further_position(writer& code, const rt_instruction* ip) {
    code.slow_if_null(ip->a);
    const reg position = write_position(code, ip->a, ip->bits, ip[1].a);
    code.emit(add, position, code.number(ip->b));
    code.put_number(ip->c, position);
    code.take_next();
}
void write_two_positions(writer& code, const rt_instruction* ip) {
    code.slow_if_null(ip->a);
    const reg first = write_position(code, ip->a, ip->bits, ip[1].a),
              second = write_position(code, ip->b, ip[1].bits, ip[1].b);
    code.emit(add, first, second);
    code.put_number(ip->c, first);
    code.take_next();
}

// ---- classes

void load_own_group(writer& code, const rt_instruction* ip, const found_place&, reg to) {
    code.load_number(to, static_cast<std::uint16_t>(ip->b));
}
void load_class_group(writer& code, std::int32_t object, reg to) {
    code.emit(wide(load), to, memory{at_frame, object});
    code.emit(wide(load), to, memory{to, place_in_object(&OB_OBJECT::runtime_class)});
    code.emit(wide(load), to, memory{to, offsetof(OB_RUNTIME_CLASS, group)});
    code.emit(load_uint, to, memory{to, place_in_object(&ob_group::id)});
}

// ---- reading

void write_load(writer& code, const rt_instruction* ip, const place_writer& place, bool is_value) {
    const memory record = place.find(code, ip).record;
    const reg type = code.spare();
    code.emit(load, type, record.part(type_place));
    if (is_value) {
        code.emit_number(test, type, value_flag::null);
        code.slow(is_unequal);
    }
    code.emit(store, type, flags_at(ip->c));
    code.emit(wide(load), type, record);
    code.put_number(ip->c, type);
}

// The operand shares the record's data, and counts its object.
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
    code.emit(store, type, flags_at(slot));
    const reg value = code.spare();
    code.emit(wide(load), value, record);
    jump_if_object(code, type, other, is_object);
    code.jump(always, is_counted);
    code.place(is_object);
    code.emit(wide(test), value, value);
    code.jump(is_equal, is_counted);
    code.emit_number(add,
                     memory{value, place_in_object(&OB_OBJECT::on_stack) +
                                       std::int32_t{offsetof(ob_stack_places, operands)}},
                     1);
    code.place(is_counted);
    code.put_number(slot, value);
}

// A record with the group that its class is named in, if it has one.
void write_record_load(writer& code, const rt_instruction* ip, const place_writer& place, bool is_whole) {
    constexpr std::int32_t first_class = 0x4000 << 16;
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
    code.emit(store, type, flags_at(ip->c));
    code.emit(wide(load), type, found.record);
    code.put_number(ip->c, type);
}

void write_whole_variable(writer& code, const rt_instruction* ip) {
    code.emit_number(test, flags_at(ip->a), value_flag::reference_mode);
    code.slow(is_unequal);
    share_record(code, ip->c, {at_frame, ip->a});
    const reg group = code.spare();
    code.load_number(group, static_cast<std::uint16_t>(ip->b));
    code.emit(store_int, group, memory{at_frame, ip->c + group_place});
}

void write_cell_load(writer& code, const rt_instruction* ip, const place_writer& place, std::uint16_t type) {
    const memory record = place.find(code, ip).record;
    const reg cell = code.spare();
    code.emit(load, cell, record.part(type_place));
    code.emit_number(intersect, cell,
                     static_cast<std::int32_t>(0xFFFF0000 | value_flag::storage | value_flag::null));
    code.emit_number(compare, cell, type << 16 | (value_word::heap & value_flag::storage));
    code.slow(is_unequal);
    code.emit(wide(load), cell, record);
    slow_if_nothing(code, cell);
    const reg number = type == type_double ? code.spare_real() : code.spare();
    code.emit(type == type_double ? load_real : wide(load), number, memory{cell});
    code.put_number(cell_of(ip->c), number);
    if (type == type_decimal) {
        code.emit(wide(load), cell, memory{cell, second_half});
        code.put_number(cell_of(ip->c) + second_half, cell);
    }
    code.put_type(ip->c, type, value_word::heap);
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

// ---- writing

// Items all have the same flags, but for what varies between the null and the others.
void write_no_null(writer& code, const found_place& place) {
    const memory type = place.record.part(type_place);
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
    const found_place to = place.find(code, ip);
    write_no_null(code, to);
    code.emit(wide(store), value, to.record);
    if (place.may_be_variable) code.forget_all();
}

void write_constant_store(writer& code, const rt_instruction* ip, const place_writer& place) {
    const found_place to = place.find(code, ip);
    write_no_null(code, to);
    const reg value = code.spare();
    code.load_number(value, static_cast<std::uint32_t>(ip->c));
    code.emit(wide(store), value, to.record);
    if (place.may_be_variable) code.forget_all();
}

// Leaves the address of the cell, which is there and has no null, in a register.
reg find_cell(writer& code, const memory& record) {
    const reg cell = code.spare();
    code.emit(load, cell, record.part(type_place));
    code.emit_number(intersect, cell, value_flag::storage | value_flag::null);
    code.emit_number(compare, cell, value_word::heap & value_flag::storage);
    code.slow(is_unequal);
    code.emit(wide(load), cell, record);
    slow_if_nothing(code, cell);
    return cell;
}

void write_cell_store(writer& code, const rt_instruction* ip, const place_writer& place) {
    code.slow_if_null(ip->c);
    const reg value = code.real(ip->c);
    const memory record = place.find(code, ip).record;
    code.emit(store_real, value, memory{find_cell(code, record)});
    if (place.may_be_variable) code.forget_all();
}

// A decimal that needs no rounding: it has the places of the record, or these are not declared.
void write_decimal_store(writer& code, const rt_instruction* ip, const place_writer& place) {
    constexpr std::int32_t places = value_flag::detail;
    code.slow_if_null(ip->c);
    const reg digits = code.number(cell_of(ip->c)), rest = code.number(cell_of(ip->c) + second_half);
    const memory record = place.find(code, ip).record;
    const reg declared = code.spare(), scale = code.spare();
    const assembler::label fits = code.new_label();
    code.emit(load, declared, record.part(type_place));
    code.emit_number(intersect, declared, places);
    code.emit_number(compare, declared, no_places << 1);
    code.jump(is_equal, fits);
    code.emit(wide(load), scale, rest);
    code.shift(wide(shift_right), scale, shr::small_decimal::flags_shift - 1);
    code.emit_number(intersect, scale, UINT8_MAX << 1);
    code.emit(compare, scale, declared);
    code.slow(is_unequal);
    code.place(fits);
    code.release(declared);
    code.release(scale);
    const reg cell = find_cell(code, record);
    code.emit(wide(store), digits, memory{cell});
    code.emit(wide(store), rest, memory{cell, second_half});
    if (place.may_be_variable) code.forget_all();
}

void add_place(emitter_table& table, const place_steps& steps, const place_writer& place) {
    const auto add_with = [&](continuation behind, step* replaced, auto write, auto... how) {
        table.add(
            replaced, [=](writer& code, const rt_instruction* ip) { write(code, ip, place, how...); },
            behind);
    };
    const auto add = [&](auto... what) { add_with(goes_on, what...); };
    // An item may have to be made, and a field to be found for another class.
    const auto add_store = [&](auto... what) { add_with(may_come_back, what...); };
    add(steps.load[as_record], write_record_load, false);
    add(steps.load_whole, write_record_load, true);
    add(steps.load[as_inline], write_load, false);
    add(steps.load_value[as_inline], write_load, true);
    for (const auto& loads : {steps.load, steps.load_value}) {
        add(loads[as_double], write_cell_load, type_double);
        add(loads[as_longlong], write_cell_load, type_longlong);
        add(loads[as_decimal], write_cell_load, type_decimal);
    }
    add(steps.load_condition, write_condition);
    add_store(steps.store, write_store, true);
    add_store(steps.store_plain, write_store, false);
    add_store(steps.store_constant, write_constant_store);
    add_store(steps.store_cell, write_cell_store);
    add_store(steps.store_decimal, write_decimal_store);
}

}  // namespace

void add_places(emitter_table& table) {
    table.add(find_position, write_first_position);
    table.add(add_position, write_further_position);
    table.add(find_two_positions, write_two_positions);
    table.add(make_variable_whole, write_whole_variable, may_come_back);
    table.add(make_record_whole, [](writer& code, const rt_instruction* ip) {
        share_record(code, ip->c, {at_frame, ip->c});
    });
    add_place(table, steps_of(place_kind::variable),
              {[](writer&, const rt_instruction* ip) {
                   return found_place{{at_frame, ip->a}};
               },
               load_own_group, true});
    add_place(table, steps_of(place_kind::fixed), {find_fixed, load_own_group});
    add_place(table, steps_of(place_kind::address), {find_by_address, load_own_group, true});
    add_place(
        table, steps_of(place_kind::own_field),
        {[](writer& code, const rt_instruction* ip) { return found_place{find_own_field(code, ip->b)}; },
         [](writer& code, const rt_instruction*, const found_place&, reg to) {
             load_class_group(code, own_object, to);
         }});
    for (place_kind kind : {place_kind::field, place_kind::plain_field})
        add_place(table, steps_of(kind),
                  {[=](writer& code, const rt_instruction* ip) {
                       return find_field(code, ip, kind == place_kind::plain_field);
                   },
                   [](writer& code, const rt_instruction* ip, const found_place&, reg to) {
                       load_class_group(code, ip->a, to);
                   }});
    for (place_kind kind : {place_kind::referent, place_kind::referent_variable})
        add_place(table, steps_of(kind),
                  {[=](writer& code, const rt_instruction* ip) {
                       return found_place{find_referent(code, ip->a, kind == place_kind::referent)};
                   },
                   [](writer& code, const rt_instruction* ip, const found_place&, reg to) {
                       code.emit(wide(load), to, memory{at_frame, ip->a});
                       code.emit(load_uint, to, memory{to, offsetof(ot_refpak, class_group)});
                   },
                   true});
    const auto add_items = [&](item_kind kind, bool is_plain, array_source source) {
        add_place(table, steps_of_items(kind, is_plain, source),
                  {[=](writer& code, const rt_instruction* ip) {
                       return find_item(code, ip, kind, source, is_plain);
                   },
                   [](writer& code, const rt_instruction*, const found_place& found, reg to) {
                       code.emit(load_uint, to, memory{found.array, offsetof(ob_array, item_group)});
                   }});
    };
    add_items(item_kind::positioned, true, array_source::slot);
    for (item_kind kind : {item_kind::unbounded, item_kind::bounded}) {
        add_items(kind, false, array_source::slot);
        for (array_source source : {array_source::slot, array_source::referent, array_source::own_field})
            add_items(kind, true, source);
    }
}

}  // namespace engine::machine
