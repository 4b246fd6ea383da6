// The code of expressions: each leaves one value on the stack.
#include "constants.h"
#include "script.h"
#include "shr/datetime.h"
#include "shr/decimal.h"

namespace quillon {

namespace {

constexpr std::uint16_t top = 1;

// Opcodes that read a variable. All but `plain` copy the value into the operand.
struct reading {
    opcode plain, as_double, as_longlong, as_decimal, as_any;

    opcode of(const value_type& type) const {
        if (type.is_array) return plain;
        switch (type.code) {
            case type_double: return as_double;
            case type_longlong: return as_longlong;
            case type_decimal: return as_decimal;
            case type_any: return as_any;
            default: return plain;
        }
    }
};
constexpr reading of_local{op_push_local_var, op_push_local_var_double, op_push_local_var_longlong,
                           op_push_local_var_dec, op_push_local_var_any};
constexpr reading of_reference{op_push_local_argref, op_push_local_argref_double,
                               op_push_local_argref_longlong, op_push_local_argref_dec,
                               op_push_local_argref_any};
constexpr reading of_shared{op_push_shared_var, op_push_shared_var_double, op_push_shared_var_longlong,
                            op_push_shared_var_dec, op_push_shared_var_any};
constexpr reading of_global{op_push_shared_globref, op_push_shared_globref_double,
                            op_push_shared_globref_longlong, op_push_shared_globref_dec,
                            op_push_shared_globref_any};
constexpr reading of_field{op_dot, op_dot_double, op_dot_longlong, op_dot_dec, op_dot_any};
constexpr reading of_item{op_index_err_chk, op_index_err_chk_dbl, op_index_err_chk_longlong,
                          op_index_err_chk_dec, op_index_err_chk_any};

// Opcodes of an operation, by the type that its operands are converted to.
struct calculation {
    opcode with_long, with_longlong, with_double, with_decimal, with_any;
};
constexpr calculation calculations[] = {
    {op_add_long, op_add_longlong, op_add_double, op_add_dec, op_add_any},
    {op_sub_long, op_sub_longlong, op_sub_double, op_sub_dec, op_sub_any},
    {op_mult_long, op_mult_longlong, op_mult_double, op_mult_dec, op_mult_any},
    {op_noop, op_noop, op_div_double, op_div_dec, op_div_any},
    {op_noop, op_noop, op_power_double, op_power_dec, op_power_any},
};
constexpr calculation negations{op_negate_long, op_negate_longlong, op_negate_double, op_negate_dec,
                                op_negate_any};

opcode opcode_for(const calculation& table, std::uint16_t type) {
    switch (type) {
        case type_longlong: return table.with_longlong;
        case type_double: return table.with_double;
        case type_decimal: return table.with_decimal;
        case type_any: return table.with_any;
        default: return table.with_long;
    }
}

// =, <>, >, <, >=, <=
struct comparison {
    std::uint16_t type;
    opcode codes[6];
    bool frees = false;  // the opcode is told which operands are to be freed
};
constexpr comparison comparisons[] = {
    {type_long, {op_eq_long, op_ne_long, op_gt_long, op_lt_long, op_ge_long, op_le_long}},
    {type_longlong,
     {op_eq_longlong, op_ne_longlong, op_gt_longlong, op_lt_longlong, op_ge_longlong, op_le_longlong}},
    {type_double, {op_eq_double, op_ne_double, op_gt_double, op_lt_double, op_ge_double, op_le_double}},
    {type_decimal, {op_eq_dec, op_ne_dec, op_gt_dec, op_lt_dec, op_ge_dec, op_le_dec}},
    {type_any, {op_eq_any, op_ne_any, op_gt_any, op_lt_any, op_ge_any, op_le_any}},
    {type_char, {op_eq_char, op_ne_char, op_gt_char, op_lt_char, op_ge_char, op_le_char}},
    {type_boolean, {op_eq_bool, op_ne_bool}},
    {type_string, {op_eq_string, op_ne_string, op_gt_string, op_lt_string, op_ge_string, op_le_string}, true},
    {type_blob, {op_eq_binary, op_ne_binary}, true},
    {type_date, {op_eq_date, op_ne_date, op_gt_date, op_lt_date, op_ge_date, op_le_date}, true},
    {type_time, {op_eq_time, op_ne_time, op_gt_time, op_lt_time, op_ge_time, op_le_time}, true},
    {type_datetime,
     {op_eq_datetime, op_ne_datetime, op_gt_datetime, op_lt_datetime, op_ge_datetime, op_le_datetime},
     true},
};
constexpr comparison of_arrays{type_void, {op_eq_array, op_ne_array}};
constexpr comparison of_objects{type_void, {op_eq_obinst, op_ne_obinst}};
constexpr comparison of_enumerations{type_void, {op_eq_enum, op_ne_enum}};

}  // namespace

std::uint32_t script_compiler::keep_constant(const void* data, std::uint32_t size) {
    std::u16string key(reinterpret_cast<const char16_t*>(data), size / 2);
    auto [known, is_new] = unit_.kept_constants.try_emplace(std::move(key), no_offset);
    if (is_new)
        known->second = ob_add_const_data(session_, unit_.group->pool, data, conpool_value64, 1, size);
    if (known->second == no_offset) fail(script_.source->line, message::entry_too_large);
    return known->second | group_pool_reference;
}
std::uint32_t script_compiler::keep_text(std::u16string_view text) {
    std::uint32_t place = quillon::keep_text(unit_, unit_.group->pool, text);
    if (place == no_offset) fail(script_.source->line, message::entry_too_large);
    return place | group_pool_reference;
}

holding script_compiler::emit(const expression& value) {
    // After a mistake, no more code is written.
    if (has_failed_) return holding::plain;
    switch (value.kind) {
        case expression_kind::literal: return emit_literal(as<literal>(value), value.type);
        case expression_kind::name: return emit_name(as<name_use>(value));
        case expression_kind::object: emit_object(&value, 0); return held_in_variable(value.type);
        case expression_kind::member: {
            const auto& use = as<member_use>(value);
            if (use.reader) return emit(*use.reader);
            if (use.place.kind == variable_place::constant) return emit_literal(*use.place.value, use.type);
            emit(*use.object);
            return emit_field(use.place.index, use.word, use.type);
        }
        case expression_kind::item: return emit_item(as<item_use>(value));
        case expression_kind::call: return emit_call(as<call_use>(value));
        case expression_kind::sign: return emit_sign(as<sign_use>(value));
        case expression_kind::operation: return emit_operation(as<operation_use>(value));
        case expression_kind::list: return emit_list(as<list_use>(value), value.type);
        case expression_kind::create: return emit_create(as<create_use>(value));
    }
    return holding::plain;
}

holding script_compiler::emit_as(const expression& value, const value_type& wanted) {
    if (has_failed_) return holding::plain;
    const auto* known = value.kind == expression_kind::literal ? &as<literal>(value) : nullptr;
    if (wanted.is(type_any) && routine_ && is_enumeration(unit_, value.type) &&
        !is_system_class(value.type.code)) {
        // The any needs the id that this entry has for the enumeration; a value from a field may come with
        // the id of another entry.
        emit(known ? value : *settle(const_cast<expression*>(&value), value.type));
        return convert_any(value.type);
    }
    if (known && (known->is_null || !wanted.is_array)) return emit_literal(*known, wanted);
    if (wanted.is(type_double) && is_number(value.type.code))
        if (const literal* number = constant_of(scope_, value)) return emit_literal(*number, wanted);
    if (value.kind == expression_kind::list && wanted.is_array) return emit_list(as<list_use>(value), wanted);
    return convert(emit(value), value.type, wanted);
}

void script_compiler::emit_owned(const expression& value, const value_type& wanted) {
    holding held = emit_as(value, wanted);
    // A value that becomes an any keeps its own type.
    copy(held, wanted.is(type_any) && value.type.code != type_void ? value.type : wanted);
}

holding script_compiler::emit_literal(const literal& given, const value_type& wanted) {
    if (given.is_null) {
        code_.emit(op_push_null, {wanted.code == type_void ? std::uint16_t{type_any} : wanted.code});
        return holding::plain;
    }
    const literal* value = wanted.code == type_void ? &given : turned_into(unit_, given, wanted);
    if (!value) {
        has_failed_ = true;
        return holding::plain;
    }
    auto low = static_cast<std::uint16_t>(value->bits);
    auto wide = static_cast<std::uint32_t>(value->bits);
    switch (value->type.code) {
        case type_int: code_.emit(op_push_const_int, {low}); break;
        case type_uint: code_.emit(op_push_const_uint, {low}); break;
        case type_byte: code_.emit(op_push_const_byte, {low}); break;
        case type_boolean: code_.emit(op_push_const_bool, {low}); break;
        case type_long: code_.emit_wide(op_push_const_long, wide); break;
        case type_ulong: code_.emit_wide(op_push_const_ulong, wide); break;
        case type_real: code_.emit_wide(op_push_const_float, wide); break;
        default:
            if (!is_class_type(value->type.code)) return emit_pooled(*value);
            code_.emit(op_push_const_enum, {low, value->type.code});
            break;
    }
    return holding::plain;
}

// What has no room in the code lies in the pool of constants.
holding script_compiler::emit_pooled(const literal& value) {
    switch (value.type.code) {
        case type_double:
            code_.emit_wide(op_push_const_double, keep_constant(&value.bits, sizeof value.bits));
            break;
        case type_longlong:
        case type_longptr:
            code_.emit_wide(op_push_const_longlong, keep_constant(&value.bits, sizeof value.bits));
            if (value.type.code == type_longptr) code_.emit(op_cnv_longlong_to_longptr, {top});
            break;
        case type_decimal:
            code_.emit_wide(op_push_const_dec, keep_constant(value.cell, sizeof(shr_dec)));
            break;
        case type_string:
            code_.emit_wide(op_push_const_string, keep_text(value.text()));
            return holding::constant;
        case type_char: {
            auto unit = static_cast<char16_t>(value.bits);
            code_.emit_wide(op_push_const_string, keep_text(unit_.memory.keep({&unit, unit != 0})));
            code_.emit(op_cnv_string_to_char, {top, 0});
            break;
        }
        case type_date:
            code_.emit_wide(op_push_const_date, keep_constant(value.cell, sizeof(shr_datetime)));
            return holding::constant;
        case type_time:
            code_.emit_wide(op_push_const_time, keep_constant(value.cell, sizeof(shr_datetime)));
            return holding::constant;
        case type_datetime:
            code_.emit_wide(op_push_const_date, keep_constant(value.cell, sizeof(shr_datetime)));
            code_.emit(op_copy_const_datetime, {top});
            return holding::owned;
        default: break;  // no other type has literals
    }
    return holding::plain;
}

holding script_compiler::emit_name(const name_use& use) {
    if (use.reader) return emit(*use.reader);
    if (use.place.kind == variable_place::constant) return emit_literal(*use.place.value, use.type);
    if (use.place.kind != variable_place::field) return emit_variable(use.place, use.type);
    emit_object(nullptr, use.levels);
    return emit_field(use.place.index, use.word, use.type);
}

holding script_compiler::emit_variable(const variable_place& place, const value_type& type) {
    const reading& table = place.kind == variable_place::local       ? of_local
                           : place.kind == variable_place::reference ? of_reference
                           : place.kind == variable_place::shared    ? of_shared
                                                                     : of_global;
    code_.emit(table.of(type), {place.index});
    return held_in_variable(type);
}

// Pushes the object. Null means the script's own one, or one that contains it.
void script_compiler::emit_object(const expression* object, std::uint16_t levels) {
    if (object && object->kind != expression_kind::object) {
        emit(*object);
        return;
    }
    if (object) levels = as<object_use>(*object).word == word::parent_ ? as<object_use>(*object).levels : 0;
    if (levels == 0)
        code_.emit(op_push_this);
    else if (levels == 1)
        code_.emit(op_push_parent);
    else
        code_.emit(op_push_nth_parent, {levels});
}

std::uint32_t script_compiler::refer_to_field(const name* word, std::uint16_t field) {
    struct {
        std::uint32_t name;
        std::uint16_t field, spare;
    } reference{keep_text(word->text), field, 0};
    return keep_constant(&reference, sizeof reference);
}

// Replaces the object on the stack by the value of its field.
holding script_compiler::emit_field(std::uint16_t field, const name* word, const value_type& type) {
    code_.emit_wide(op_push_const_ref, refer_to_field(word, field));
    code_.emit(of_field.of(type), {0});
    return held_in_variable(type);
}

// No script may change the array while it is on the stack, so subscripts that may call one are computed
// before.
void script_compiler::settle_subscripts(const item_use& use) {
    for (expression*& each : use.subscripts)
        if (may_call(*each)) each = settle(each, {type_long});
}

// Stores the value in a hidden variable and returns that.
expression* script_compiler::settle(expression* value, const value_type& type) {
    name_use* kept = make_name(value->line, nullptr);
    kept->type = type;
    kept->place = {variable_place::local, false, hidden_local(type)};
    place_form form = emit_place(*kept);
    emit_owned(*value, type);
    emit_assignment(type, value->type, form);
    if (type.is(type_any) || (type.is_object() && family_of(unit_, type.code) == type_family::object))
        holders_.push_back(kept);
    return kept;
}

void script_compiler::let_go(const expression& hidden) {
    place_form form = emit_place(hidden);
    code_.emit(op_push_null, {hidden.type.code});
    emit_assignment(hidden.type, hidden.type, form);
}

void script_compiler::emit_position(const item_use& use) {
    std::span<const ob_array_bound> bounds = use.array->type.bounds;
    bool is_simple = bounds.size() == 1 && bounds[0].lower == 1;
    std::uint32_t stride = 1;
    for (std::size_t i = 0; i < use.subscripts.size(); ++i) {
        emit_as(*use.subscripts[i], {type_long});
        if (has_failed_) return;
        if (bounds.empty()) return code_.emit(op_calc_unbounded_array_bound);
        auto upper = static_cast<std::uint32_t>(bounds[i].upper),
             lower = static_cast<std::uint32_t>(bounds[i].lower);
        if (is_simple) return code_.emit_wide(op_calc_simple_array_bound, upper);
        code_.emit_wide(op_array_bound_info, upper,
                        {static_cast<std::uint16_t>(lower), static_cast<std::uint16_t>(lower >> 16)});
        code_.emit_wide(op_calc_complex_array_bound, stride, {std::uint16_t{i != 0}});
        stride *= upper - lower + 1;
    }
}

holding script_compiler::emit_item(const item_use& use) {
    if (use.reader) return emit(*use.reader);
    // The result of a call can't change meanwhile, as only this expression has it.
    if (use.array->kind != expression_kind::call) settle_subscripts(use);
    emit(*use.array);
    emit_position(use);
    if (!has_failed_) code_.emit(of_item.of(use.type));
    return held_in_variable(use.type);
}

holding script_compiler::emit_sign(const sign_use& use) {
    if (const literal* known = constant_of(scope_, use)) return emit_literal(*known, use.type);
    emit_as(*use.operand, use.type);
    if (use.is_not)
        code_.emit(use.type.is(type_any) ? op_not_any : op_not);
    else
        code_.emit(opcode_for(negations, use.type.code));
    return use.type.is(type_any) ? holding::owned : holding::plain;
}

holding script_compiler::emit_operation(const operation_use& use) {
    if (use.known) return emit_literal(*use.known, use.type);
    if (use.operation == operation::and_ || use.operation == operation::or_) {
        emit(*use.left);
        emit(*use.right);
        bool is_any = use.operands.is(type_any), is_and = use.operation == operation::and_;
        code_.emit(is_any ? (is_and ? op_and_any : op_or_any) : is_and ? op_and : op_or);
        return holding::plain;
    }
    holding left = emit_as(*use.left, use.operands);
    if (left == holding::shared && may_be_changed_by(*use.right, *use.left)) {
        copy(left, use.operands);
        left = holding::owned;
    }
    return emit_result(use, left, emit_as(*use.right, use.operands));
}

// Computes the result of the two topmost values, which have the operation's type already.
holding script_compiler::emit_result(const operation_use& use, holding left, holding right) {
    if (has_failed_) return holding::plain;
    if (use.operation >= operation::equal) return emit_comparison(use, left, right);
    if (use.operands.is(type_string) || use.operands.is(type_blob))
        return emit_concatenation(use, left, right);
    code_.emit(opcode_for(calculations[static_cast<std::size_t>(use.operation)], use.operands.code));
    return use.operands.is(type_any) ? holding::owned : holding::plain;
}

holding script_compiler::emit_comparison(const operation_use& use, holding left, holding right) {
    const comparison* found = use.operands.is_array                 ? &of_arrays
                              : is_enumeration(unit_, use.operands) ? &of_enumerations
                                                                    : &of_objects;
    for (const comparison& each : comparisons)
        if (use.operands.is(each.type)) found = &each;
    opcode code =
        found->codes[static_cast<std::size_t>(use.operation) - static_cast<std::size_t>(operation::equal)];
    std::uint16_t frees_left = left == holding::owned, frees_right = right == holding::owned;
    if (found->frees)
        code_.emit(code, {frees_right, frees_left});
    else
        code_.emit(code);
    return holding::plain;
}

holding script_compiler::emit_concatenation(const operation_use& use, holding left, holding right) {
    code_.emit(use.operands.is(type_string) ? op_cat_string : op_cat_binary);
    bool frees_left = left == holding::owned, frees_right = right == holding::owned;
    code_.emit(frees_left    ? (frees_right ? op_free_free : op_pop_free)
               : frees_right ? op_free_pop
                             : op_pop_pop);
    return holding::owned;
}

holding script_compiler::emit_list(const list_use& use, const value_type& wanted) {
    for (expression* each : use.items) emit_checked(each, wanted.item());
    if (has_failed_) return holding::plain;
    auto flags = flags_of(unit_, wanted.item());
    code_.emit(op_build_unbounded_arraylist,
               {wanted.code, flags, static_cast<std::uint16_t>(use.items.size())});
    return convert_array(holding::owned, {wanted.code, true, wanted.detail}, wanted);
}

holding script_compiler::emit_create(const create_use& use) {
    if (use.class_name) {
        std::uint16_t frees = emit_as(*use.class_name, {type_string}) == holding::owned;
        code_.emit(op_create_using, {frees});
        return holding::plain;
    }
    struct {
        std::uint32_t name;
        std::uint16_t class_id, spare;
    } reference{keep_text(use.of_type.word->text), use.type.code, 0};
    // A descendant may have extended a part of this class, so the part is looked for from the running object.
    bool is_part =
        !use.of_type.outer && ob_get_nested_class(session_, unit_.group, use.type.code) == owner_.id;
    code_.emit_wide(is_part ? op_create : op_create_ext_obj, keep_constant(&reference, sizeof reference));
    return holding::plain;
}

}  // namespace quillon
