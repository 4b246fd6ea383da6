#include "transfersteps.h"

#include "loop.h"
#include "results.h"
#include "steps.h"

namespace engine {

position load_inline(COB_THIS* session, const rt_instruction* ip, frame* at) {
    expr_stack_slot& to = slot(at, ip->c);
    to.value.bits = ip->bits;
    put_type(to, static_cast<std::uint16_t>(ip->a), static_cast<std::uint16_t>(ip->b));
    NEXT(ip + 1, at);
}
position load_cell(COB_THIS* session, const rt_instruction* ip, frame* at) {
    expr_stack_slot& to = slot(at, ip->c);
    std::memcpy(to.cell, &ip->bits, sizeof ip->bits);
    to.value.set_pointer(to.cell);
    put_type(to, static_cast<std::uint16_t>(ip->a), static_cast<std::uint16_t>(ip->b));
    NEXT(ip + 1, at);
}

namespace {

inline void take_null(value_record& to, std::uint16_t flags) {
    to.flags = (to.flags & ~value_flag::null) | (flags & value_flag::null);
}
inline void copy_cell(expr_stack_slot& to, const expr_stack_slot& from) {
    std::uint64_t bits;
    std::memcpy(&bits, from.cell, sizeof bits);
    std::memcpy(to.cell, &bits, sizeof bits);
}

}  // namespace

position store_inline(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record& from = slot(at, ip->a).value;
    value_record& to = slot(at, ip->c).value;
    to.bits = from.bits;
    take_null(to, from.flags);
    NEXT(ip + 1, at);
}
position store_inline_plain(COB_THIS* session, const rt_instruction* ip, frame* at) {
    slot(at, ip->c).value.bits = slot(at, ip->a).value.bits;
    NEXT(ip + 1, at);
}
position store_cell(COB_THIS* session, const rt_instruction* ip, frame* at) {
    expr_stack_slot &from = slot(at, ip->a), &to = slot(at, ip->c);
    copy_cell(to, from);
    take_null(to.value, from.value.flags);
    NEXT(ip + 1, at);
}
position store_cell_plain(COB_THIS* session, const rt_instruction* ip, frame* at) {
    copy_cell(slot(at, ip->c), slot(at, ip->a));
    NEXT(ip + 1, at);
}
position store_constant(COB_THIS* session, const rt_instruction* ip, frame* at) {
    value_record& to = slot(at, ip->c).value;
    to.bits = ip->bits;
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
    std::memcpy(slot(at, ip->c).cell, &ip->bits, sizeof ip->bits);
    NEXT(ip + 1, at);
}

position move_inline(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record& from = slot(at, ip->a).value;
    value_record& to = slot(at, ip->c).value;
    to.bits = from.bits;
    std::memcpy(&to.flags, &from.flags, sizeof(std::uint32_t));
    NEXT(ip + 1, at);
}

position jump_always(COB_THIS* session, const rt_instruction* ip, frame* at) {
    ip += ip->c;
    NEXT(ip, at);
}
position jump_if_false(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record& value = slot(at, ip->a).value;
    if (value.as_uint() && !value.is_null()) NEXT(ip + 1, at);
    ip += ip->c;
    NEXT(ip, at);
}
position jump_if_true(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record& value = slot(at, ip->a).value;
    if (value.as_uint() != 1 || value.is_null()) NEXT(ip + 1, at);
    ip += ip->c;
    NEXT(ip, at);
}

// ---- returning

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

namespace {

inline void put_empty(frame* at, std::uint16_t flags, std::uint16_t type) {
    expr_stack_slot& to = slot(at->return_to, at->call->c);
    to.value.bits = 0;
    put_type(to, type, flags);
    to.flags = 0;
}

}  // namespace

position return_nothing(COB_THIS* session, const rt_instruction*, frame* at) {
    put_empty(at, value_flag::declared, type_void);
    NEXT(at->call + 1, at->return_to);
}
position return_null(COB_THIS* session, const rt_instruction*, frame* at) {
    put_empty(at, value_word::inline32 | value_flag::null, type_any);
    NEXT(at->call + 1, at->return_to);
}

// The exact loop finds that there is nothing more.
position leave_at_end(COB_THIS* session, const rt_instruction* ip, frame* at) {
    return bail_out(session, ip, at);
}

// ---- the long way

position make_operand_whole(COB_THIS* session, const rt_instruction* ip, frame* at) {
    make_whole(at, *static_cast<const operand_note*>(ip->data), static_cast<std::uint16_t>(ip->a));
    NEXT(ip + 1, at);
}

position run_handler(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    call_handler(session, ip->words);
    return proceed(session, ip + 1, at);
}

position run_handler_and_follow(COB_THIS* session, const rt_instruction* ip, frame* at) {
    complete(session, ip, at);
    call_handler(session, ip->words);
    if (session->routine_done) return {nullptr, at};
    const rt_instruction* next = at->translated->entry(session->pcode_pc);
    return next ? proceed(session, next, at) : position{nullptr, at};
}

}  // namespace engine
