#include "results.h"

namespace engine {

namespace {

bool has_overflown(const expr_stack_slot& value) {
    if (value.value.is_null() || value.value.is_array()) return false;
    if (value.value.type == type_real) return value.value.as_real() == std::numeric_limits<float>::max();
    return value.value.type == type_double &&
           number_in<type_double>(value) == std::numeric_limits<double>::max();
}

}  // namespace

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
