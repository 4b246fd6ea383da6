// Statements that give variables their values.
#include "constants.h"
#include "inplace.h"
#include "script.h"
#include "values/convert.h"

namespace quillon {

namespace {

constexpr in_place in_places[] = {
    {type_int, op_addassign_int, op_subassign_int, op_multassign_int, op_incr_int, op_decr_int},
    {type_uint, op_addassign_uint, op_subassign_uint, op_multassign_uint, op_incr_uint, op_decr_uint},
    {type_byte, op_addassign_byte, op_subassign_byte, op_multassign_byte, op_incr_byte, op_decr_byte},
    {type_long, op_addassign_long, op_subassign_long, op_multassign_long, op_incr_long, op_decr_long},
    {type_ulong, op_addassign_ulong, op_subassign_ulong, op_multassign_ulong, op_incr_ulong, op_decr_ulong},
    {type_longptr, op_addassign_longptr, op_subassign_longptr, op_noop, op_incr_longptr, op_decr_longptr},
    {type_longlong, op_addassign_longlong, op_subassign_longlong, op_multassign_longlong, op_incr_longlong,
     op_decr_longlong},
    {type_real, op_addassign_float, op_subassign_float, op_multassign_float, op_incr_float, op_decr_float},
    {type_double, op_addassign_double, op_subassign_double, op_multassign_double, op_incr_double,
     op_decr_double},
    {type_decimal, op_addassign_dec, op_subassign_dec, op_multassign_dec, op_incr_dec, op_decr_dec},
    {type_any, op_noop, op_noop, op_noop, op_incr_any, op_decr_any},
};

// Whether the target is a number in a field of `this`, or in a shared or global variable.
bool is_shared_number(expression* target) {
    const value_type& type = target->type;
    if (!is_number(type.code) || type.is_array || type.is(type_real)) return false;
    if (const auto* member = when<member_use>(target))
        return when<object_use>(member->object) && as<object_use>(*member->object).word == word::this_;
    const auto* variable = when<name_use>(target);
    return variable && !variable->levels && variable->place.kind != variable_place::local;
}

// Whether the operand loses no fraction in the target's type, so that adding in place is exact.
bool converts_exactly(const value_type& from, const value_type& to) {
    if (from.is_array || !is_number(from.code)) return false;
    if (is_whole_number(from.code) || from.code == to.code) return true;
    return to.code == type_double || to.code == type_decimal;
}

}  // namespace

const in_place* find_in_place(const value_type& type) {
    for (const in_place& each : in_places)
        if (type.is(each.type)) return &each;
    return nullptr;
}

void script_compiler::compile_declaration(declaration_statement& each) {
    for (const variable& source : each.variables) {
        value_type type = type_of(scope_, source);
        if (type.code == type_void) {
            has_failed_ = true;
            continue;
        }
        if (source.is_constant) {
            declare_constant(source, type);
            continue;
        }
        // The variable is not known within its own initial value.
        if (source.initial) analyse_as(source.initial, type);
        const local* made = declare_local(source.line, source.word, type);
        if (!made || !source.initial) continue;
        code_.emit(op_push_local_var_lv, {made->place.index});
        emit_owned(*source.initial, type);
        emit_assignment(type, source.initial->type, place_form::variable);
    }
}

void script_compiler::compile_assignment(assignment_statement& each) {
    value_type type = analyse(each.target);
    if (each.target->type.code == type_void) return fail(each.line, message::no_value_here);
    if (call_use* writer = writer_of(each)) {
        analyse(writer);
        emit(*writer);
        return code_.emit(op_lvalue_expr);
    }
    if (!check_changeable(*each.target)) return;
    if (each.is_compound) return change(*each.target, each.operation, each.value);
    analyse_as(each.value, type);
    expression* rest = appended_to(each.target, each.value);
    if (rest && may_call(*rest) && !may_be_changed_by(*rest, *each.target))
        change(*each.target, operation::add, rest);
    else
        assign(*each.target, each.value);
}

void script_compiler::assign(expression& target, expression* value) {
    const value_type& type = target.type;
    value = settle_before(target, value, type);
    place_form form = emit_place(target);
    emit_owned(*value, type);
    emit_assignment(type, value->type, form);
}

// Returns a + b for `s = s + a + b` with a text s; null for anything else. Appending that spares a copy of s,
// which a loop would make longer and longer.
expression* script_compiler::appended_to(expression* target, expression* value) {
    const auto* variable = when<name_use>(target);
    const auto* sum = when<operation_use>(value);
    if (has_failed_ || !variable || variable->reader || !target->type.is(type_string) || !sum ||
        sum->operation != operation::add || !sum->operands.is(type_string) ||
        !sum->right->type.is(type_string))
        return nullptr;
    if (const auto* first = when<name_use>(sum->left))
        return first->word == variable->word && first->outer == variable->outer ? sum->right : nullptr;
    expression* before = appended_to(target, sum->left);
    if (!before) return nullptr;
    auto* rest = unit_.memory.make<operation_use>(*sum);
    rest->left = before;
    return rest;
}

// If a function get_NAME reads the target, makes the call of set_NAME, which writes it; else returns null.
call_use* script_compiler::writer_of(const assignment_statement& each) {
    call_use* reader = reader_behind(each.target);
    if (!reader) return nullptr;
    if (each.is_compound && reader->sought) settle_parts(*reader);
    auto* writer = unit_.memory.make<call_use>(*reader);
    writer->word = unit_.names.find(u"s" + std::u16string(reader->word->text.substr(1)));
    expression* value = each.value;
    if (each.is_compound) value = make_operation(each.operation, reader, each.value);
    std::vector<expression*> arguments(reader->arguments.begin(), reader->arguments.end());
    arguments.push_back(value);
    writer->arguments = unit_.memory.keep(arguments);
    return writer;
}

// Whether `a += b` is compiled as `a = a + b`, which is mostly faster. The exceptions use an opcode that
// changes the target in place: numbers in local variables, which is faster; targets that could be another
// place the second time; type `real`, which only then reports an overflow; and texts to which the result of a
// function is appended, which need not be copied then.
bool script_compiler::is_assigned_anew(const expression& target, const expression* value,
                                       bool has_opcode) const {
    bool is_local =
        target.kind == expression_kind::name && as<name_use>(target).place.kind == variable_place::local;
    const bool is_disturbed =
        value && (is_number(target.type.code) ? may_change_variables(*value) : may_call(*value));
    return !(is_local && has_opcode) && !target.type.is(type_real) && !may_call(target) &&
           !asks_for_bound(target) && !is_disturbed;
}

// Compiles `a += b` and the like: as `a = a + b` when is_assigned_anew() says so; otherwise an opcode changes
// a number in place, or the value is read from the target's place, computed and stored there.
void script_compiler::change(expression& target, operation operation, expression* operand) {
    value_type type = target.type;
    const in_place* found = find_in_place(type);
    opcode code = !found                             ? op_noop
                  : operation == operation::add      ? found->add
                  : operation == operation::subtract ? found->subtract
                  : operation == operation::multiply ? found->multiply
                                                     : op_noop;
    operation_use* use = make_operation(operation, &target, operand);
    check_conversion(*use, type);
    if (has_failed_) return;
    bool is_exact = code != op_noop && converts_exactly(operand->type, type);
    if (is_assigned_anew(target, operand, is_exact)) return assign(target, use);
    if (!is_exact && is_shared_number(&target)) {
        use->right = settle(operand, use->operands);
        return assign(target, use);
    }
    // The operand keeps all its decimal places: only the result is rounded to those of the target.
    const value_type computed =
        is_exact && !is_whole_number(type.code) ? value_type{type.code} : use->operands;
    expression* value = settle_before(target, operand, computed);
    place_form form = emit_place(target);
    if (is_exact) {
        convert(emit_as(*value, computed), computed, type);
        return code_.emit(code, {static_cast<std::uint16_t>(form), 0});
    }
    holding right = emit_as(*value, use->operands);
    code_.emit(op_dup_stacked_lvalue, {0});
    constexpr std::uint16_t below_top = 2;
    holding left = convert(held_in_variable(type), type, use->operands, below_top);
    emit_result(*use, left, right);
    convert(holding::owned, use->type, type);
    emit_assignment(type, use->type, form);
}

void script_compiler::compile_step(step_statement& each) {
    value_type type = analyse(each.target);
    if (type.code == type_void) return fail(each.line, message::no_value_here);
    const in_place* found = find_in_place(type);
    if (!found)
        return fail(each.line, message::no_sign, {each.is_up ? u"\"++\"" : u"\"--\"", text_of(unit_, type)});
    const call_use* reader = reader_behind(each.target);
    const bool is_sought = reader && reader->sought;
    // A value in an `any` keeps its type only if it is changed in place.
    if (is_sought || (!type.is(type_any) && is_assigned_anew(*each.target, nullptr, is_number(type.code)))) {
        auto* made = unit_.memory.make<assignment_statement>();
        made->line = each.line;
        made->target = each.target;
        made->value = make_literal(unit_, each.line, {type_int}, 1);
        made->is_compound = true;
        made->operation = each.is_up ? operation::add : operation::subtract;
        return compile_assignment(*made);
    }
    if (!check_changeable(*each.target)) return;
    auto form = static_cast<std::uint16_t>(emit_place(*each.target));
    code_.emit(each.is_up ? found->increase : found->decrease, {form, 0});
}

// Makes an operation and analyses it, so that its type is known.
operation_use* script_compiler::make_operation(operation operation, expression* left, expression* right) {
    auto* made = make_expression<operation_use>(unit_.memory, std::max(left->line, right->line));
    made->operation = operation;
    made->left = left;
    made->right = right;
    analyse(made);
    return made;
}

}  // namespace quillon
