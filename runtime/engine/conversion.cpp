// Opcodes that change the type of an operand. The first operand word is its place below the top.
#include "conversion.h"

namespace {

using namespace engine;

// Makes the operand point to its own cell, where the value lies already.
std::int32_t point_to_cell(COB_THIS* session, const std::uint16_t* ip, std::uint16_t type) {
    // The operand word counts from the top, so the operand needn't be the topmost. Its null flag
    // is saved because the value is overwritten as a whole.
    expr_stack_slot& slot = operand(session, ip[1]);
    std::uint16_t null = slot.value.flags & value_flag::null;
    slot.value = {0, static_cast<std::uint16_t>(value_word::heap | null), type};
    // The pointer leads into this very slot. A slot copied bit by bit would still point here, not
    // to the copy's own cell.
    slot.value.set_pointer(slot.cell);
    slot.flags &= ~expr_stack_slot::holds_address;
    return go_on;
}

// Null values give a null pointer, and ot_get_valptr isn't asked for them.
const char16_t* text_of(COB_THIS* session, const expr_stack_slot& slot) {
    return slot.value.is_null() ? nullptr : static_cast<const char16_t*>(ot_get_valptr(session, &slot.value));
}

// Replaces the operand by the array. If that could not be made, the error is raised already.
void become_array(COB_THIS* session, expr_stack_slot& slot, const value_record& array, bool frees) {
    // The array must have been made before this call, because empty may free the text it was made
    // from. The null flag is saved first and put back on the array's value; own comes last, since
    // empty clears the slot's flags.
    std::uint16_t null = slot.value.flags & value_flag::null;
    empty(session, slot, frees);
    slot.value = array;
    slot.value.flags |= null;
    own(slot);
}

}  // namespace

// The names are pasted behind `type_`, so each name used in opcodes needs such a constant;
// type_float and type_dec exist for that.
#define CONVERT(source, target)                                                \
    OPCODE(cnv_##source##_to_##target) {                                       \
        convert_number<type_##source, type_##target>(operand(session, ip[1])); \
        return go_on;                                                          \
    }
// Ten types with nine targets each make 90 opcodes.
NUMBER_CONVERSIONS(CONVERT)

OPCODE(conv_dbl_rvalue_to_ptr) { return point_to_cell(session, ip, type_double); }
OPCODE(conv_longlong_rvalue_to_ptr) { return point_to_cell(session, ip, type_longlong); }
OPCODE(conv_dec_rvalue_to_ptr) { return point_to_cell(session, ip, type_decimal); }

// Keeps the first unit only: "abc" becomes 'a'. An empty or null text gives a zero unit, and the
// null flag tells the two apart.
OPCODE(cnv_string_to_char) {
    expr_stack_slot& slot = operand(session, ip[1]);
    std::uint16_t null = slot.value.flags & value_flag::null;
    const char16_t* text = text_of(session, slot);
    char16_t unit = text ? *text : u'\0';
    // The unit has been read by now. ip[2] makes this free the text even if the operand doesn't
    // own it.
    empty(session, slot, ip[2]);
    slot.value = {unit, static_cast<std::uint16_t>(value_word::inline16 | null), type_char};
    return go_on;
}

// Nothing is released here, as a char lies in the operand itself. If no text could be made for a
// char that isn't null, put_data raises the error.
OPCODE(cnv_char_to_string) {
    expr_stack_slot& slot = operand(session, ip[1]);
    bool null = slot.value.is_null();
    char16_t* text = null ? nullptr : ot_get_string_from_char(session, slot.value.as_uint());
    return put_data(session, slot, text, type_string, null);
}

// The text is read before become_array releases it; ip[2] says whether it is freed even when not
// owned.
OPCODE(cnv_string_to_chararray) {
    expr_stack_slot& slot = operand(session, ip[1]);
    value_record array;
    ot_create_chararray_from_string(session, text_of(session, slot), &array);
    become_array(session, slot, array, ip[2]);
    return go_on;
}

// The topmost operands are the bounds, with the lower bound on top.
OPCODE(cnv_string_to_bounded_chararray) {
    // The bounds are still on the stack while ip[1] is counted, so a text right beneath them has
    // depth 3. They are dropped only at the end for that reason.
    const ob_array_bound bounds{operand(session, 1).value.as_long(), operand(session, 2).value.as_long()};
    expr_stack_slot& slot = operand(session, ip[1]);
    value_record array;
    ot_create_bounded_chararray_from_string(session, text_of(session, slot), &bounds, &array);
    become_array(session, slot, array, ip[2]);
    drop_numbers(session, 2);
    return go_on;
}

// The text is made while the array is still there. Then the operand is emptied, as put_data
// demands.
OPCODE(cnv_chararray_to_string) {
    expr_stack_slot& slot = operand(session, ip[1]);
    bool null = slot.value.is_null();
    char16_t* text = null ? nullptr : ot_get_string_from_chararray(session, slot.value.pointer<ob_array>());
    empty(session, slot);
    return put_data(session, slot, text, type_string, null);
}
