// Results of calls. The running call sets its result, and the caller reads it after the call has ended.
//
// Doubles, decimals and longlongs lie in the result's own cell. The result owns other data until the caller
// takes it out and clears the value field.
#include "objmgr/calls.h"
#include "values/arguments.h"
#include "values/convert.h"
#include "values/numbers.h"

namespace {

// Gives no_index when no group is current.
std::uint16_t current_group_id(const COB_THIS* session) {
    return session->current_group ? session->current_group->id : no_index;
}

using objmgr::empty_result;

// A null pointer sets a null result of the type. Without a slot for the result the number is
// dropped.
template <std::uint16_t type>
void set_number(COB_THIS* session, const numbers::number<type>* number) {
    // The number is copied before empty_result touches the slot, so it may even come from the
    // result's own cell.
    numbers::number<type> value = number ? *number : numbers::zero<numbers::number<type>>;
    expr_stack_slot* result = empty_result(session);
    if (!result) return;
    // A null result gets a zero in its cell, so that a reader who copies the cell without looking
    // at the null flag finds a defined number. Its bits are cleared afterwards, so the record does
    // not point at that cell.
    numbers::put<type>(*result, value, !number);
    if (!number) result->value.bits = 0;
}

// Returns true in each case so that the switch in set_number can pass it on. What was read from a
// null value is discarded.
template <std::uint16_t type>
bool set_number_of(COB_THIS* session, const value_record& value) {
    numbers::number<type> number = numbers::get<type>(session, value);
    set_number<type>(session, value.is_null() ? nullptr : &number);
    return true;
}

// False when the value is no number that has a cell.
bool set_number(COB_THIS* session, const value_record& value) {
    // An array of doubles has type_double as well, so the type alone would take it for a number.
    if (value.is_array() || value.is_packet()) return false;
    switch (value.type) {
        case type_double: return set_number_of<type_double>(session, value);
        case type_longlong: return set_number_of<type_longlong>(session, value);
        case type_decimal: return set_number_of<type_decimal>(session, value);
        default: return false;
    }
}

// Sets the result, which must own its data: borrowed data and constants are copied.
void set_value(COB_THIS* session, value_record value, std::uint16_t group_id) {
    // Tested before anything is copied, since a copy would have no owner without a result.
    if (!session->return_record) return;
    // The record was passed by value, so the copying and the flag changes below leave the caller's
    // record alone. The mode is remembered here because it decides both whether to copy and
    // whether to clear the mode flag afterwards.
    bool lent = value.reference_mode() == value_flag::read_only;
    if (lent || value.kind() == storage_kind::constant) ot_duplicate_any(session, &value);
    if (lent) value.flags &= ~value_flag::reference_mode;
    value.flags &= ~value_flag::declared;
    // The count goes up before the old result is emptied. If that result holds the same object,
    // the object keeps a count meanwhile.
    if (value.bits && holds_object(value)) ++value.pointer<OB_OBJECT>()->on_stack.frames;
    expr_stack_slot* result = empty_result(session);
    result->value = value;
    result->group_id = group_id;
    objmgr::own(*result);
}

// Returns the last call's result. Its type is void when the call has set none, or it was read before.
expr_stack_slot* read_last(COB_THIS* session, std::uint16_t* class_group) {
    // Returns the slot itself, not a copy. Reading clears just the is_set flag, so a second read
    // gets the same slot with its type changed to void.
    expr_stack_slot* result = session->last_return_record;
    *class_group = result ? result->group_id : no_index;
    if (!result) return nullptr;
    if (!(result->flags & expr_stack_slot::is_set)) result->value.type = type_void;
    result->flags &= ~expr_stack_slot::is_set;
    return result;
}

// The type is not checked: the cell's bytes are copied as a T, so the caller must know what the
// call returned. Missing is used only when there is no result slot at all; if there is one but it
// was not set, value stays as it was and the slot's type tells the caller.
template <typename T>
expr_stack_slot* read_last_number(COB_THIS* session, T* value, const T& missing, std::uint16_t* class_group) {
    // The cell must be copied before read_last runs, because that clears the is_set flag tested
    // here.
    const expr_stack_slot* last = session->last_return_record;
    if (!last)
        *value = missing;
    else if (last->flags & expr_stack_slot::is_set)
        std::memcpy(value, last->cell, sizeof *value);
    return read_last(session, class_group);
}

}  // namespace

void ot_set_return_val(COB_THIS* session, value_record* value) {
    // One bit for each kind whose data lies wholly in the record, tested by shifting the mask
    // right by the kind, which is in bits 10 to 12 of the flags. The mask is 198: kind 6 gives 198
    // >> 6 = 3, whose lowest bit is set, while kind 0 gives 198, whose lowest bit is clear.
    // Copying the record is then enough. Class types are excluded since they need a group id.
    constexpr std::uint16_t inline_kinds = 1 << 1 | 1 << 2 | 1 << 6 | 1 << 7;
    bool is_plain = !(value->flags & (value_flag::array | value_flag::reference_mode)) &&
                    inline_kinds >> (value->flags >> 10 & 7) & 1 && !is_class_type(value->type);
    if (is_plain) [[likely]] {
        if (expr_stack_slot* result = empty_result(session)) result->value = *value;
        return;
    }
    if (set_number(session, *value)) {
        // The number now lies in the result's own cell, so the value's cell is given up.
        ot_free_val_ptr(session, value);
        return;
    }
    // A class id means something only together with its group. Enumerated values get the system
    // group, other classes the current one.
    std::uint16_t group_id = !is_class_type(value->type)             ? no_index
                             : value->flags & value_flag::enumerated ? session->system_typedef_group_id
                                                                     : current_group_id(session);
    set_value(session, *value, group_id);
    // The result may be the data of an argument, which must not free it then.
    if (value->reference_mode() == 0 && objmgr::has_data(*value)) value->bits = 0;
}

void ot_set_return_double(COB_THIS* session, const double* value, std::uint32_t null) {
    set_number<type_double>(session, null ? nullptr : value);
}

void ot_set_return_longlong(COB_THIS* session, const std::int64_t* value, std::uint32_t null) {
    set_number<type_longlong>(session, null ? nullptr : value);
}

// Takes over the decimal: once copied into the result it is freed, so it must come from the
// session's heap. With null set it is neither read nor freed.
void ot_set_return_dec(COB_THIS* session, shr_dec* value, std::uint32_t null) {
    set_number<type_decimal>(session, null ? nullptr : value);
    if (!null) shr_heap_free(session->heap, value);
}

void ot_no_return_val(COB_THIS* session) {
    expr_stack_slot* result = empty_result(session);
    if (result) *result = {};
}

// The current group is stored for simple types too, where ot_set_return_val stores no_index.
void ot_set_null_return_val(COB_THIS* session, std::uint16_t type) {
    expr_stack_slot* result = empty_result(session);
    if (!result) return;
    result->value.flags |= value_flag::null;
    result->value.type = type;
    result->group_id = current_group_id(session);
}

// Unlike ot_set_return_val, this leaves the value's record unchanged. Heap data that is not lent
// passes to the result while the record still points at it, so the caller must not free it
// afterwards.
void ot_store_return_val(COB_THIS* session, const value_record* value, std::uint16_t class_group) {
    if (!set_number(session, *value)) set_value(session, *value, class_group);
}

// Looks at the type without marking the result as read, so it can be called before one of the
// readers below.
std::uint16_t ot_get_call_return_type(COB_THIS* session) {
    return session->last_return_record ? session->last_return_record->value.type : std::uint16_t{type_void};
}

expr_stack_slot* ot_get_call_return_val(COB_THIS* session, std::uint16_t* class_group) {
    return read_last(session, class_group);
}

expr_stack_slot* ot_get_call_return_double(COB_THIS* session, double* value, std::uint16_t* class_group) {
    return read_last_number(session, value, 0.0, class_group);
}

expr_stack_slot* ot_get_call_return_longlong(COB_THIS* session, std::int64_t* value,
                                             std::uint16_t* class_group) {
    return read_last_number(session, value, std::int64_t{0}, class_group);
}

expr_stack_slot* ot_get_call_return_dec(COB_THIS* session, shr_dec* value, std::uint16_t* class_group) {
    return read_last_number(session, value, shr_dec_zero, class_group);
}
