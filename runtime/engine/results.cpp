#include "results.h"

namespace engine {

bool take_call_result(COB_THIS* session, expr_stack_slot* result) {
    if (result->value.bits) objmgr::release_result(session, *result);
    result->value = {0, value_flag::declared, type_void};
    result->flags = 0;
    expr_stack_slot* returned = session->last_return_record;
    if (!returned || !(returned->flags & expr_stack_slot::is_set)) return true;
    if (has_overflown(*returned)) {
        returned->value.bits = 0;
        fail(session, numbers::overflow);
        return false;
    }
    copy_slot(*result, *returned);
    own(*result);
    returned->value.bits = 0;
    return true;
}

}  // namespace engine
