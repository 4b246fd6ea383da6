// Returning from translated code. A complete frame has its result in its own first operand, and its `call`
// leads to the end that the exact loop gives it.
#include "callsteps.h"
#include "steps.h"

namespace engine {

position return_inline(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record& from = slot(at, ip->a).value;
    frame* caller = at->return_to;
    const rt_instruction* call = at->call;
    expr_stack_slot& to = slot(caller, call->c);
    to.value.bits = from.bits;
    std::memcpy(&to.value.flags, &from.flags, sizeof(std::uint32_t));
    to.flags = 0;
    NEXT(call + 1, caller);
}
position return_cell(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const expr_stack_slot& from = slot(at, ip->a);
    frame* caller = at->return_to;
    const rt_instruction* call = at->call;
    expr_stack_slot& to = slot(caller, call->c);
    double value = number_in<type_double>(from);
    if (from.value.type == type_double && value == std::numeric_limits<double>::max()) [[unlikely]]
        return bail_out(session, ip, at);
    copy_cell(to, from);
    to.value.set_pointer(to.cell);
    std::memcpy(&to.value.flags, &from.value.flags, sizeof(std::uint32_t));
    to.flags = 0;
    NEXT(call + 1, caller);
}

// What the operand owns goes with it.
position return_whole(COB_THIS* session, const rt_instruction* ip, frame* at) {
    frame* caller = at->return_to;
    const rt_instruction* call = at->call;
    copy_slot(slot(caller, call->c), slot(at, ip->a));
    NEXT(call + 1, caller);
}

position return_nothing(COB_THIS* session, const rt_instruction*, frame* at) {
    expr_stack_slot& to = slot(at->return_to, at->call->c);
    to.value.bits = 0;
    put_type(to, type_void, value_flag::declared);
    to.flags = 0;
    NEXT(at->call + 1, at->return_to);
}

position return_constant(COB_THIS* session, const rt_instruction* ip, frame* at) {
    frame* caller = at->return_to;
    const rt_instruction* call = at->call;
    expr_stack_slot& to = slot(caller, call->c);
    to.value.bits = ip->bits;
    put_type(to, static_cast<std::uint16_t>(ip->a), static_cast<std::uint16_t>(ip->b));
    to.flags = 0;
    NEXT(call + 1, caller);
}

}  // namespace engine
