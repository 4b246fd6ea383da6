/*
 * Ends operations on values of type any: reads an operand's text, frees what operands own, and
 * raises the errors for operands that do not fit. The refusals and leave() all go through use_up,
 * which marks what it frees as null but keeps the type, so the type can still be named in the
 * error afterwards.
 */
#include "anyoperands.h"
#include "engine/errornumbers.h"

namespace values {

const char16_t* text_of(COB_THIS* session, const value_record& record) {
    auto* text = static_cast<const char16_t*>(ot_get_valptr(session, &record));
    return text ? text : u"";
}

void use_up(COB_THIS* session, value_record* operand) {
    // A cell that is borrowed (reference mode other than 0) or not on the heap is left alone. The
    // null flag set below makes a second call for the same operand do nothing.
    bool owns_cell = operand->kind() == storage_kind::heap && operand->reference_mode() == 0;
    if (!owns_cell || operand->is_array() || operand->is_null()) return;
    switch (operand->type) {
        case type_string:
        case type_blob:
        case type_date:
        case type_time:
        case type_datetime:
            ot_free_val_ptr(session, operand);
            operand->flags |= value_flag::null;
            break;
        default: break;
    }
}

std::uint32_t refuse_array(COB_THIS* session, value_record* a, value_record* b) {
    use_up(session, a);
    use_up(session, b);
    return rt_error(session, error::non_array_expected);
}

std::uint32_t refuse_pair(COB_THIS* session, value_record* a, value_record* b) {
    use_up(session, a);
    use_up(session, b);
    return rt_formatted_error(session, error::mismatched_types, type_name(session, *a),
                              type_name(session, *b));
}

std::uint32_t refuse_type(COB_THIS* session, value_record* operand) {
    use_up(session, operand);
    return rt_formatted_error(session, error::illegal_type, type_name(session, *operand));
}

std::uint32_t leave(COB_THIS* session, const expr_stack_slot* result, value_record* a, value_record* b) {
    for (value_record* operand : {a, b})
        if (operand != &result->value) use_up(session, operand);
    return 1;
}

}  // namespace values
