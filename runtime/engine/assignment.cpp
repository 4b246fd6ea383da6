// Assignment opcodes: the topmost operand, which already has the target's type, is stored where the operand
// below it refers to. Texts, blobs, times and arrays move: shared ones are copied first.
#include "targets.h"

namespace {

using namespace engine;

template <std::uint16_t type>
std::int32_t assign_number(COB_THIS* session, std::uint16_t form) {
    const expr_stack_slot& value = operand(session, 1);
    bool null = value.value.is_null();
    bool empty = null && numbers::storage_of<type>::in_cell;
    store<type>(session, target_in(operand(session, 2), form),
                empty ? numbers::zero<numbers::number<type>> : number_in<type>(value), null);
    drop(session, 2);
    return go_on;
}

// Takes the data out of the topmost operand, for the target to own. Returns null for a null operand.
template <typename Cell>
Cell* take_cell(COB_THIS* session) {
    expr_stack_slot& value = operand(session, 1);
    if (value.value.is_null() && !value.value.is_array()) return nullptr;
    make_owned(session, value);
    give_up(value);
    return reinterpret_cast<Cell*>(std::exchange(value.value.bits, 0));
}

template <typename Cell, typename Refer, typename Store>
std::int32_t move_cell(COB_THIS* session, std::uint16_t form, Refer through_packet, Store into_record) {
    target to = target_in(operand(session, 2), form);
    auto* cell = take_cell<Cell>(session);
    if (to.packet)
        through_packet(session, to.packet, cell, cell == nullptr);
    else if (to.record)
        into_record(session, to.record, cell, cell == nullptr);
    else
        shr_heap_free(session->heap, cell);
    drop(session, 2);
    return go_on;
}

// An object in another session sets its field itself. In this session the record gets the array directly.
void assign_array(COB_THIS* session, const target& to, ob_array* array, const value_record& value) {
    auto* object =
        to.packet && to.packet->kind == refpak_field ? static_cast<OB_OBJECT*>(to.packet->target) : nullptr;
    value_record taken{reinterpret_cast<std::uint64_t>(array), value.flags, value.type};
    if (object && object->isRemote()) {
        if (object->setField(to.packet->field_index, &taken) >= 0) return;
    } else if (value_record* record = to ? to.current(session) : nullptr) {
        return ot_assign_lvalue_array(session, record, array, value.is_null());
    }
    ob_free_array(session, array);
}

}  // namespace

OPCODE(assign_int) { return assign_number<type_int>(session, ip[1]); }
OPCODE(assign_uint) { return assign_number<type_uint>(session, ip[1]); }
OPCODE(assign_byte) { return assign_number<type_byte>(session, ip[1]); }
OPCODE(assign_long) { return assign_number<type_long>(session, ip[1]); }
OPCODE(assign_ulong) { return assign_number<type_ulong>(session, ip[1]); }
OPCODE(assign_longptr) { return assign_number<type_longptr>(session, ip[1]); }
OPCODE(assign_longlong) { return assign_number<type_longlong>(session, ip[1]); }
OPCODE(assign_float) { return assign_number<type_real>(session, ip[1]); }
OPCODE(assign_double) { return assign_number<type_double>(session, ip[1]); }
OPCODE(assign_dec) { return assign_number<type_decimal>(session, ip[1]); }

OPCODE(assign_enum) {
    const value_record& value = operand(session, 1).value;
    target to = target_in(operand(session, 2), ip[1]);
    if (to.packet)
        ot_assign_ref_enum(session, to.packet, value.as_int(), value.is_null(), value.type);
    else if (to.record)
        values::store_number<type_int>(session, to.record, value.as_int(), value.is_null());
    drop(session, 2);
    return go_on;
}

OPCODE(assign_string) {
    return move_cell<char16_t>(session, ip[1], ot_assign_ref_string, values::store_cell);
}
OPCODE(assign_blob) { return move_cell<ob_blob>(session, ip[1], ot_assign_ref_blob, ot_assign_lvalue_blob); }
OPCODE(assign_time) {
    std::uint16_t type = operand(session, 1).value.type;
    auto* through_packet = type == type_date       ? ot_assign_ref_date
                           : type == type_datetime ? ot_assign_ref_datetime
                                                   : ot_assign_ref_time;
    return move_cell<shr_datetime>(session, ip[1], through_packet, values::store_cell);
}

OPCODE(assign_obinst) {
    const value_record& value = operand(session, 1).value;
    target to = target_in(operand(session, 2), ip[1]);
    auto* object = value.pointer<OB_OBJECT>();
    if (to.packet)
        ot_assign_ref_obinst(session, to.packet, object, value.is_null(), value.type);
    else if (to.record)
        ot_assign_lvalue_obinst(session, to.record, object, value.is_null());
    drop(session, 2);
    return go_on;
}

// The value is declared as an ancestor of the target's class, so the object's own class is checked.
OPCODE(assign_ancestor) {
    const value_record& value = operand(session, 1).value;
    const expr_stack_slot& lvalue = operand(session, 2);
    target to = target_in(lvalue, ip[1]);
    auto* object = value.pointer<OB_OBJECT>();
    std::uint32_t status = go_on;
    if (to.packet)
        status = ot_assign_ref_obinst(session, to.packet, object, value.is_null(), value.type);
    else if (to.record)
        status =
            ot_assign_lvalue_obinst_checked(session, to.record, object, value.is_null(), lvalue.group_id);
    drop(session, 2);
    return static_cast<std::int32_t>(status);
}

OPCODE(assign_array) {
    target to = target_in(operand(session, 2), ip[1]);
    value_record value = operand(session, 1).value;
    assign_array(session, to, take_cell<ob_array>(session), value);
    drop(session, 2);
    return go_on;
}

OPCODE(assign_any) {
    expr_stack_slot& value = operand(session, 1);
    target to = target_in(operand(session, 2), ip[1]);
    make_owned(session, value);
    if (to.packet)
        ot_assign_ref_any(session, to.packet, &value.value, ip[2]);
    else if (to.record)
        ot_assign_lvalue_any(session, to.record, &value.value, ip[2]);
    drop(session, 2);
    return go_on;
}
