// Results of calls: from the routine's frame to the result register and the caller's operands.
#pragma once

#include "operands.h"
#include "values/arguments.h"

namespace engine {

// The topmost operand becomes the result of the running routine.
inline void store_result(COB_THIS* session) {
    expr_stack_slot& value = operand(session, 1);
    if (objmgr::has_data(value.value)) make_owned(session, value);
    ot_store_return_val(session, &value.value, value.group_id);
    give_up(value);
    drop(session);
}

// Whether only an operand holds the object, which then ends with it, and its texts and arrays too.
inline bool ends_with_operand(const OB_OBJECT* object) {
    return object->on_stack.operands == 1 && !object->on_stack.frames && !object->holder_count();
}

// Moves the result of the call that ended last into the register.
void take_call_result(COB_THIS* session, expr_stack_slot* result);

// Returns the type of number that the call instruction always gives; void for other calls.
std::uint16_t number_called_for(const std::uint16_t* words);

// Sets the result of a call that failed, for a finally block that goes on: null, and zero as a number.
void leave_no_result(COB_THIS* session, std::uint16_t type = type_void);

}  // namespace engine
