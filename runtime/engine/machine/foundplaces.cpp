// How shared variables, fields, items and the targets of references are found.
#include <bit>

#include "../translation/steps/objectsteps.h"
#include "../translation/steps/transfersteps.h"
#include "objmgr/prepareditems.h"
#include "placeemitters.h"
#include "values/assign.h"

namespace engine::machine {

namespace {

constexpr std::int32_t record_size = sizeof(value_record);

// ---- records

found_place find_fixed(writer& code, const rt_instruction* ip) {
    const reg record = code.spare();
    code.load_number(record, ip->bits);
    return {{record}};
}

found_place find_by_address(writer& code, const rt_instruction* ip) {
    test_flags(code, ip->a, expr_stack_slot::holds_address);
    code.slow(is_equal);
    return {{code.number(ip->a)}};
}

// The kind of a finding: the address of an object's first field. The object is known to have a class then.
constexpr std::uint32_t first_field = 1 << 16;

memory find_own_field(writer& code, std::int32_t distance) {
    const writer::finding sought{first_field, own_object, own_object};
    if (const reg known = code.find(sought); known != no_register) return {known, distance};
    const reg object = code.number(own_object), fields = code.spare();
    code.release(object);
    code.slow_if_nothing(object);
    code.emit(wide(load), fields, memory{object, place_in_object(&OB_OBJECT::fields)});
    code.remember(sought, fields);
    return {fields, distance};
}

found_place find_field(writer& code, const rt_instruction* ip, bool knows_class) {
    const writer::finding sought{first_field, ip->a, ip->a};
    const reg object = code.number(ip->a), known = code.find(sought);
    const reg fields = known == no_register || knows_class ? code.spare() : known;
    if (knows_class) {
        code.slow_if_nothing(object);
        code.load_pointer(fields, &ip->data);
        code.emit(wide(load), fields, memory{fields});
        code.emit(wide(compare), fields, memory{object, place_in_object(&OB_OBJECT::runtime_class)});
        code.slow(is_unequal);
    } else if (fields != known) {
        load_class(code, object, fields);
    }
    code.emit_number(compare, memory{object, place_in_object(&OB_OBJECT_WITH_FIELDS::field_count)},
                     ip->b / record_size);
    code.slow(is_not_above);
    if (known != no_register) return {{known, ip->b}};
    code.emit(wide(load), fields, memory{object, place_in_object(&OB_OBJECT::fields)});
    code.remember(sought, fields);
    return {{fields, ip->b}};
}

// Finds the variable that a reference leads to, or also a field of an object.
memory find_referent(writer& code, std::int32_t carrier, bool reaches_fields) {
    constexpr std::int32_t mode = value_flag::reference_mode;
    const reg packet = code.number(carrier), record = code.spare();
    code.emit(load, record, flags_at(carrier));
    code.emit_number(intersect, record, mode);
    code.emit_number(compare, record, value_flag::reference_packet);
    code.slow(is_unequal);
    code.slow_if_nothing(packet);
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
    load_class(code, record, field);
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

}  // namespace

// ---- items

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
    const reg array = code.spare();
    code.release(holder.base);
    code.emit(wide(load), array, holder);
    code.remember(sought, array);
    return array;
}

namespace {

// The index was just compared with the number of items. If it is the index of the next item, and that item is
// prepared, the item only has to be counted. `other` is changed.
void take_prepared_item(writer& code, reg array, reg index, reg other) {
    code.detour(is_not_below, [&code, array, index, other](assembler::label slow) {
        constexpr auto elements = std::int32_t{sizeof(ob_array)},
                       end = static_cast<std::int32_t>(ob_prepared_items::place);
        constexpr std::int32_t from_first = ob_dynarray::first_block * record_size;
        code.assembler::jump(is_unequal, slow);
        code.emit(compare, index, memory{array, elements + std::int32_t{offsetof(ob_dynarray, room)}});
        code.assembler::jump(is_not_below, slow);
        code.emit(wide(load), other, memory{array, elements + std::int32_t{offsetof(ob_dynarray, table)}});
        code.emit(wide(load), other, memory{other});
        code.emit(compare, index, memory{other, from_first + end});
        code.assembler::jump(is_not_below, slow);
        code.emit_number(add, item_count_of(array), 1);
    });
}

// Leaves the item `index` records behind the address in `block`. Before, `index` counts from 0.
void find_unbounded_item(writer& code, reg array, reg index, reg block, bool may_be_next) {
    slow_unless_unbounded(code, array, block);
    code.emit(compare, index, item_count_of(array));
    if (may_be_next)
        take_prepared_item(code, array, index, block);
    else
        code.slow(is_not_below);
    code.emit_number(add, index, ob_dynarray::first_block);
    const reg bit = code.spare();
    code.find_highest_bit(bit, index);
    load_block(code, array, bit, block);
    code.release(bit);
}
void find_bounded_item(writer& code, reg array, reg index, reg block) {
    code.emit(compare, index, memory{array, offsetof(ob_array, count)});
    code.slow(is_not_below);
    code.emit(wide(load), block, memory{array, offsetof(ob_array, items)});
}

// Finds an item. Its address can be remembered, since items never move.
found_place find_item(writer& code, const rt_instruction* ip, item_kind kind, array_source source,
                      bool is_plain, bool may_be_next) {
    const writer::finding sought{
        static_cast<std::uint32_t>(source) | (static_cast<std::uint32_t>(kind) + 1) << 8, ip->a, ip->b};
    if (!is_plain) code.slow_if_null(ip->b);
    const reg array = find_array(code, ip, source);
    if (const reg known = code.find(sought); known != no_register) return {{known}, array};
    const reg subscript = code.number(ip->b), index = code.spare();
    code.release(subscript);
    const reg item = code.spare();
    code.slow_if_nothing(array);
    code.emit(narrow(load_address), index, memory{subscript, kind == item_kind::positioned ? 0 : -1});
    if (kind == item_kind::unbounded)
        find_unbounded_item(code, array, index, item, may_be_next);
    else
        find_bounded_item(code, array, index, item);
    code.emit(load_address, index, memory{index, 0, index, 1});
    code.emit(load_address, item, memory{item, 0, index, 2});
    code.release(index);
    code.remember(sought, item);
    return {{item}, array};
}

// ---- positions in arrays of several dimensions

// Returns the subscript's distance from its lower bound, times the stride. It must lie within its bounds.
reg write_position(writer& code, std::int32_t subscript, std::uint64_t packed_bounds, std::int32_t stride) {
    const auto bounds = std::bit_cast<ob_array_bound>(packed_bounds);
    const reg position = code.spare();
    code.emit(narrow(load_address), position,
              memory{code.number(subscript),
                     static_cast<std::int32_t>(0u - static_cast<std::uint32_t>(bounds.lower))});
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

void add_fields(emitter_table& table) {
    add_place(
        table, steps_of(place_kind::own_field),
        {[](writer& code, const rt_instruction* ip) { return found_place{find_own_field(code, ip->b)}; },
         [](writer& code, const rt_instruction*, const found_place&, reg to) {
             load_class_group(code, own_object, to);
         }});
    for (place_kind kind : {place_kind::field, place_kind::plain_field, place_kind::any_field})
        add_place(table, steps_of(kind),
                  {[=](writer& code, const rt_instruction* ip) {
                       return find_field(code, ip, kind != place_kind::field);
                   },
                   [](writer& code, const rt_instruction* ip, const found_place&, reg to) {
                       load_class_group(code, ip->a, to);
                   }});
}

void add_items(emitter_table& table) {
    const auto add = [&](item_kind kind, bool is_plain, array_source source) {
        add_place(table, steps_of_items(kind, is_plain, source),
                  {[=](writer& code, const rt_instruction* ip) {
                       return find_item(code, ip, kind, source, is_plain, false);
                   },
                   [](writer& code, const rt_instruction*, const found_place& found, reg to) {
                       code.emit(load_uint, to, memory{found.array, offsetof(ob_array, item_group)});
                   },
                   false,
                   [=](writer& code, const rt_instruction* ip) {
                       return find_item(code, ip, kind, source, is_plain, true);
                   }});
    };
    add(item_kind::positioned, true, array_source::slot);
    for (item_kind kind : {item_kind::unbounded, item_kind::bounded}) {
        add(kind, false, array_source::slot);
        for (array_source source : {array_source::slot, array_source::referent, array_source::own_field})
            add(kind, true, source);
    }
}

}  // namespace

void add_places(emitter_table& table) {
    table.add(find_position, write_first_position);
    table.add(add_position, write_further_position);
    table.add(find_two_positions, write_two_positions);
    add_place(table, steps_of(place_kind::variable),
              {[](writer&, const rt_instruction* ip) {
                   return found_place{{at_frame, ip->a}};
               },
               load_own_group, true});
    table.add(make_lvalue_whole, table.find(steps_of(place_kind::variable).address)->write);
    table.add(
        need_object, [](writer& code, const rt_instruction* ip) { find_field(code, ip, false); },
        may_come_back);
    add_place(table, steps_of(place_kind::fixed), {find_fixed, load_own_group});
    add_place(table, steps_of(place_kind::address), {find_by_address, load_own_group, true});
    add_fields(table);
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
    add_items(table);
}

}  // namespace engine::machine
