// Functions for the bodies of opcodes.
//
//     OPCODE(add_long) { return calculate<type_long>(session, numbers::add<std::int32_t>); }
//
// Operands. They lie below the session's stack top; operand(session, 1) is the topmost. An operand is a
// value, or an lvalue: then its value field is the address of a value record or of a reference packet. Where
// a place can't be had, a null value stands for the lvalue, and what is assigned to it is dropped. An operand
// owns
//   - one use of the object that it names, which the object counts;
//   - the packet, when its flags say owns_packet;
//   - the text, blob, date, time or array, when its flags say owns_value. Otherwise that belongs to a
//     variable or a constant, or is freed by other code.
// The exception to this are numbers: they lie in the value field or in the slot's own cell and own nothing.
//
// Results. A call or a concatenation leaves its result in the result register; the next opcodes take it from
// there. The register owns its value as an operand does, until it is taken.
//
// What a body keeps to:
//   - While it calls anything that may run script, raise an error, make, release or destroy objects, its
//     operands stay on the stack, whole. Only then it drops them: drop() releases what they own,
//     drop_numbers() is for those that own nothing. A value that it moves out of an operand is given up with
//     give_up().
//   - A new operand is filled at once, before anything else is called.
//   - It always leaves as many operands as opcodes.def says, also after an error: an exception in a finally
//     block goes on with the next instruction. Return what fail() returns.
//   - Null operands are the body's business: most results are null when an operand is.
//   - Bodies that translated code shares are inline functions without locals that have destructors.
#pragma once

#include "engine/engine.h"
#include "engine/missingobject.h"
#include "objmgr/calls.h"
#include "objmgr/variables.h"
#include "opcodes.h"
#include "values/assign.h"
#include "values/convert.h"
#include "values/numbers.h"

#define OPCODE(name)                                                                                     \
    std::int32_t sm_##name([[maybe_unused]] COB_THIS* session, [[maybe_unused]] const std::uint16_t* ip, \
                           COB_THIS*, [[maybe_unused]] expr_stack_slot* result, std::int32_t)

namespace engine {

inline constexpr std::int32_t go_on = 1, stop = 0;

// Raises the error. The body returns the result after it has left its operands in order.
[[gnu::cold]] inline std::int32_t fail(COB_THIS* session, std::uint32_t message) {
    return static_cast<std::int32_t>(rt_error(session, message));
}

// Raises the error for a null object reference, and names the operand, which is counted from the top.
[[gnu::cold]] inline std::int32_t fail_without_object(COB_THIS* session, std::uint32_t operand) {
    return static_cast<std::int32_t>(raise_missing_object(session, operand));
}

// Two operand words, the low one first.
inline std::uint32_t wide(const std::uint16_t* words) { return words[0] | std::uint32_t{words[1]} << 16; }

inline expr_stack_slot& operand(COB_THIS* session, std::uint32_t from_top) {
    return *(session->expr_stack_top - from_top);
}

// The group that class ids and constants in the running code belong to.
inline std::uint16_t current_group_id(COB_THIS* session) {
    return session->current_group ? session->current_group->id : no_index;
}
inline void* constant(COB_THIS* session, std::uint32_t reference) {
    return ob_get_const(session, session->current_group, reference);
}

inline expr_stack_slot& push(COB_THIS* session) {
    expr_stack_slot& slot = *session->expr_stack_top++;
    slot.flags = 0;
    return slot;
}

inline void put_boolean(expr_stack_slot& slot, bool value, bool null = false) {
    slot.value = {value, static_cast<std::uint16_t>(value_word::inline16 | (null ? value_flag::null : 0)),
                  type_boolean};
    slot.flags &= ~expr_stack_slot::holds_address;
}

// The number in an operand: in its value field, or in its own cell.
template <std::uint16_t type>
inline numbers::number<type> number_in(const expr_stack_slot& slot) {
    numbers::number<type> value;
    std::memcpy(&value,
                numbers::storage_of<type>::in_cell ? static_cast<const void*>(slot.cell) : &slot.value.bits,
                sizeof value);
    return value;
}

// Pushes a record's value. The operand shares the record's cell, and counts as a use of its object.
inline void push_value(COB_THIS* session, const value_record& value, std::uint16_t group_id) {
    expr_stack_slot& slot = push(session);
    slot.value = value;
    slot.group_id = group_id;
    slot.flags = value.reference_mode() ? 0 : expr_stack_slot::shares_value;
    if (value.bits && holds_object(value)) ++value.pointer<OB_OBJECT>()->on_stack.operands;
}
// Pushes a record's number as one of the given type; null reads as zero.
template <std::uint16_t type>
inline void push_number(COB_THIS* session, const value_record& value) {
    numbers::put<type>(push(session), numbers::read_as<type>(session, value), value.is_null());
}

// Makes the operand a null of the type. A null number also has the value zero.
inline void put_null(expr_stack_slot& slot, std::uint16_t type) {
    slot.value = {0, value_flag::null, type};
    numbers::visit(type, [&](auto number_type) {
        numbers::put<number_type>(slot, numbers::zero<numbers::number<number_type>>, true);
        return 0;
    });
}
inline void push_null(COB_THIS* session, std::uint16_t type, std::uint16_t group_id) {
    expr_stack_slot& slot = push(session);
    put_null(slot, type);
    slot.group_id = group_id;
}

using objmgr::own;
// Gives the operand a copy of its own of the text, blob, date, time or array that it shares.
inline void make_owned(COB_THIS* session, expr_stack_slot& slot) {
    if (slot.flags & expr_stack_slot::owns_value) return;
    ot_duplicate_any(session, &slot.value);
    own(slot);
}
// Gives the operand data of its own, as make_owned does, and also copies a structure.
void copy_operand(COB_THIS* session, expr_stack_slot& slot);

// Makes the operand an lvalue that carries the packet. Type and flags of the value behind the packet are
// written as one word, since they are soon read as one.
inline void put_reference(expr_stack_slot& slot, const ot_refpak* packet, std::uint16_t owner) {
    const std::uint32_t word = std::uint32_t{packet->type} << 16 |
                               (packet->flags & ~std::uint32_t{value_flag::reference_mode}) |
                               value_flag::reference_packet;
    slot.value.set_pointer(packet);
    std::memcpy(&slot.value.flags, &word, sizeof word);
    slot.group_id = packet->class_group;
    slot.flags = expr_stack_slot::holds_address | owner;
}

// Pushes what a variable of type any holds; the operand owns it.
inline void push_any(COB_THIS* session, const value_record& value, std::uint16_t group_id) {
    if (!value.is_array()) {
        if (value.type == type_double) return push_number<type_double>(session, value);
        if (value.type == type_decimal) return push_number<type_decimal>(session, value);
        if (value.type == type_longlong) return push_number<type_longlong>(session, value);
    }
    push_value(session, value, group_id);
    make_owned(session, operand(session, 1));
}
inline void push_object(COB_THIS* session, OB_OBJECT* object, std::uint16_t type, std::uint16_t group_id) {
    push_value(session, {reinterpret_cast<std::uint64_t>(object), value_word::heap, type}, group_id);
}

// Marks that the operand's value now belongs elsewhere. An object stays counted.
inline void give_up(expr_stack_slot& slot) {
    slot.flags &= ~(expr_stack_slot::owns_value | expr_stack_slot::owns_packet);
}

inline void drop_numbers(COB_THIS* session, std::uint32_t count = 1) { session->expr_stack_top -= count; }
inline void drop(COB_THIS* session, std::uint32_t count = 1) {
    while (count--) objmgr::release_operand(session, *--session->expr_stack_top);
}

// Frees the text, blob, date, time or array of an operand, owned or not, and leaves the operand empty.
inline void free_value(COB_THIS* session, expr_stack_slot& slot) {
    if (slot.flags & (expr_stack_slot::holds_address | expr_stack_slot::owns_packet)) return;
    ot_free_out_node(session, &slot.value);
    slot.value.bits = 0;
    give_up(slot);
}

// Moves the result from the register to a new operand.
inline void push_result(COB_THIS* session, expr_stack_slot* result) {
    expr_stack_slot& slot = *session->expr_stack_top++;
    copy_slot(slot, *result);
    if (result->value.bits && holds_object(result->value)) {
        OB_OBJECT* object = result->value.pointer<OB_OBJECT>();
        ++object->on_stack.operands;
        --object->on_stack.frames;
    }
    result->value.bits = 0;
    result->flags = 0;
}

// These read what has just been written in the same widths; otherwise the processor would delay the read.
inline void copy_type(value_record& to, const value_record& from) {
    std::memmove(&to.flags, &from.flags, sizeof(std::uint32_t));
}
inline void copy_record(value_record& to, const value_record& from) {
    to.bits = from.bits;
    copy_type(to, from);
}
// Copies the number in the slot's own cell, of 8 bytes.
inline void copy_cell(expr_stack_slot& to, const expr_stack_slot& from) {
    std::uint64_t bits;
    std::memcpy(&bits, from.cell, sizeof bits);
    std::memcpy(to.cell, &bits, sizeof bits);
}

using numbers::copy_decimal;

// Moves an operand with all that it owns.
inline void move_operand(expr_stack_slot& to, const expr_stack_slot& from) {
    bool in_cell = from.value.pointer<std::byte>() == from.cell;
    to.group_id = from.group_id;
    to.flags = from.flags;
    copy_record(to.value, from.value);
    if (!in_cell) return;
    if (from.value.type == type_decimal)
        copy_decimal(to.cell, from.cell);
    else
        copy_cell(to, from);
    to.value.set_pointer(to.cell);
}

// Puts the topmost operand in place of those below it. These are released first, which may run a script.
inline void replace_operands(COB_THIS* session, std::uint32_t count) {
    if (!count) return;
    expr_stack_slot* top = session->expr_stack_top - 1;
    for (std::uint32_t i = 1; i <= count; ++i) objmgr::release_operand(session, *(top - i));
    move_operand(*(top - count), *top);
    session->expr_stack_top -= count;
}
inline void replace_by_result(COB_THIS* session, std::uint32_t count, expr_stack_slot* result) {
    push_result(session, result);
    replace_operands(session, count);
}

// Runs an operation of any.h whose result takes the place of its first operand.
template <typename Operation>
inline std::int32_t compute_any(COB_THIS* session, expr_stack_slot& slot, Operation operation) {
    OB_OBJECT* object = holds_object(slot.value) ? slot.value.pointer<OB_OBJECT>() : nullptr;
    std::uint32_t status = operation();
    own(slot);
    bool is_there = holds_object(slot.value) && slot.value.pointer<OB_OBJECT>() == object;
    if (object && !is_there && !--object->on_stack.operands && object->is_unused())
        objmgr::destroy_unused(session, object);
    return static_cast<std::int32_t>(status);
}
using any_operation = std::uint32_t(COB_THIS* session, expr_stack_slot* result, value_record* a,
                                    value_record* b);
inline std::int32_t compute_any(COB_THIS* session, any_operation* operation) {
    expr_stack_slot &left = operand(session, 2), &right = operand(session, 1);
    // The operation uses up texts, blobs and times, but operands may share those of constants or variables.
    for (expr_stack_slot* each : {&left, &right})
        if (objmgr::has_data(each->value) && !each->value.is_array()) make_owned(session, *each);
    std::int32_t status =
        compute_any(session, left, [&] { return operation(session, &left, &left.value, &right.value); });
    drop(session);
    return status;
}

}  // namespace engine
