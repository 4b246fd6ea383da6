// Questions about objects and arrays (objectsteps.h).
#include "objectsteps.h"
#include "objmgr/arrays.h"
#include "steps.h"
#include "transfersteps.h"

namespace engine {

// The answer itself is not null: put_truth clears the flag by default.
position test_null(COB_THIS* session, const rt_instruction* ip, frame* at) {
    put_truth(slot(at, ip->c), is_null(slot(at, ip->a)));
    NEXT(ip + 1, at);
}
// A null value gives an answer that is null too, with false in its bits.
position test_valid(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record& value = slot(at, ip->a).value;
    put_truth(slot(at, ip->c), value.bits && !value.is_null() && holds_object(value),
              value.flags & value_flag::null);
    NEXT(ip + 1, at);
}

// Releases what the operand has. False, and nothing has happened, when that may run a script or takes more.
static bool let_go(COB_THIS* session, expr_stack_slot& operand) {
    value_record& value = operand.value;
    if (value.is_packet() || value.is_array() || operand.flags & expr_stack_slot::owns_packet) return false;
    if (value.bits && holds_object(value)) {
        auto* object = value.pointer<OB_OBJECT>();
        // The count is lowered first to see whether this operand was the last user. If it was, the
        // count is put back, so that the handler finds the operand untouched and can end the
        // object itself.
        --object->on_stack.operands;
        if (!object->is_unused()) return true;
        ++object->on_stack.operands;
        return false;
    }
    if (!(operand.flags & expr_stack_slot::owns_value)) return true;
    // Of the values that an operand owns, strings alone are freed here. The value keeps the old
    // address in its bits, so the caller must overwrite it at once.
    if (value.type != type_string) return false;
    if (value.bits) shr_heap_free(session->heap, value.pointer<void>());
    operand.flags = 0;
    return true;
}
// The answer replaces the operand in its own slot. The null flag can still be read after let_go,
// which does not change the flags of the value.
position test_null_at_end(COB_THIS* session, const rt_instruction* ip, frame* at) {
    expr_stack_slot& operand = slot(at, ip->a);
    if (!let_go(session, operand)) return run_handler(session, ip, at);
    put_truth(operand, is_null(operand));
    operand.flags = 0;
    NEXT(ip + 1, at);
}
position test_valid_at_end(COB_THIS* session, const rt_instruction* ip, frame* at) {
    expr_stack_slot& operand = slot(at, ip->a);
    // Worked out while the operand still counts its object, before let_go gives that up.
    const bool is_valid = operand.value.bits && !is_null(operand) && holds_object(operand.value);
    if (!let_go(session, operand)) return run_handler(session, ip, at);
    put_truth(operand, is_valid, operand.value.flags & value_flag::null);
    operand.flags = 0;
    NEXT(ip + 1, at);
}
// An unbounded array counts from 1, so its size is its upper bound. A bounded one from 0 to 9
// gives 9, though it has 10 items.
static std::int32_t upper_bound(const ob_array& array) {
    return array.is_unbounded() ? static_cast<std::int32_t>(array.size()) : array.bounds()->upper;
}
position take_upper_bound(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record& value = slot(at, ip->a).value;
    if (!value.is_array() || !value.bits || value.is_null()) [[unlikely]]
        return bail_out(session, ip, at);
    put_complete<type_long>(slot(at, ip->c), upper_bound(*value.pointer<ob_array>()), 0);
    NEXT(ip + 1, at);
}
position take_upper_bound_at_end(COB_THIS* session, const rt_instruction* ip, frame* at) {
    expr_stack_slot& operand = slot(at, ip->a);
    const value_record& value = operand.value;
    // The array may be freed here only if the operand owns it and does not refer to one that lies
    // elsewhere.
    const bool is_own = value.is_array() && value.bits && !value.is_null() && !value.reference_mode() &&
                        operand.flags & expr_stack_slot::owns_value;
    auto* array = is_own ? value.pointer<ob_array>() : nullptr;
    // The bound must be read first, since free_quietly ends the array. If that declines, the
    // handler does the whole instruction.
    const std::int32_t bound = array ? upper_bound(*array) : 0;
    if (!array || !free_quietly(session, at, array)) return run_handler(session, ip, at);
    put_complete<type_long>(operand, bound, 0);
    operand.flags = 0;
    NEXT(ip + 1, at);
}

// Compares the addresses, not the contents. `bits` turns the answer round: with 0 the same object
// gives true, with 1 it gives false. If either side is null, so is the answer.
position compare_objects(COB_THIS* session, const rt_instruction* ip, frame* at) {
    const value_record &a = slot(at, ip->a).value, &b = slot(at, ip->b).value;
    std::uint16_t flags = a.flags | b.flags;
    if (flags & value_flag::autoinstantiated) [[unlikely]]
        return bail_out(session, ip, at);
    put_truth(slot(at, ip->c), (a.bits == b.bits) != ip->bits, flags & value_flag::null);
    NEXT(ip + 1, at);
}

}  // namespace engine
