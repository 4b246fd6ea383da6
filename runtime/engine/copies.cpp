// Opcodes that join texts and blobs, and that give operands values of their own.
#include "engine/errornumbers.h"
#include "targets.h"
#include "values/fixedblobs.h"
#include "values/growingblobs.h"

namespace {

using namespace engine;

// Makes the result slot own the cell. A null cell gives a null of the type, which is also what
// remains after a failed join.
void put_result(COB_THIS* session, expr_stack_slot* result, void* cell, std::uint16_t type) {
    // Zero bits mean that the slot holds nothing to release.
    if (result->value.bits) objmgr::release_result(session, *result);
    result->value = {reinterpret_cast<std::uint64_t>(cell),
                     static_cast<std::uint16_t>(value_word::heap | (cell ? 0 : value_flag::null)), type};
    result->group_id = no_index;
    result->flags = 0;
    own(*result);
}

// The clean-up opcodes after which the assignment finds the joined value as its operand.
// assigned_next looks ahead only across one of these.
bool puts_result_on_stack(std::uint16_t opcode) {
    return opcode == op_pop_pop || opcode == op_pop_free || opcode == op_free_pop || opcode == op_free_free;
}

// For s = s + x: returns the record of s if its text or blob is the left operand, and gets the result next.
value_record* assigned_next(COB_THIS* session, const std::uint16_t* ip, const value_record& left,
                            opcode assignment) {
    // The words looked at are ip[1], the clean-up; ip[2], the assignment; and ip[3], its form.
    // code_bytes / 2 is the number of words: with 20 bytes there are 10, so an ip at word 6 may
    // look ahead to word 9, while one at word 7 may not.
    const ob_pcode_blk* code = session->current_routine;
    if (ip + 3 >= code->code + code->code_bytes / 2 || !puts_result_on_stack(ip[1]) || ip[2] != assignment)
        return nullptr;
    // The lvalue of s lies beneath the two operands, hence depth 3.
    target to = target_in(operand(session, 3), ip[3]);
    value_record* record = to.record;
    // A packet's variable is reached through current, except for items of kind refpak_field_item,
    // which stay without a record unless the target has one.
    if (to.packet && to.packet->target && to.packet->kind != refpak_field_item) record = to.current(session);
    // Equal bits mean that the left operand is the variable's very text or blob and not a copy. A
    // record that doesn't own its text must not grow it.
    if (!record || record->bits != left.bits || !values::owns_text(*record)) return nullptr;
    // Another operand on the stack may point to the same data, as in s + f(s). Growing would
    // change or move it under that operand, so the join makes a new value instead.
    bool shared = session->shared_operands && objmgr::is_shared_by_operand(session, left.pointer<void>());
    return shared ? nullptr : record;
}

// Appends in place to a text that isn't needed otherwise, so that appending in a loop takes linear time. The
// variable is empty until the result is assigned.
char16_t* join_texts(COB_THIS* session, const std::uint16_t* ip) {
    expr_stack_slot &left = operand(session, 2), &right = operand(session, 1);
    auto* text = static_cast<const char16_t*>(ot_get_valptr(session, &right.value));
    // An owned left operand is a temporary, such as the a + b in a + b + c, and can grow itself.
    // Otherwise only the variable about to be assigned can.
    bool owned = left.flags & expr_stack_slot::owns_value;
    value_record* growing = owned ? &left.value : assigned_next(session, ip, left.value, op_assign_string);
    if (!growing) {
        auto* start = static_cast<const char16_t*>(ot_get_valptr(session, &left.value));
        char16_t* joined = ot_string_cat(session, start, text);
        if (!joined) fail(session, error::size_exceeded);
        return joined;
    }
    // Measured before appending, since in s = s + s the right text is the one that grows.
    std::uint32_t length = values::text_length(session, right);
    bool same = right.value.bits == growing->bits;
    if (!values::append_text(session, growing, text, length)) return nullptr;
    // Takes the text out of its holder, so that the result becomes its only owner.
    auto* joined = reinterpret_cast<char16_t*>(std::exchange(growing->bits, 0));
    // In s = s + s the right operand pointed to the text that has now gone to the result, so the
    // clean-up must not find it there. The same holds for the left operand below.
    if (same) right.value.bits = 0;
    left.value.bits = 0;
    give_up(left);
    return joined;
}

// Joins two blobs. The left one grows in place, as a text does, unless its length is fixed or both are the
// same blob.
ob_blob* join_blobs(COB_THIS* session, const std::uint16_t* ip) {
    expr_stack_slot& left = operand(session, 2);
    const expr_stack_slot& right = operand(session, 1);
    auto* part = static_cast<const ob_blob*>(ot_get_valptr(session, &right.value));
    // As with texts, a temporary grows itself, and a variable grows only if the result goes
    // straight back to it.
    value_record* growing = left.flags & expr_stack_slot::owns_value
                                ? &left.value
                                : assigned_next(session, ip, left.value, op_assign_blob);
    if (!growing || values::has_fixed_length(*growing) || right.value.bits == left.value.bits)
        return ot_binary_cat(session, static_cast<const ob_blob*>(ot_get_valptr(session, &left.value)), part);
    ob_blob* joined = values::append_blob(session, growing->pointer<ob_blob>(), part);
    // On failure the holder keeps its bits, and cat_binary raises the error.
    if (!joined) return nullptr;
    // The grown blob belongs to the result alone, so both the variable and the left operand let go
    // of it.
    growing->bits = left.value.bits = 0;
    give_up(left);
    return joined;
}

// Gives the operand at this depth a value of its own, so that later changes to the variable or
// constant it came from don't reach it.
std::int32_t copy(COB_THIS* session, std::uint16_t depth) {
    make_owned(session, operand(session, depth));
    return go_on;
}

// The operand of a constant gets its type here.
std::int32_t copy_as(COB_THIS* session, std::uint16_t depth, std::uint16_t type) {
    // Set before the copy, because make_owned has the value's type to go by.
    operand(session, depth).value.type = type;
    return copy(session, depth);
}

}  // namespace

OPCODE(cat_string) {
    // One null operand makes the result null, and then nothing is joined and no variable is
    // emptied.
    bool null = (operand(session, 2).value.flags | operand(session, 1).value.flags) & value_flag::null;
    put_result(session, result, null ? nullptr : join_texts(session, ip), type_string);
    return go_on;
}

OPCODE(cat_binary) {
    const bool null = (operand(session, 2).value.flags | operand(session, 1).value.flags) & value_flag::null;
    ob_blob* joined = null ? nullptr : join_blobs(session, ip);
    // join_blobs raises no error itself, unlike join_texts where ot_string_cat fails, so a missing
    // blob is reported here.
    if (!null && !joined) fail(session, error::size_exceeded);
    put_result(session, result, joined, type_blob);
    return go_on;
}

// For compound assignment: puts the value of the lvalue between it and the other operand.
OPCODE(dup_stacked_lvalue) {
    // The stack s, x becomes s, value of s, x. `other` is the slot of x, which later takes the
    // value.
    expr_stack_slot* other = session->expr_stack_top - 1;
    const expr_stack_slot& lvalue = *(other - 1);
    bool packet = lvalue.value.is_packet();
    target to = target_in(lvalue, packet);
    const value_record* record = to ? to.current(session) : nullptr;
    // An lvalue without a record gives a null of type void.
    value_record value = record ? *record : value_record{0, value_word::heap | value_flag::null, type_void};
    // x must move up before its old slot is overwritten. The new operand gets no flags, since the
    // value still belongs to the variable.
    copy_slot(*session->expr_stack_top++, *other);
    other->flags = 0;
    other->group_id = lvalue.group_id;
    other->value = value;
    // A number in a cell is copied into the operand's own cell, so it doesn't hang on the
    // variable's cell. An object is counted as used by one more operand; texts and blobs are
    // merely pointed to.
    if (values::is_number_in_cell(value))
        numbers::visit(value.type, [&](auto type) {
            numbers::put<type>(*other, numbers::get<type>(session, value), value.is_null());
            return 0;
        });
    else if (value.bits && holds_object(value))
        ++value.pointer<OB_OBJECT>()->on_stack.operands;
    return go_on;
}

// These do nothing, since numbers lie in their operands already.
OPCODE(copy_const_double) { return go_on; }
OPCODE(copy_const_longlong) { return go_on; }
OPCODE(copy_const_dec) { return go_on; }
OPCODE(copy_lvalue_double) { return go_on; }
OPCODE(copy_lvalue_longlong) { return go_on; }
OPCODE(copy_lvalue_dec) { return go_on; }
OPCODE(copy_expr_double) { return go_on; }
OPCODE(copy_expr_longlong) { return go_on; }
OPCODE(copy_expr_dec) { return go_on; }

// Constants go through copy_as, as their operand doesn't carry the type yet.
OPCODE(copy_const_string) { return copy_as(session, ip[1], type_string); }
OPCODE(copy_const_date) { return copy_as(session, ip[1], type_date); }
OPCODE(copy_const_time) { return copy_as(session, ip[1], type_time); }
OPCODE(copy_const_datetime) { return copy_as(session, ip[1], type_datetime); }
// Operands of variables have their type already, so only the depth in ip[1] is needed.
OPCODE(copy_lvalue_string) { return copy(session, ip[1]); }
OPCODE(copy_lvalue_date) { return copy(session, ip[1]); }
OPCODE(copy_lvalue_time) { return copy(session, ip[1]); }
OPCODE(copy_lvalue_datetime) { return copy(session, ip[1]); }
OPCODE(copy_lvalue_binary) { return copy(session, ip[1]); }
OPCODE(copy_lvalue_any) { return copy(session, ip[1]); }
OPCODE(copy_array_instance) { return copy(session, ip[1]); }

// Replaces the object in the operand by a copy and moves the operand's count from one to the
// other. The operand must have been counted in on_stack.operands before.
static void copy_structure(COB_THIS* session, expr_stack_slot& slot) {
    auto* object = slot.value.pointer<OB_OBJECT>();
    OB_OBJECT* made = object ? ob_copy_rtinst(session, object) : nullptr;
    // Covers a null object, where both pointers are null, and a copy that returned the same
    // object. The counts then stay as they are.
    if (made == object) return;
    if (made)
        ++made->on_stack.operands;
    else
        slot.value.flags |= value_flag::null;
    // If the copy failed, the operand is now a null with no object.
    slot.value.set_pointer(made);
    // Comes after the slot has left the old object, which may be destroyed here. With a count of 1
    // it drops to 0, and the object goes if nothing else uses it.
    if (!--object->on_stack.operands && object->is_unused()) objmgr::destroy_unused(session, object);
}

OPCODE(copy_structure_instance) {
    copy_structure(session, operand(session, ip[1]));
    return go_on;
}

// Does the work of the copy opcodes for a slot that the caller has at hand. Every value that holds
// an object is copied as a structure.
void engine::copy_operand(COB_THIS* session, expr_stack_slot& slot) {
    if (holds_object(slot.value))
        copy_structure(session, slot);
    else
        make_owned(session, slot);
}
