// Results of calls: from the routine's frame to the result register and the caller's operands.
#pragma once

#include "operands.h"

namespace engine {

// The topmost operand becomes the result of the running routine.
inline void store_result(COB_THIS* session) {
    expr_stack_slot& value = operand(session, 1);
    if (objmgr::has_data(value.value)) make_owned(session, value);
    ot_store_return_val(session, &value.value, value.group_id);
    give_up(value);
    drop(session);
}

// Moves the result of the call that ended last into the register. A real or double that is as large as its
// type allows has overflown: false after the error, and the register is void.
bool take_call_result(COB_THIS* session, expr_stack_slot* result);

}  // namespace engine
