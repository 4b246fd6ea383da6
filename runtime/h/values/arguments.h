// Arguments and results of system functions: each is called as f(session, count), reads its arguments in
// order, sets its result and returns 1.
//
// What an argument still owns afterwards is freed. The function owns the data that ot_get_valptr_arg returns;
// the data of a record belongs to the argument, and if the record is read-only, to another owner.
#pragma once

#include "objmgr/session.h"

OV_EXPORT void ot_set_arglist(COB_THIS* session, value_record* arguments, std::uint16_t* groups);
OV_EXPORT std::uint32_t ot_init_arglist(COB_THIS* session, std::uint32_t count);
OV_EXPORT OB_OBJECT** ot_get_curr_obinst_expr(COB_THIS* session, OB_OBJECT** object, std::uint32_t* flag);
OV_EXPORT value_record* ot_get_next_evaled_arg(COB_THIS* session);
OV_EXPORT value_record* ot_get_next_evaled_arg_no_convert(COB_THIS* session);
OV_EXPORT value_record* ot_get_next_lvalue_arg(COB_THIS* session, std::uint16_t** group);
OV_EXPORT std::int32_t ot_get_simple_intarg(COB_THIS* session, std::uint32_t* null);
OV_EXPORT std::uint32_t ot_get_simple_longarg(COB_THIS* session, std::uint32_t* null);
OV_EXPORT std::int16_t ot_get_intarg(COB_THIS* session, std::uint32_t* null);
OV_EXPORT std::uint16_t ot_get_uintarg(COB_THIS* session, std::uint32_t* null);
OV_EXPORT std::int32_t ot_get_longarg(COB_THIS* session, std::uint32_t* null);
OV_EXPORT std::int64_t ot_get_longptrarg(COB_THIS* session, std::uint32_t* null);
OV_EXPORT std::uint32_t ot_get_ulongarg(COB_THIS* session, std::uint32_t* null);
OV_EXPORT struct shr_dec* ot_get_decarg(COB_THIS* session, std::uint32_t* null);
OV_EXPORT float* ot_get_floatarg(COB_THIS* session, float* value, std::uint32_t* null);
OV_EXPORT double* ot_get_doublearg(COB_THIS* session, double* value, std::uint32_t* null);
OV_EXPORT std::int64_t* ot_get_longlongarg(COB_THIS* session, std::int64_t* value, std::uint32_t* null);
OV_EXPORT OB_OBJECT** ot_get_obinstarg(COB_THIS* session, OB_OBJECT** object, std::uint32_t* null);
OV_EXPORT void* ot_get_valptr_arg(COB_THIS* session, std::uint32_t* null);
namespace values {
inline value_record* next_argument(COB_THIS* session) {
    if (!session->arg_values) return nullptr;
    std::size_t offset = std::size_t{session->arg_next++} * session->arg_size;
    return reinterpret_cast<value_record*>(reinterpret_cast<std::byte*>(session->arg_values) + offset);
}
// Makes a string of a char or an array of chars.
void make_char_text(COB_THIS* session, value_record* argument);
inline value_record* next_evaluated(COB_THIS* session) {
    value_record* argument = next_argument(session);
    if (argument && argument->type == type_char) make_char_text(session, argument);
    return argument;
}
// Returns the text of the next argument, which goes on owning it; empty for null.
const char16_t* next_text(COB_THIS* session, std::uint32_t* null);
}  // namespace values
namespace objmgr {
// Frees the result of an earlier call, unless it has been taken.
void release_result(COB_THIS* session, expr_stack_slot& result);
// Empties the running call's result and returns it. Null outside all calls.
inline expr_stack_slot* empty_result(COB_THIS* session) {
    expr_stack_slot* result = session->return_record;
    if (!result) return nullptr;
    if (result->value.bits) release_result(session, *result);
    result->flags = expr_stack_slot::is_set;
    result->group_id = no_index;
    return result;
}
}  // namespace objmgr
// Sets the result, which takes over a record's text, blob, date, time, array or the cell of its number.
OV_EXPORT void ot_set_return_val(COB_THIS* session, value_record* value);
OV_EXPORT void ot_set_return_double(COB_THIS* session, const double* value, std::uint32_t null);
OV_EXPORT void ot_set_return_longlong(COB_THIS* session, const std::int64_t* value, std::uint32_t null);
OV_EXPORT void ot_set_return_dec(COB_THIS* session, struct shr_dec* value, std::uint32_t null);
OV_EXPORT void ot_no_return_val(COB_THIS* session);
OV_EXPORT void ot_set_null_return_val(COB_THIS* session, std::uint16_t type);
OV_EXPORT void ot_store_return_val(COB_THIS* session, const value_record* value, std::uint16_t class_group);
OV_EXPORT std::uint16_t ot_get_call_return_type(COB_THIS* session);
OV_EXPORT expr_stack_slot* ot_get_call_return_val(COB_THIS* session, std::uint16_t* class_group);
OV_EXPORT expr_stack_slot* ot_get_call_return_double(COB_THIS* session, double* value,
                                                     std::uint16_t* class_group);
OV_EXPORT expr_stack_slot* ot_get_call_return_longlong(COB_THIS* session, std::int64_t* value,
                                                       std::uint16_t* class_group);
OV_EXPORT expr_stack_slot* ot_get_call_return_dec(COB_THIS* session, struct shr_dec* value,
                                                  std::uint16_t* class_group);
