#include "results.h"
#include "opcodes.h"

namespace engine {

void take_call_result(COB_THIS* session, expr_stack_slot* result) {
    if (result->value.bits) objmgr::release_result(session, *result);
    result->value = {0, value_flag::declared, type_void};
    result->flags = 0;
    expr_stack_slot* returned = session->last_return_record;
    if (!returned || !(returned->flags & expr_stack_slot::is_set)) return;
    copy_slot(*result, *returned);
    own(*result);
    returned->value.bits = 0;
}

std::uint16_t number_called_for(const std::uint16_t* words) {
    const bool of_class = *words == op_push_func_class;
    const std::uint16_t call = of_class ? words[1 + opcode_table[op_push_func_class].words] : *words;
    return call == (of_class ? op_class_call_double : op_dotfunccall_double)       ? type_double
           : call == (of_class ? op_class_call_longlong : op_dotfunccall_longlong) ? type_longlong
           : call == (of_class ? op_class_call_dec : op_dotfunccall_dec)           ? type_decimal
                                                                                   : type_void;
}

void leave_no_result(COB_THIS* session, std::uint16_t type) {
    objmgr::drop_last_result(session);
    expr_stack_slot* result = objmgr::result_register(session);
    if (result->value.bits) objmgr::release_result(session, *result);
    *result = {{0, value_word::inline32 | value_flag::null, type}, {}, no_index, 0};
}

}  // namespace engine
