// Places that values go to: variables, fields and items, and references to them for routines that change what
// they are given.
#include "script.h"

namespace quillon {

namespace {

opcode store_opcode(const value_type& type) {
    if (type.is_array) return op_assign_array;
    switch (type.code) {
        case type_int:
        case type_boolean:
        case type_char: return op_assign_int;
        case type_uint: return op_assign_uint;
        case type_byte: return op_assign_byte;
        case type_long: return op_assign_long;
        case type_ulong: return op_assign_ulong;
        case type_longptr: return op_assign_longptr;
        case type_longlong: return op_assign_longlong;
        case type_real: return op_assign_float;
        case type_double: return op_assign_double;
        case type_decimal: return op_assign_dec;
        case type_blob: return op_assign_blob;
        case type_string: return op_assign_string;
        case type_date:
        case type_time:
        case type_datetime: return op_assign_time;
        default: return op_assign_obinst;
    }
}

// Opcodes that push the address of a variable, or a new packet that refers to it.
struct pushes {
    opcode address, packet;
};
pushes pushes_of(enum variable_place::kind kind) {
    switch (kind) {
        case variable_place::local: return {op_push_local_var_lv, op_push_local_var_rp};
        case variable_place::shared: return {op_push_shared_var_lv, op_push_shared_var_rp};
        case variable_place::global: return {op_push_shared_globref_lv, op_push_shared_globref_rp};
        // A `ref` parameter has the packet that the caller gave.
        default: return {op_push_local_argref_lv, op_push_local_argref_rp};
    }
}

// Returns the array of an item, or the object of a member; null for others.
const expression* container_of(const expression& value) {
    return value.kind == expression_kind::item     ? as<item_use>(value).array
           : value.kind == expression_kind::member ? as<member_use>(value).object
                                                   : nullptr;
}

auto names(const name* variable) {
    return [variable](const expression& part) {
        return part.kind == expression_kind::name && as<name_use>(part).word == variable;
    };
}

// Whether a call within the value gets the variable or a copy of it.
bool is_shown(const expression& value, const name* variable) {
    return any_part(value, [variable](const expression& part) {
        return part.kind == expression_kind::call && any_part(part, names(variable));
    });
}

// Whether a call within the value may change the variable.
bool hands_over(const expression& value, const name* variable) {
    const auto names_it = names(variable);
    return any_part(value, [&](const expression& part) {
        if (part.kind != expression_kind::call) return false;
        const auto& use = as<call_use>(part);
        if (!use.target || (use.object && any_part(*use.object, names_it))) return any_part(part, names_it);
        const auto& parameters = use.target->parameters;
        for (std::size_t i = 0; i < std::min(use.arguments.size(), parameters.size()); ++i)
            if (parameters[i].mode == pass_reference && any_part(*use.arguments[i], names_it)) return true;
        return false;
    });
}

}  // namespace

// Pushes what contains the place. An array of structures grows up to an item whose field is written.
void script_compiler::emit_container(const expression& value) {
    if (has_failed_) return;
    if (value.kind == expression_kind::item && is_structure(unit_, value.type)) {
        const auto& use = as<item_use>(value);
        settle_subscripts(use);
        emit_container(*use.array);
        emit_position(use);
        return code_.emit(op_index);
    }
    if (value.kind == expression_kind::member && is_variable(value) &&
        (value.type.is_array || is_structure(unit_, value.type))) {
        const auto& use = as<member_use>(value);
        emit_container(*use.object);
        emit_field(use.place.index, use.word, use.type);
        return;
    }
    emit(value);
}

// Pushes the object of a field and the field's name. False when the target is no field.
bool script_compiler::emit_field_place(const expression& target) {
    const name* word;
    std::uint16_t field;
    if (target.kind == expression_kind::member) {
        const auto& use = as<member_use>(target);
        emit_container(*use.object);
        word = use.word;
        field = use.place.index;
    } else if (target.kind == expression_kind::name &&
               as<name_use>(target).place.kind == variable_place::field) {
        const auto& use = as<name_use>(target);
        emit_object(nullptr, use.levels);
        word = use.word;
        field = use.place.index;
    } else {
        return false;
    }
    code_.emit_wide(op_push_const_ref, refer_to_field(word, field));
    return true;
}

script_compiler::place_form script_compiler::emit_place(const expression& target, bool refers) {
    if (has_failed_) return place_form::variable;
    if (target.kind == expression_kind::item) {
        const auto& use = as<item_use>(target);
        settle_subscripts(use);
        const bool is_field = emit_field_place(*use.array);
        if (!is_field) emit(*use.array);
        emit_position(use);
        code_.emit(is_field ? op_dot_fld_update_index_rp : refers ? op_index_rp : op_index_lv);
        return is_field ? place_form::packet : place_form::variable;
    }
    constexpr std::uint16_t with_update = 2;
    if (emit_field_place(target)) {
        code_.emit(op_dot_lv, {with_update});
        return place_form::packet;
    }
    const variable_place& place = as<name_use>(target).place;
    const auto [address, packet] = pushes_of(place.kind);
    code_.emit(refers ? packet : address, {place.index});
    return place.kind == variable_place::reference ? place_form::kept_packet : place_form::variable;
}

// Assigns the value on the stack to the place below it. The value must have the type already.
void script_compiler::emit_assignment(const value_type& target, const value_type& value, place_form form) {
    if (has_failed_) return;
    auto word = static_cast<std::uint16_t>(form);
    if (target.is(type_any)) return code_.emit(op_assign_any, {word, type_any});
    if (is_enumeration(unit_, target)) return code_.emit(op_assign_enum, {word});
    code_.emit(needs_class_check(value, target) ? op_assign_ancestor : store_opcode(target), {word});
}

bool script_compiler::needs_class_check(const value_type& value, const value_type& wanted) const {
    return wanted.is_object() && is_class_type(value.code) &&
           relation_of(unit_, value.code, wanted.code) == object_relation::may_fit;
}

// Like emit_owned, but checks the class of an object. Only an assignment does that, so the object passes
// through a hidden variable, which is set to null at once.
void script_compiler::emit_checked(expression* value, const value_type& wanted) {
    if (!needs_class_check(value->type, wanted)) return emit_owned(*value, wanted);
    const expression& kept = *settle(value, wanted);
    emit_owned(kept, wanted);
    let_go(kept);
    std::erase(holders_, &kept);
}

// Whether computing the value could notice that the target's array has grown, or could free what contains the
// target. An item of an object's field can't be freed so: it is found again when it is written.
bool script_compiler::is_endangered(const expression& target, const expression& value) const {
    const expression* item = &target;
    while (item && item->kind != expression_kind::item) item = container_of(*item);
    if (item && asks_for_bound(value)) return true;
    const expression* whole = &target;
    bool is_in_structure = false;
    for (const expression* next; (next = container_of(*whole)); whole = next) {
        bool is_structured = next->kind != expression_kind::object && is_structure(unit_, next->type);
        if (!is_structured && !next->type.is_array) break;
        is_in_structure = is_in_structure || is_structured;
    }
    if (whole == &target || !may_change_variables(value)) return false;
    const name_use* variable = whole->kind == expression_kind::name ? &as<name_use>(*whole) : nullptr;
    const bool is_local = variable && variable->place.kind == variable_place::local;
    // A script that the value calls could notice that the array has grown for the target. But an item that
    // the value itself reads must exist by then.
    if (item && (!is_local || is_shown(value, variable->word))) {
        const expression& array = *as<item_use>(*item).array;
        if (array.type.bounds.empty() && !reads_item_of(array, value)) return true;
    }
    if (!variable || variable->place.kind == variable_place::field) return is_in_structure;
    return !is_local || hands_over(value, variable->word);
}

// Whether computing `later` could change a value that was not copied. A variable of the script's own changes
// only when it is passed by reference.
bool script_compiler::may_be_changed_by(const expression& later, const expression& value) {
    if (!may_change_variables(later)) return false;
    if (!is_variable(value)) return true;
    const auto [place, word] = place_in(value);
    // The result of a function is in no variable.
    return !place || place->kind != variable_place::local || place->is_read_only || hands_over(later, word);
}

// Computes all subscripts on the way to the target, from the left.
void script_compiler::settle_all_subscripts(const expression& target) {
    if (const expression* container = container_of(target)) settle_all_subscripts(*container);
    if (target.kind != expression_kind::item) return;
    for (expression*& each : as<item_use>(target).subscripts)
        if (each->kind != expression_kind::literal) each = settle(each, {type_long});
}

// If the value reads items of the target's array, makes the target's item before the value is computed, which
// may read it. A value that asks for the array's bounds sees those from before.
void script_compiler::make_item(const expression& target, const expression& value) {
    if (target.kind != expression_kind::item || asks_for_bound(value)) return;
    const expression& array = *as<item_use>(target).array;
    if (array.kind != expression_kind::name || as<name_use>(array).place.kind == variable_place::field ||
        !array.type.bounds.empty() || !reads_item_of(array, value))
        return;
    emit_place(target);
    code_.emit(op_lvalue_expr);
}

// Computes an endangered value before the target's place, but after its subscripts.
expression* script_compiler::settle_before(const expression& target, expression* value,
                                           const value_type& type) {
    if (!is_endangered(target, *value)) return value;
    settle_all_subscripts(target);
    make_item(target, *value);
    return settle(value, type);
}

}  // namespace quillon
