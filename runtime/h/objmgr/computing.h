// Calls of system functions that only compute: they see nothing but their arguments, so translated code need
// not complete its frames for them.
#pragma once

#include "engine/runstate.h"
#include "objmgr/calls.h"

namespace objmgr {

// The caller owns arguments and result. Returns false when the function has raised an error. That error is
// not reported: the caller then makes a full call, which raises it again.
inline bool try_computing(COB_THIS* session, native_routine body, expr_stack_slot* first, std::uint32_t count,
                          expr_stack_slot& result) {
    expr_stack_slot* outer = std::exchange(session->return_record, &result);
    session->run->is_trying = true;
    run_body(session, body, first, count);
    session->run->is_trying = false;
    session->return_record = outer;
    const bool has_failed = std::exchange(session->run->has_failed, false);
    return !has_failed && result.flags & expr_stack_slot::is_set;
}

}  // namespace objmgr
