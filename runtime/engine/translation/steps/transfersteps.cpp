/*
 * Carries out single instructions of translated code on the slots of a frame, then hands on to the
 * next instruction, to a jump's target, or out of translated code. The fields a and c of an
 * instruction mostly name slots, while bits or data hold constants. Loads, stores and moves write
 * just the parts of a slot that their kind of value needs. The steps that make operands whole fill
 * in the rest, and have to run before a handler that reads those operands.
 */
#include "transfersteps.h"

#include "../../loop.h"
#include "../../results.h"
#include "steps.h"

namespace engine {

// The slot's own flags and its group_id stay as they were; a handler's operand needs put_whole()
// or its like for that.
position load_inline(COB_THIS* session, const rt_instruction* ip, frame* at) {
    expr_stack_slot& to = slot(at, ip->c);
    to.value.bits = ip->bits;
    put_type(to, static_cast<std::uint16_t>(ip->a), static_cast<std::uint16_t>(ip->b));
    NEXT(ip + 1, at);
}
position load_cell(COB_THIS* session, const rt_instruction* ip, frame* at) {
    expr_stack_slot& to = slot(at, ip->c);
    // The number lies in the slot's own cell and the value points there, so the pointer holds only
    // for this slot. Copying the value alone to another slot would leave it pointing here.
    std::memcpy(to.cell, &ip->bits, sizeof ip->bits);
    to.value.set_pointer(to.cell);
    put_type(to, static_cast<std::uint16_t>(ip->a), static_cast<std::uint16_t>(ip->b));
    NEXT(ip + 1, at);
}

position load_decimal(COB_THIS* session, const rt_instruction* ip, frame* at) {
    expr_stack_slot& to = slot(at, ip->c);
    // A copy, so that the operand doesn't share the constant that the instruction refers to.
    std::memcpy(to.cell, ip->data, sizeof(shr_dec));
    to.value.set_pointer(to.cell);
    put_type(to, type_decimal, value_word::heap);
    NEXT(ip + 1, at);
}

position store_inline(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record& from = slot(at, ip->a).value;
    value_record& to = slot(at, ip->c).value;
    to.bits = from.bits;
    // The null bit has to follow the bits: without it a variable that was null before would still
    // count as null after a number is stored.
    take_null(to, from.flags);
    NEXT(ip + 1, at);
}
// Right only where the null bit of the variable already agrees with that of the source, since its
// flags aren't touched.
position store_inline_plain(COB_THIS* session, const rt_instruction* ip, frame* at) {
    slot(at, ip->c).value.bits = slot(at, ip->a).value.bits;
    NEXT(ip + 1, at);
}
position store_cell(COB_THIS* session, const rt_instruction* ip, frame* at) {
    expr_stack_slot &from = slot(at, ip->a), &to = slot(at, ip->c);
    // Copies the number from cell to cell, not the value's bits: those are a pointer, and would
    // tie the variable to the operand's slot.
    copy_cell(to, from);
    take_null(to.value, from.value.flags);
    NEXT(ip + 1, at);
}
position store_cell_plain(COB_THIS* session, const rt_instruction* ip, frame* at) {
    copy_cell(slot(at, ip->c), slot(at, ip->a));
    NEXT(ip + 1, at);
}
position store_decimal_plain(COB_THIS* session, const rt_instruction* ip, frame* at) {
    copy_decimal(slot(at, ip->c).cell, slot(at, ip->a).cell);
    NEXT(ip + 1, at);
}
position store_constant(COB_THIS* session, const rt_instruction* ip, frame* at) {
    value_record& to = slot(at, ip->c).value;
    to.bits = ip->bits;
    // A constant has no slot to take the null bit from, so its flags come in b.
    take_null(to, static_cast<std::uint16_t>(ip->b));
    NEXT(ip + 1, at);
}
position store_constant_plain(COB_THIS* session, const rt_instruction* ip, frame* at) {
    slot(at, ip->c).value.bits = ip->bits;
    NEXT(ip + 1, at);
}
position store_cell_constant(COB_THIS* session, const rt_instruction* ip, frame* at) {
    expr_stack_slot& to = slot(at, ip->c);
    std::memcpy(to.cell, &ip->bits, sizeof ip->bits);
    take_null(to.value, static_cast<std::uint16_t>(ip->b));
    NEXT(ip + 1, at);
}
position store_cell_constant_plain(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // Writes the cell alone, so the variable's value must already point to it.
    std::memcpy(slot(at, ip->c).cell, &ip->bits, sizeof ip->bits);
    NEXT(ip + 1, at);
}

position move_inline(COB_THIS* session, const rt_instruction* ip, frame* at) {
    copy_record(slot(at, ip->c).value, slot(at, ip->a).value);
    NEXT(ip + 1, at);
}

position move_whole(COB_THIS* session, const rt_instruction* ip, frame* at) {
    move_operand(slot(at, ip->c), slot(at, ip->a));
    NEXT(ip + 1, at);
}

position jump_always(COB_THIS* session, const rt_instruction* ip, frame* at) { NEXT(jump_target(ip), at); }
position jump_if_false(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record& value = slot(at, ip->a).value;
    // Null jumps like 0, whatever the bits beside the null bit are.
    if (value.as_uint() && !value.is_null()) NEXT(ip + 1, at);
    NEXT(jump_target(ip), at);
}
position jump_if_true(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record& value = slot(at, ip->a).value;
    // Jumps for exactly 1 that isn't null. So 0 and null go on here, where jump_if_false would
    // jump.
    if (value.as_uint() != 1 || value.is_null()) NEXT(ip + 1, at);
    NEXT(jump_target(ip), at);
}

// The exact loop finds the end of the code, and ends the routine.
position leave_at_end(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return bail_out(session, ip, at);
}

// ---- operands with all their parts, and the handlers that need them

position make_operand_whole(COB_THIS* session, const rt_instruction* ip, frame* at) {
    make_whole(session, at, *static_cast<const operand_note*>(ip->data), static_cast<std::uint16_t>(ip->a));
    NEXT(ip + 1, at);
}

namespace {

// Writes flags and type with one copy of four bytes that starts at the flags; the low half of
// type_and_flags is the flags, so type_and_flags() can add the null bit there.
inline void put_whole(expr_stack_slot& to, std::uint64_t value, std::uint32_t type_and_flags) {
    to.value.bits = value;
    std::memcpy(&to.value.flags, &type_and_flags, sizeof type_and_flags);
    // Clears what an earlier operand left in the slot, such as owns_value or holds_address; a
    // stale one would have this number treated as an owned block or an address.
    to.flags = 0;
}
// b is a mask over the source's flags. With b = 0 the result is just the type and flags in bits;
// with the null bit in b, a null source adds that bit.
inline std::uint32_t type_and_flags(const rt_instruction* ip, frame* at) {
    return static_cast<std::uint32_t>(ip->bits) |
           (slot(at, ip->a).value.flags & static_cast<std::uint32_t>(ip->b));
}

}  // namespace

position make_number_whole(COB_THIS* session, const rt_instruction* ip, frame* at) {
    put_whole(slot(at, ip->c), slot(at, ip->a).value.bits, type_and_flags(ip, at));
    NEXT(ip + 1, at);
}
position make_cell_whole(COB_THIS* session, const rt_instruction* ip, frame* at) {
    expr_stack_slot& to = slot(at, ip->c);
    copy_cell(to, slot(at, ip->a));
    // The value gets the address of c's own cell, so the operand no longer depends on slot a.
    put_whole(to, bits_of(to.cell), type_and_flags(ip, at));
    NEXT(ip + 1, at);
}
position make_decimal_whole(COB_THIS* session, const rt_instruction* ip, frame* at) {
    expr_stack_slot& to = slot(at, ip->c);
    copy_decimal(to.cell, slot(at, ip->a).cell);
    put_whole(to, bits_of(to.cell), type_and_flags(ip, at));
    NEXT(ip + 1, at);
}
position make_constant_whole(COB_THIS* session, const rt_instruction* ip, frame* at) {
    put_whole(slot(at, ip->c), ip->bits, static_cast<std::uint32_t>(ip->a));
    NEXT(ip + 1, at);
}
position make_variable_whole(COB_THIS* session, const rt_instruction* ip, frame* at) {
    expr_stack_slot& to = slot(at, ip->c);
    share_variable(to, slot(at, ip->a));
    to.group_id = static_cast<std::uint16_t>(ip->b);
    NEXT(ip + 1, at);
}
position make_record_whole(COB_THIS* session, const rt_instruction* ip, frame* at) {
    share_record(slot(at, ip->c), slot(at, ip->c).value);
    NEXT(ip + 1, at);
}
position make_lvalue_whole(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // Points to the variable's record rather than copying its value, so what is written through
    // the operand reaches the variable. Type and flags are a copy of this moment, and don't follow
    // later changes.
    const value_record& from = slot(at, ip->a).value;
    expr_stack_slot& to = slot(at, ip->c);
    to.value.set_pointer(&from);
    std::memcpy(&to.value.flags, &from.flags, sizeof(std::uint32_t));
    to.group_id = static_cast<std::uint16_t>(ip->b);
    to.flags = expr_stack_slot::holds_address;
    NEXT(ip + 1, at);
}

position run_handler(COB_THIS* session, const rt_instruction* ip, frame* at) {
    // The handler gets neither ip nor the frame, only the session and the words of the p-code, so
    // complete() has to come before it.
    complete(session, ip, at);
    call_handler(session, ip->words);
    return proceed(session, ip + 1, at);
}

position run_handler_and_follow(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    call_handler(session, ip->words);
    // Tested before the program counter is used, which is of no use for this frame once the
    // routine has ended.
    if (session->routine_done) return leave(at);
    // There may be no translated instruction for the place that the handler chose; then translated
    // code is left.
    const rt_instruction* next = at->translated->entry(session->pcode_pc);
    return next ? proceed(session, next, at) : leave(at);
}

}  // namespace engine
