// Writes code that converts a value on the stack to another type, or gives the operand a copy of its own.
#include "script.h"

namespace quillon {

namespace {

// Depths of the stack are counted from 1, the topmost value.
constexpr std::uint16_t top = 1;

// The order of the rows and columns of `conversions`.
constexpr std::uint16_t number_types[] = {type_int,     type_uint,     type_byte, type_long,   type_ulong,
                                          type_longptr, type_longlong, type_real, type_double, type_decimal};
// The row is the type to convert from and the column the type to convert to: row 0, column 9 turns
// an int into a decimal. A change to the order of number_types has to be made in both directions
// here.
constexpr opcode conversions[10][10] = {
    {op_noop, op_cnv_int_to_uint, op_cnv_int_to_byte, op_cnv_int_to_long, op_cnv_int_to_ulong,
     op_cnv_int_to_longptr, op_cnv_int_to_longlong, op_cnv_int_to_float, op_cnv_int_to_double,
     op_cnv_int_to_dec},
    {op_cnv_uint_to_int, op_noop, op_cnv_uint_to_byte, op_cnv_uint_to_long, op_cnv_uint_to_ulong,
     op_cnv_uint_to_longptr, op_cnv_uint_to_longlong, op_cnv_uint_to_float, op_cnv_uint_to_double,
     op_cnv_uint_to_dec},
    {op_cnv_byte_to_int, op_cnv_byte_to_uint, op_noop, op_cnv_byte_to_long, op_cnv_byte_to_ulong,
     op_cnv_byte_to_longptr, op_cnv_byte_to_longlong, op_cnv_byte_to_float, op_cnv_byte_to_double,
     op_cnv_byte_to_dec},
    {op_cnv_long_to_int, op_cnv_long_to_uint, op_cnv_long_to_byte, op_noop, op_cnv_long_to_ulong,
     op_cnv_long_to_longptr, op_cnv_long_to_longlong, op_cnv_long_to_float, op_cnv_long_to_double,
     op_cnv_long_to_dec},
    {op_cnv_ulong_to_int, op_cnv_ulong_to_uint, op_cnv_ulong_to_byte, op_cnv_ulong_to_long, op_noop,
     op_cnv_ulong_to_longptr, op_cnv_ulong_to_longlong, op_cnv_ulong_to_float, op_cnv_ulong_to_double,
     op_cnv_ulong_to_dec},
    {op_cnv_longptr_to_int, op_cnv_longptr_to_uint, op_cnv_longptr_to_byte, op_cnv_longptr_to_long,
     op_cnv_longptr_to_ulong, op_noop, op_cnv_longptr_to_longlong, op_cnv_longptr_to_float,
     op_cnv_longptr_to_double, op_cnv_longptr_to_dec},
    {op_cnv_longlong_to_int, op_cnv_longlong_to_uint, op_cnv_longlong_to_byte, op_cnv_longlong_to_long,
     op_cnv_longlong_to_ulong, op_cnv_longlong_to_longptr, op_noop, op_cnv_longlong_to_float,
     op_cnv_longlong_to_double, op_cnv_longlong_to_dec},
    {op_cnv_float_to_int, op_cnv_float_to_uint, op_cnv_float_to_byte, op_cnv_float_to_long,
     op_cnv_float_to_ulong, op_cnv_float_to_longptr, op_cnv_float_to_longlong, op_noop,
     op_cnv_float_to_double, op_cnv_float_to_dec},
    {op_cnv_double_to_int, op_cnv_double_to_uint, op_cnv_double_to_byte, op_cnv_double_to_long,
     op_cnv_double_to_ulong, op_cnv_double_to_longptr, op_cnv_double_to_longlong, op_cnv_double_to_float,
     op_noop, op_cnv_double_to_dec},
    {op_cnv_dec_to_int, op_cnv_dec_to_uint, op_cnv_dec_to_byte, op_cnv_dec_to_long, op_cnv_dec_to_ulong,
     op_cnv_dec_to_longptr, op_cnv_dec_to_longlong, op_cnv_dec_to_float, op_cnv_dec_to_double, op_noop},
};

// The type has to be a number. For another one the result would be 10, which lies outside the
// table, so convert checks both types first.
std::size_t place_of(std::uint16_t type) {
    return static_cast<std::size_t>(std::find(std::begin(number_types), std::end(number_types), type) -
                                    number_types);
}

struct type_opcode {
    std::uint16_t type;
    opcode code;
};
// Classes and arrays are missing here, because convert_any deals with them before it searches this
// table.
constexpr type_opcode from_any[] = {
    {type_int, op_cnv_any_to_int},           {type_uint, op_cnv_any_to_uint},
    {type_byte, op_cnv_any_to_byte},         {type_long, op_cnv_any_to_long},
    {type_ulong, op_cnv_any_to_ulong},       {type_longptr, op_cnv_any_to_longptr},
    {type_longlong, op_cnv_any_to_longlong}, {type_real, op_cnv_any_to_float},
    {type_double, op_cnv_any_to_double},     {type_decimal, op_cnv_any_to_dec},
    {type_string, op_cnv_any_to_string},     {type_boolean, op_cnv_any_to_bool},
    {type_blob, op_cnv_any_to_binary},       {type_date, op_cnv_any_to_date},
    {type_time, op_cnv_any_to_time},         {type_datetime, op_cnv_any_to_datetime},
    {type_char, op_cnv_any_to_char},
};
// This table also decides how values are held: held_in_variable treats the types listed here as
// shared and other simple types as plain. A new entry therefore changes both.
constexpr type_opcode copies_of_variables[] = {
    {type_string, op_copy_lvalue_string},     {type_blob, op_copy_lvalue_binary},
    {type_date, op_copy_lvalue_date},         {type_time, op_copy_lvalue_time},
    {type_datetime, op_copy_lvalue_datetime}, {type_any, op_copy_lvalue_any},
};
// For a constant of a type that is not listed, copy writes no code.
constexpr type_opcode copies_of_constants[] = {
    {type_string, op_copy_const_string},
    {type_date, op_copy_const_date},
    {type_time, op_copy_const_time},
    {type_datetime, op_copy_const_datetime},
};

// op_noop stands for "not in the table", and callers test for it.
template <std::size_t N>
opcode find_opcode(const type_opcode (&table)[N], std::uint16_t type) {
    for (const type_opcode& each : table)
        if (each.type == type) return each.code;
    return op_noop;
}

}  // namespace

// How a value read from a variable of the type is held.
holding script_compiler::held_in_variable(const value_type& type) {
    // Has to be tested before the type code, because an array of any would otherwise count as a
    // single any.
    if (type.is_array || is_structure(unit_, type)) return holding::shared;
    // A value is copied as soon as it is read from an any.
    if (type.code == type_any) return holding::owned;
    // Without an opcode for copying, the value itself lies on the stack and nobody else can refer
    // to it.
    return find_opcode(copies_of_variables, type.code) == op_noop ? holding::plain : holding::shared;
}

// Copies the topmost value, unless the operand owns it already.
void script_compiler::copy(holding held, const value_type& type) {
    // Plain values need no copy, and owned ones belong to the operand already.
    if (held != holding::shared && held != holding::constant) return;
    // The array comes first, because an array of structures has the type code of the structure and
    // would otherwise be copied as a single one.
    opcode code = type.is_array               ? op_copy_array_instance
                  : is_structure(unit_, type) ? op_copy_structure_instance
                  : held == holding::constant ? find_opcode(copies_of_constants, type.code)
                                              : find_opcode(copies_of_variables, type.code);
    if (code != op_noop) code_.emit(code, {top});
}

// Converts the value at this depth of the stack. Only numbers and texts can lie below the top.
holding script_compiler::convert(holding held, const value_type& from, const value_type& to,
                                 std::uint16_t depth) {
    // Tells an opcode whether to release the source, 1 for yes. A shared value or a constant still
    // belongs to something else and must not be freed.
    std::uint16_t frees = held == holding::owned;
    // An any accepts the value as it is, so no code is needed.
    if (to.code == type_void || to.is(type_any)) return held;
    if (from.is(type_any)) return convert_any(to);
    if (from.is_array && to.is_array) return convert_array(held, from, to);
    if (from.is_array && is_class_type(to.code)) {
        code_.emit(op_cnv_any_to_object, {top, to.code});
        return holding::owned;
    }
    // Other targets have been handled above, so this is an array of char that becomes a text.
    if (from.is_array) {
        code_.emit(op_cnv_chararray_to_string, {top});
        return holding::owned;
    }
    if (to.is_array) {
        // Goes in two steps: the text becomes an unbounded array of char, which the operand owns,
        // and convert_array then fits it to the wanted bounds. If the target is unbounded too, the
        // second step has nothing to do.
        code_.emit(op_cnv_string_to_chararray, {top, frees});
        return convert_array(holding::owned, {type_char, true}, to);
    }
    // Because equal types end here, the op_noop entries on the diagonal of the number table are
    // never written.
    if (from.code == to.code) return held;
    if (is_number(from.code) && is_number(to.code)) {
        code_.emit(conversions[place_of(from.code)][place_of(to.code)], {depth});
        return holding::plain;
    }
    // The char lies on the stack itself, so an owned text is released by the opcode and the result
    // is plain.
    if (from.is(type_string) && to.is(type_char)) {
        code_.emit(op_cnv_string_to_char, {top, frees});
        return holding::plain;
    }
    if (from.is(type_char) && to.is(type_string)) {
        code_.emit(op_cnv_char_to_string, {depth});
        return holding::owned;
    }
    // Pairs without a rule, such as two different classes, need no code; the value keeps its
    // holding.
    return held;
}

// Always works on the topmost value. The any cases of the simple types come last, after arrays and
// classes have been sorted out.
holding script_compiler::convert_any(const value_type& to) {
    if (to.is_array) {
        if (to.bounds.empty()) {
            code_.emit(op_transform_any_to_unbounded, {to.code});
            return holding::owned;
        }
        // The opcode finds the bounds on the stack, so they have to be pushed before it is
        // written.
        std::uint32_t items = push_bounds(to);
        auto dimensions = static_cast<std::uint16_t>(to.bounds.size());
        // Operands have 16 bits, so the number of items is split, low half first: 70000 becomes
        // 4464 and 1.
        code_.emit(op_transform_any_to_bounded, {to.code, dimensions, static_cast<std::uint16_t>(items),
                                                 static_cast<std::uint16_t>(items >> 16)});
        return holding::owned;
    }
    if (is_class_type(to.code)) {
        bool is_item = is_enumeration(unit_, to);
        code_.emit(is_item ? op_cnv_any_to_enum : op_cnv_any_to_object, {top, to.code});
        // Only a structure becomes the operand's own; an enumeration item or another object is
        // plain.
        return is_structure(unit_, to) ? holding::owned : holding::plain;
    }
    code_.emit(find_opcode(from_any, to.code), {top});
    // The remaining types, such as texts, blobs and dates, come out of the any as values that the
    // operand has to release.
    return is_number(to.code) || to.is(type_boolean) || to.is(type_char) ? holding::plain : holding::owned;
}

// Pushes the upper and the lower bound of each dimension, the last one first. Returns the number of items.
std::uint32_t script_compiler::push_bounds(const value_type& type) {
    // For the bounds [1 to 2, 1 to 3] this pushes 3, 1, 2, 1, so the lower bound of the first
    // dimension ends up on top.
    for (std::size_t i = type.bounds.size(); i--;) {
        code_.emit_wide(op_push_const_long, static_cast<std::uint32_t>(type.bounds[i].upper));
        code_.emit_wide(op_push_const_long, static_cast<std::uint32_t>(type.bounds[i].lower));
    }
    return ob_count_array_items(static_cast<std::uint32_t>(type.bounds.size()), type.bounds.data());
}

// The result is owned whenever code is written; only an array that already has the wanted form
// keeps its holding.
holding script_compiler::convert_array(holding held, const value_type& from, const value_type& to) {
    // An array of descendants is converted, too, or it would go on refusing other objects.
    if (from.code == to.code && is_same_array(unit_, from, to)) return held;
    bool was_bounded = !from.bounds.empty();
    // An unbounded target has no bounds to push, so the item type is the only operand.
    if (to.bounds.empty()) {
        code_.emit(was_bounded ? op_transform_bounded_to_unbounded : op_transform_unbounded_to_unbounded,
                   {to.code});
        return holding::owned;
    }
    std::uint32_t items = push_bounds(to);
    auto dimensions = static_cast<std::uint16_t>(to.bounds.size()), low = static_cast<std::uint16_t>(items),
         high = static_cast<std::uint16_t>(items >> 16),
         frees = static_cast<std::uint16_t>(held == holding::owned);
    // Only the opcode between two bounded arrays is told whether to free its source. The operands
    // have to follow the bounds pushed above.
    if (was_bounded)
        code_.emit(op_transform_bounded_to_bounded, {to.code, dimensions, low, high, frees});
    else
        code_.emit(op_transform_unbounded_to_bounded, {to.code, dimensions, low, high});
    return holding::owned;
}

}  // namespace quillon
