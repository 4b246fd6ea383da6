// Opcodes that convert a value of type any to the type that the code expects. A value that doesn't fit raises
// a runtime error and becomes null, since a finally block may go on with it.
#include "conversion.h"
#include "engine/errornumbers.h"
#include "objmgr/arrays.h"
#include "objmgr/classes.h"
#include "objmgr/objects.h"
#include "values/any.h"
#include "values/arrays.h"
#include "values/assign.h"

namespace {

using namespace engine;

ob_group* group_of_class(COB_THIS* session, std::uint16_t type) {
    return is_system_class(type) ? session->system_typedef_group : session->current_group;
}

const char16_t* name_of(COB_THIS* session, ob_group* group, std::uint16_t type) {
    const char16_t* name = ot_get_class_name(session, group, type);
    return name ? name : u"";
}

// Makes the operand a null of the expected type.
std::int32_t refuse(COB_THIS* session, expr_stack_slot& slot, std::uint16_t wanted, std::uint32_t status) {
    empty(session, slot);
    put_null(slot, wanted);
    return static_cast<std::int32_t>(status);
}
std::int32_t refuse(COB_THIS* session, expr_stack_slot& slot, std::uint16_t wanted, const char16_t* held,
                    std::uint32_t message = error::cannot_convert) {
    return refuse(
        session, slot, wanted,
        rt_formatted_error(session, message, held, name_of(session, session->current_group, wanted)));
}
std::int32_t refuse(COB_THIS* session, expr_stack_slot& slot, std::uint16_t wanted) {
    const value_record& held = slot.value;
    if (held.is_array()) return refuse(session, slot, wanted, rt_error(session, error::non_array_expected));
    if (held.type == type_void) return refuse(session, slot, wanted, rt_error(session, error::no_value));
    return refuse(session, slot, wanted, values::type_name(session, held),
                  held.type == type_any ? error::cannot_convert_unset : error::cannot_convert);
}

template <std::uint16_t target>
std::int32_t become_number(COB_THIS* session, const std::uint16_t* ip) {
    using number = numbers::number<target>;
    expr_stack_slot& slot = operand(session, ip[1]);
    if (slot.value.is_array() || ot_type_attr(slot.value.type) != 1) return refuse(session, slot, target);
    bool null = slot.value.is_null(), is_empty = null && target == type_decimal;
    numbers::put<target>(
        slot, is_empty ? numbers::zero<number> : numbers::read_as<target>(session, slot.value), null);
    return go_on;
}

std::int32_t require(COB_THIS* session, const std::uint16_t* ip, std::uint16_t type) {
    expr_stack_slot& slot = operand(session, ip[1]);
    return !slot.value.is_array() && slot.value.type == type ? go_on : refuse(session, slot, type);
}

void name_object(COB_THIS* session, expr_stack_slot& slot, OB_OBJECT* object, std::uint16_t type) {
    ++object->on_stack.operands;
    std::uint16_t group_id = slot.group_id;
    empty(session, slot);
    slot.value = {0, value_word::heap, type};
    slot.value.set_pointer(object);
    slot.group_id = group_id;
}

// Makes an object whose fields are the items of an array.
std::int32_t make_object(COB_THIS* session, expr_stack_slot& slot, std::uint16_t type) {
    auto* array = slot.value.pointer<ob_array>();
    std::uint32_t dimensions = array ? array->dimensions : 0;
    if (dimensions != 1)
        return refuse(session, slot, type, rt_formatted_error(session, error::many_dimensions, dimensions));
    OB_OBJECT* object = ot_convert_array_to_object(session, array, type);
    if (!object) return refuse(session, slot, type, std::uint32_t{stop});
    slot.group_id = current_group_id(session);
    name_object(session, slot, object, type);
    return go_on;
}

}  // namespace

OPCODE(cnv_any_to_int) { return become_number<type_int>(session, ip); }
OPCODE(cnv_any_to_uint) { return become_number<type_uint>(session, ip); }
OPCODE(cnv_any_to_byte) { return become_number<type_byte>(session, ip); }
OPCODE(cnv_any_to_long) { return become_number<type_long>(session, ip); }
OPCODE(cnv_any_to_ulong) { return become_number<type_ulong>(session, ip); }
OPCODE(cnv_any_to_longptr) { return become_number<type_longptr>(session, ip); }
OPCODE(cnv_any_to_longlong) { return become_number<type_longlong>(session, ip); }
OPCODE(cnv_any_to_float) { return become_number<type_real>(session, ip); }
OPCODE(cnv_any_to_double) { return become_number<type_double>(session, ip); }
OPCODE(cnv_any_to_dec) { return become_number<type_decimal>(session, ip); }

OPCODE(cnv_any_to_bool) { return require(session, ip, type_boolean); }
OPCODE(cnv_any_to_date) { return require(session, ip, type_date); }
OPCODE(cnv_any_to_time) { return require(session, ip, type_time); }
OPCODE(cnv_any_to_datetime) { return require(session, ip, type_datetime); }
OPCODE(cnv_any_to_handle) { return require(session, ip, type_longptr); }

OPCODE(cnv_any_to_string) {
    expr_stack_slot& slot = operand(session, ip[1]);
    const value_record& value = slot.value;
    if (value.type == type_string && !value.is_array()) return go_on;
    if (value.type != type_char) return refuse(session, slot, type_string);
    bool null = value.is_null();
    char16_t* text = null               ? nullptr
                     : value.is_array() ? ot_get_string_from_chararray(session, value.pointer<ob_array>())
                                        : ot_get_string_from_char(session, value.as_uint());
    empty(session, slot);
    return put_data(session, slot, text, type_string, null);
}

OPCODE(cnv_any_to_char) {
    expr_stack_slot& slot = operand(session, ip[1]);
    if (slot.value.is_array() || (slot.value.type != type_char && slot.value.type != type_string))
        return refuse(session, slot, type_char);
    if (slot.value.type == type_char) return go_on;
    std::uint16_t null = slot.value.flags & value_flag::null;
    char16_t unit = null ? u'\0' : ot_get_char_value(session, &slot.value);
    empty(session, slot);
    slot.value = {unit, static_cast<std::uint16_t>(value_word::inline16 | null), type_char};
    return go_on;
}

OPCODE(cnv_any_to_binary) {
    expr_stack_slot& slot = operand(session, ip[1]);
    const value_record& value = slot.value;
    if (value.type == type_blob && !value.is_array()) return go_on;
    if (value.type != (value.is_array() ? type_byte : type_string)) return refuse(session, slot, type_blob);
    bool null = value.is_null();
    ob_blob* blob = null ? nullptr : ot_any_to_binary(session, &slot.value);
    empty(session, slot);
    return put_data(session, slot, blob, type_blob, null);
}

// The second word is the enumeration. Its handle is written into the value, since an any needs it.
OPCODE(cnv_any_to_enum) {
    expr_stack_slot& slot = operand(session, ip[1]);
    value_record& value = slot.value;
    bool fits = values::is_enumerated(value) &&
                (value.is_null() || ot_class_compare(session, values::class_in_any(session, value),
                                                     class_handle(current_group_id(session), ip[2])));
    if (!fits) return refuse(session, slot, ip[2]);
    value.type = ip[2];
    values::name_enumeration(session, value);
    return go_on;
}

// The second word is the class. An object of a descendant will do; a structure is copied.
OPCODE(cnv_any_to_object) {
    expr_stack_slot& slot = operand(session, ip[1]);
    if (slot.value.is_array()) return make_object(session, slot, ip[2]);
    if (!holds_object(slot.value)) return refuse(session, slot, ip[2]);
    auto* object = slot.value.pointer<OB_OBJECT>();
    if (slot.value.is_null() || !object) return go_on;
    const OB_RUNTIME_CLASS* its_class = ob_get_obinst_record(object);
    if (!its_class || ob_find_type_ancestor(session, group_of_class(session, ip[2]), ip[2], its_class->group,
                                            its_class->class_id) != 1)
        return refuse(session, slot, ip[2],
                      its_class ? name_of(session, its_class->group, its_class->class_id) : u"");
    if (!ob_is_rtinst_autoinstantiate(session, object)) return go_on;
    OB_OBJECT* copy = ob_copy_rtinst(session, object);
    if (!copy) return stop;
    name_object(session, slot, copy, slot.value.type);
    return go_on;
}
