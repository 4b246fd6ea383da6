// Opcodes that take operands away, and put the last result in their place.
#include "assign.h"
#include "operands.h"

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

OPCODE(free_node_n) {
    free_value(session, operand(session, ip[1]));
    return go_on;
}

OPCODE(free_ref_pak_n) {
    expr_stack_slot& packet = operand(session, ip[1]);
    if (packet.value.bits) rtReferenceArgFree(session, &packet.value);
    packet.value.bits = 0;
    give_up(packet);
    return go_on;
}
