// Opcodes that take operands away, and put the last result in their place.
#include "objmgr/constantpool.h"
#include "operands.h"
#include "values/assign.h"

using namespace engine;

OPCODE(pop) {
    drop(session);
    return go_on;
}

OPCODE(free) {
    free_value(session, operand(session, 1));
    drop(session);
    return go_on;
}

OPCODE(pop_pop) {
    replace_by_result(session, 2, result);
    return go_on;
}

OPCODE(pop_free) {
    free_value(session, operand(session, 2));
    replace_by_result(session, 2, result);
    return go_on;
}

OPCODE(free_pop) {
    free_value(session, operand(session, 1));
    replace_by_result(session, 2, result);
    return go_on;
}

OPCODE(free_free) {
    free_value(session, operand(session, 1));
    free_value(session, operand(session, 2));
    replace_by_result(session, 2, result);
    return go_on;
}

OPCODE(pop_n_times) {
    replace_by_result(session, ip[1], result);
    return go_on;
}

// These two run between a call and its POP_N_TIMES, which releases what operands own. They leave that alone:
// a destructor that ran here would overwrite the call's result in the register.
OPCODE(free_node_n) {
    expr_stack_slot& argument = operand(session, ip[1]);
    const bool is_owned = argument.flags & expr_stack_slot::owns_value || holds_object(argument.value);
    if (!is_owned) free_value(session, argument);
    return go_on;
}

OPCODE(free_ref_pak_n) {
    expr_stack_slot& packet = operand(session, ip[1]);
    if (packet.flags & expr_stack_slot::owns_packet) return go_on;
    // A null stands for a place that could not be had.
    if (!packet.value.is_packet()) return go_on;
    if (packet.value.bits) rtReferenceArgFree(session, &packet.value);
    packet.value.bits = 0;
    give_up(packet);
    return go_on;
}

// The constant has a word for each item of the array, which says how that argument was passed.
OPCODE(free_inv_meth_args) {
    expr_stack_slot& slot = operand(session, ip[1]);
    auto* arguments = slot.value.is_array() ? slot.value.pointer<ob_array>() : nullptr;
    std::uint32_t reference = wide(ip + 2);
    const std::uint16_t* kinds = nullptr;
    if (arguments && reference != no_offset) {
        const ob_conpool* pool = reference & group_pool_reference
                                     ? session->current_group->pool
                                     : session->current_routine_instance->locals->pool;
        if (pool->holds(reference, arguments->size() * sizeof *kinds))
            kinds = static_cast<const std::uint16_t*>(constant(session, reference));
    }
    if (arguments) {
        slot.value.bits = 0;
        give_up(slot);
    }
    return static_cast<std::int32_t>(ot_free_inv_meth_args(session, &arguments, kinds));
}
