// Arguments of system functions. A function reads them in order, each once.
//
// The call machinery frees what an argument still owns when the function has returned. So a reader that hands
// data on takes it out of the argument, or makes a copy when the argument only borrows it.
#include "values/arguments.h"
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "objmgr/calls.h"
#include "values/convert.h"
#include "values/lastingtexts.h"

namespace {

using values::next_argument, values::next_evaluated;

// Arguments from scripts lie in operands, those from native code in plain records. Returns null for these.
expr_stack_slot* operand_of(COB_THIS* session, value_record* argument) {
    // The argument size tells the two layouts apart. ot_set_arglist sets that of a plain record,
    // for which this gives null.
    return session->arg_size == sizeof(expr_stack_slot) ? reinterpret_cast<expr_stack_slot*>(argument)
                                                        : nullptr;
}

// Frees an argument's data once its value has been read. Objects and packets are left alone, and
// bits of 0 mean that there is nothing to free.
void release(COB_THIS* session, value_record* argument) {
    if (argument->bits && !is_class_type(argument->type) && !argument->is_packet())
        ot_free_out_node(session, argument);
}

}  // namespace

// Replaces a char or an array of chars by a string in the same record. Null arguments and packets
// stay as they are; an array without data gives a string whose pointer is null.
void values::make_char_text(COB_THIS* session, value_record* argument) {
    if (argument->is_null() || argument->is_packet()) return;
    char16_t* text = nullptr;
    if (!argument->is_array())
        text = ot_get_string_from_char(session, static_cast<char16_t>(argument->as_uint()));
    else if (argument->bits)
        text = ot_get_string_from_chararray(session, argument->pointer<ob_array>());
    // The text must be built first, since it is read from the array that this may free.
    release(session, argument);
    *argument = {0, value_word::heap, type_string};
    argument->set_pointer(text);
    if (expr_stack_slot* operand = operand_of(session, argument)) objmgr::own(*operand);
}

namespace {

// Converts the next argument with `reader`, then frees it; the other order could free the data
// being read. A missing argument counts as null and gives zero. A null one still goes through the
// reader, unlike in read_to.
template <typename T>
T read(COB_THIS* session, std::uint32_t* null, T (*reader)(COB_THIS*, const value_record*)) {
    value_record* argument = next_argument(session);
    *null = !argument || argument->is_null();
    if (!argument) return {};
    T value = reader(session, argument);
    release(session, argument);
    return value;
}

// Reads an argument into `value`. A null argument gives an empty value, without a call of the reader.
template <typename T>
T* read_to(COB_THIS* session, T* value, std::uint32_t* null, T (*reader)(COB_THIS*, const value_record*)) {
    value_record* argument = next_argument(session);
    *null = !argument || argument->is_null();
    *value = *null ? T{} : reader(session, argument);
    if (!*null) release(session, argument);
    return value;
}

// Copies as many bytes as ot_value_cell_size gives into the session's value subpool. If memory
// runs out, it raises an error and returns null.
void* copy_data(COB_THIS* session, const value_record& value, const void* data) {
    std::uint32_t size = ot_value_cell_size(session, &value, session->current_group);
    void* copy = shr_heap_alloc(session->heap, size, session->value_subpool);
    if (copy)
        std::memcpy(copy, data, size);
    else
        rt_error(session, error::out_of_memory);
    return copy;
}

}  // namespace

// Starts a list of plain records, read from the first one on. `groups` may be null;
// ot_get_next_lvalue_arg then hands out a null group for them.
void ot_set_arglist(COB_THIS* session, value_record* arguments, std::uint16_t* groups) {
    session->arg_values = arguments;
    session->arg_groups = groups;
    session->arg_next = 0;
    session->arg_size = sizeof(value_record);
}

std::uint32_t ot_init_arglist(COB_THIS*, std::uint32_t count) { return count; }

OB_OBJECT** ot_get_curr_obinst_expr(COB_THIS* session, OB_OBJECT** object, std::uint32_t* flag) {
    *object = session->current_object;
    *flag = 0;
    return object;
}

value_record* ot_get_next_evaled_arg(COB_THIS* session) { return next_evaluated(session); }
value_record* ot_get_next_evaled_arg_no_convert(COB_THIS* session) { return next_argument(session); }

value_record* ot_get_next_lvalue_arg(COB_THIS* session, std::uint16_t** group) {
    // The entry is looked up before next_argument is called, so that arg_next still stands at the
    // argument about to be read. An operand carries its group in its own slot, and this entry is
    // then ignored.
    std::uint16_t* listed = session->arg_groups ? session->arg_groups + session->arg_next : nullptr;
    value_record* argument = next_argument(session);
    expr_stack_slot* operand = argument ? operand_of(session, argument) : nullptr;
    *group = operand ? &operand->group_id : listed;
    return argument;
}

// Reads the bits directly, without conversion or release, so the argument must already hold an
// integer.
std::int32_t ot_get_simple_intarg(COB_THIS* session, std::uint32_t* null) {
    const value_record* argument = next_argument(session);
    *null = !argument || argument->is_null();
    return argument ? argument->as_int() : 0;
}

std::uint32_t ot_get_simple_longarg(COB_THIS* session, std::uint32_t* null) {
    const value_record* argument = next_argument(session);
    *null = !argument || argument->is_null();
    return argument ? argument->as_ulong() : 0;
}

std::int16_t ot_get_intarg(COB_THIS* session, std::uint32_t* null) {
    return read(session, null, ot_get_int_value);
}
std::uint16_t ot_get_uintarg(COB_THIS* session, std::uint32_t* null) {
    return read(session, null, ot_get_uint_value);
}
std::int32_t ot_get_longarg(COB_THIS* session, std::uint32_t* null) {
    return read(session, null, ot_get_long_value);
}
std::int64_t ot_get_longptrarg(COB_THIS* session, std::uint32_t* null) {
    return read(session, null, ot_get_longptr_value);
}
std::uint32_t ot_get_ulongarg(COB_THIS* session, std::uint32_t* null) {
    return read(session, null, ot_get_ulong_value);
}

shr_dec* ot_get_decarg(COB_THIS* session, std::uint32_t* null) {
    shr_dec* number;
    return *read_to(session, &number, null, ot_get_dec_value);
}
float* ot_get_floatarg(COB_THIS* session, float* value, std::uint32_t* null) {
    *value = read(session, null, ot_get_float_value);
    return value;
}
double* ot_get_doublearg(COB_THIS* session, double* value, std::uint32_t* null) {
    return read_to(session, value, null, ot_get_double_value);
}
std::int64_t* ot_get_longlongarg(COB_THIS* session, std::int64_t* value, std::uint32_t* null) {
    return read_to(session, value, null, ot_get_longlong_value);
}

// Hands out the pointer without adding a reference or releasing the argument.
OB_OBJECT** ot_get_obinstarg(COB_THIS* session, OB_OBJECT** object, std::uint32_t* null) {
    const value_record* argument = next_argument(session);
    *null = !argument || argument->is_null();
    *object = argument ? argument->pointer<OB_OBJECT>() : nullptr;
    return object;
}

// An owned cell is handed over to the caller, while a borrowed cell or a lasting text is copied,
// so the result does not depend on the argument. Inline values, objects and arrays are returned
// just as ot_get_valptr gives them.
void* ot_get_valptr_arg(COB_THIS* session, std::uint32_t* null) {
    value_record* argument = next_evaluated(session);
    *null = !argument || argument->is_null();
    if (*null) return nullptr;
    void* data = ot_get_valptr(session, argument);
    bool has_cell = argument->kind() == storage_kind::heap || argument->kind() == storage_kind::constant;
    if (!data || !has_cell || is_class_type(argument->type) || argument->is_array()) return data;
    bool is_owned = argument->reference_mode() == 0 && objmgr::has_data(*argument);
    const bool is_text = argument->type == type_string;
    if (!is_owned || (is_text && values::is_lasting(static_cast<char16_t*>(data))))
        return copy_data(session, *argument, data);
    if (is_text) values::forget_length(static_cast<char16_t*>(data));
    // With bits at 0 the argument no longer points to the cell, so the clean-up after the call
    // cannot free what the caller now owns.
    argument->bits = 0;
    return data;
}

// The text is neither copied nor taken out of the argument, so the caller must not free it. A
// missing or null argument gives an empty text, and only `null` tells it from a string that is
// really empty.
const char16_t* values::next_text(COB_THIS* session, std::uint32_t* null) {
    const value_record* argument = next_evaluated(session);
    *null = !argument || argument->is_null();
    const auto* text = *null ? nullptr : static_cast<const char16_t*>(ot_get_valptr(session, argument));
    return text ? text : u"";
}
