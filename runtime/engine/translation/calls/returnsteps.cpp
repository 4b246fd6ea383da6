// Steps that return. They write the result where the frame's `call` says, and go on behind that. In a
// complete frame this is its own first operand, and a step that ends the routine as the exact loop does.
#include "../../results.h"
#include "../steps/steps.h"
#include "callsteps.h"

namespace engine {

position return_inline(COB_THIS* session, const rt_instruction* ip, frame* at) {
    frame* caller = at->return_to;
    const rt_instruction* call = at->call;
    // The callee's slot `a` is read through `at`, the result is written through `caller`: `c` of
    // the call, not of this instruction, names the place.
    expr_stack_slot& to = slot(caller, call->c);
    copy_record(to.value, slot(at, ip->a).value);
    // Without flags the result owns nothing, so nobody frees it later.
    to.flags = 0;
    NEXT(call + 1, caller);
}
position return_cell(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const expr_stack_slot& from = slot(at, ip->a);
    frame* caller = at->return_to;
    const rt_instruction* call = at->call;
    expr_stack_slot& to = slot(caller, call->c);
    copy_cell(to, from);
    // The record must point to the result's own cell: a copied pointer would still lead into the
    // callee's slot, which the caller's next call may overwrite.
    to.value.set_pointer(to.cell);
    copy_type(to.value, from.value);
    to.flags = 0;
    NEXT(call + 1, caller);
}

position return_decimal(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const expr_stack_slot& from = slot(at, ip->a);
    frame* caller = at->return_to;
    const rt_instruction* call = at->call;
    expr_stack_slot& to = slot(caller, call->c);
    // `b` is a mask: with 0, no flag of the operand reaches the result.
    std::uint16_t null = from.value.flags & static_cast<std::uint16_t>(ip->b);
    put_complete<type_decimal>(to, number_at<type_decimal>(from), null);
    to.flags = 0;
    NEXT(call + 1, caller);
}

position return_whole(COB_THIS* session, const rt_instruction* ip, frame* at) {
    frame* caller = at->return_to;
    const rt_instruction* call = at->call;
    // The flags are left to move_operand here, while the neighbouring steps clear them.
    move_operand(slot(caller, call->c), slot(at, ip->a));
    NEXT(call + 1, caller);
}

position give_variable(COB_THIS* session, const rt_instruction* ip, frame* at) {
    value_record& value = slot(at, ip->a).value;
    expr_stack_slot& to = slot(at, ip->c);
    share_record(to, value);
    to.group_id = static_cast<std::uint16_t>(ip->b);
    // A variable that has data of its own hands it over. Its bits become 0, so the release steps
    // pass over it and the data isn't freed twice. Lent data stays shared.
    if (objmgr::has_data(value) && !value.reference_mode()) {
        to.flags = expr_stack_slot::owns_value;
        value.bits = 0;
    }
    NEXT(ip + 1, at);
}

position return_nothing(COB_THIS* session, const rt_instruction*, frame* at) {
    expr_stack_slot& to = slot(at->return_to, at->call->c);
    to.value.bits = 0;
    // The type void is also how tell_triggered recognises that an event has run.
    put_type(to, type_void, value_flag::declared);
    to.flags = 0;
    NEXT(at->call + 1, at->return_to);
}

position return_constant(COB_THIS* session, const rt_instruction* ip, frame* at) {
    frame* caller = at->return_to;
    const rt_instruction* call = at->call;
    expr_stack_slot& to = slot(caller, call->c);
    // The instruction itself carries the result: `bits` the value, `a` the type and `b` the flags.
    to.value.bits = ip->bits;
    put_type(to, static_cast<std::uint16_t>(ip->a), static_cast<std::uint16_t>(ip->b));
    to.flags = 0;
    NEXT(call + 1, caller);
}

position check_result(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const expr_stack_slot& result = slot(at, ip->a);
    // Data that the result doesn't own would have to be copied or counted, which is left to the
    // exact loop. Results without data pass whatever their flags are.
    bool is_lent = !(result.flags & expr_stack_slot::owns_value) && objmgr::has_data(result.value);
    if (is_lent) [[unlikely]]
        return bail_out(session, ip, at);
    NEXT(ip + 1, at);
}

position expect_number(COB_THIS* session, const rt_instruction* ip, frame* at) {
    expr_stack_slot& result = slot(at, ip->a);
    if (result.value.type != ip->b || is_null(result)) [[unlikely]] {
        // A null or a value of another type becomes a null of type `b`, with zero in its cell.
        // When `c` is set, the exact loop takes over, but only after this replacement.
        std::memcpy(result.cell, &shr_dec_zero, sizeof result.cell);
        result.value.set_pointer(result.cell);
        put_type(result, static_cast<std::uint16_t>(ip->b), value_word::heap | value_flag::null);
        result.flags = 0;
        if (ip->c) return bail_out(session, ip, at);
    }
    NEXT(ip + 1, at);
}

}  // namespace engine
