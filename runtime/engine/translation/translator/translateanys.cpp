// Translating values of type any.
//
// What an any holds is read where it lies. Once its type has been looked at, the rest of the routine uses it
// as a value of that type.
#include "../steps/anysteps.h"
#include "../steps/momentsteps.h"
#include "../steps/objectsteps.h"
#include "../steps/transfersteps.h"
#include "objmgr/prototypes.h"
#include "translator.h"

namespace engine {

namespace {

// The type that the opcode makes of an any; void for other opcodes.
std::uint16_t type_taken(std::uint16_t opcode) {
    switch (opcode) {
        case op_cnv_any_to_int: return type_int;
        case op_cnv_any_to_uint: return type_uint;
        case op_cnv_any_to_byte: return type_byte;
        case op_cnv_any_to_long: return type_long;
        case op_cnv_any_to_ulong: return type_ulong;
        case op_cnv_any_to_longptr: return type_longptr;
        case op_cnv_any_to_longlong: return type_longlong;
        case op_cnv_any_to_float: return type_real;
        case op_cnv_any_to_double: return type_double;
        case op_cnv_any_to_dec: return type_decimal;
        case op_cnv_any_to_bool: return type_boolean;
        case op_cnv_any_to_string: return type_string;
        case op_cnv_any_to_date: return type_date;
        case op_cnv_any_to_time: return type_time;
        case op_cnv_any_to_datetime: return type_datetime;
        default: return type_void;
    }
}

std::uint16_t comparison_of_texts(std::uint16_t opcode) {
    switch (opcode) {
        case op_eq_any: return op_eq_string;
        case op_ne_any: return op_ne_string;
        case op_gt_any: return op_gt_string;
        case op_lt_any: return op_lt_string;
        case op_ge_any: return op_ge_string;
        default: return op_le_string;
    }
}

}  // namespace

bool translator::translate_any(const std::uint16_t* words) {
    if (const std::uint16_t type = type_taken(*words)) return words[1] == 1 && convert_any(type);
    if (const pair_comparison* comparison = find_any_comparison(*words)) {
        if (!is_value(top()) || !is_value(top(2))) return false;
        compare_pair(*comparison, find_text_comparison(comparison_of_texts(*words)));
        return true;
    }
    if (step* const operation = find_any_operation(*words)) {
        if (!is_value(top()) || !is_value(top(2))) return false;
        const bool may_join = *words == op_add_any && may_be_text(top()) && may_be_text(top(2));
        if (may_join && (is_known_text(top()) || is_known_text(top(2))))
            join_anys();
        else if (!may_join || !assign_sum())
            compute_anys(operation);
        return true;
    }
    switch (*words) {
        case op_cnv_any_to_object: return words[1] == 1 && take_object(words[2]);
        case op_assign_any: return assign_any(words);
        case op_incr_any: return count_variable(1);
        case op_decr_any: return count_variable(-1);
        case op_push_null:
            if (words[1] != type_any || !follows(op_assign_any)) return false;
            push_constant(0, type_any, value_word::inline32 | value_flag::null);
            return true;
        default: return false;
    }
}

// Names a value for the step before it. Numbers lie in their slots, with type and flags.
void translator::emit_value(const operand& value) {
    if (value.is != operand_note::number) return emit_text(value);
    emit(nullptr, value.place, text_record);
}

void translator::expect_type(operand& held, std::uint16_t type) {
    emit(expect_held, held.place, type);
    held.type = type;
    held.note = 0;
}

// Turns the any into a value of the type. The exact loop raises the error when that isn't possible.
bool translator::convert_any(std::uint16_t type) {
    operand& held = top();
    if (held.is != operand_note::held && held.is != operand_note::whole) return false;
    if (type == type_string || is_moment(type)) {
        if (held.type != type) expect_type(held, type);
        return true;
    }
    const std::int32_t place = pop().place;
    const held_reading& steps = *find_held_reading(type);
    const bool may_be_null = !steps.plain || !out_.expects_values;
    const auto maker =
        static_cast<std::int32_t>(emit(may_be_null ? steps.nullable : steps.plain, place, 0, next_place()));
    push_number(type, may_be_null, maker, may_be_null ? nullptr : steps.complete);
    return true;
}

bool translator::take_object(std::uint16_t class_id) {
    operand& held = top();
    if (held.is != operand_note::held && held.is != operand_note::whole) return false;
    emit(expect_object, held.place, class_id);
    if (held.is == operand_note::held) held.is = operand_note::record;
    held.type = class_id;
    held.loader = 0;
    held.note = 0;
    return true;
}

// Translates ClassName.
bool translator::call_on_anys(const ob_called_routine& called, std::size_t count) {
    const std::u16string_view name = objmgr::plain_name(called.group, called.prototype());
    if (count != 1 || !is_record(top()) || name != u"classname") return false;
    const std::int32_t place = pop().place;
    emit(name_type, place, 0, next_place());
    push_held(next_place());
    top().type = type_string;
    return true;
}

// Gives two operands their type and flags, for steps that read these. A constant number gets its slot.
void translator::complete_pair() {
    for (std::size_t i = stack_.size() - 2; i < stack_.size(); ++i) {
        need_flags(stack_[i]);
        if (stack_[i].is == operand_note::constant) read(stack_[i], i);
    }
}

void translator::compute_anys(step* run) {
    make_items();
    complete_pair();
    const operand b = pop(), a = pop();
    emit(run, 0, 0, next_place());
    emit_value(a);
    emit_value(b);
    push_whole();
}

// Joins two operands of which one is a text. If the other one is no text, the exact loop raises the error.
void translator::join_anys() {
    for (operand* each : {&top(2), &top()})
        if (!is_known_text(*each)) expect_type(*each, type_string);
    const std::vector<operand> pieces{top(2), top()};
    if (follows(op_cnv_any_to_string) && word_at(next_)[1] == 1) skip();
    if ((follows(op_assign_string) || follows(op_assign_any)) && assign_texts(pieces, 2, word_at(next_)))
        return static_cast<void>(skip());
    make_text(pieces, 2);
    top().type = type_string;
}

// a = a + b, where both may be texts: then a gets the other one behind its own.
bool translator::assign_sum() {
    if (!follows(op_assign_any)) return false;
    complete_pair();
    return assign_texts({top(2), top()}, 2, word_at(next_)) && (skip(), true);
}

bool translator::count_variable(std::int32_t by) {
    if (top().is != operand_note::lvalue || stack_.size() != 1) return false;
    emit(count_any, pop().place, by);
    return true;
}

translator::access translator::any_target(const operand& lvalue, std::uint16_t form) const {
    access to = is_packed(lvalue) ? access{} : target_of(lvalue, form);
    if (to.steps == &steps_of(place_kind::plain_field)) to.steps = &steps_of(place_kind::any_field);
    return to;
}

// Assigns in a statement of its own: the former value may be an object, which ends then.
bool translator::assign_any(const std::uint16_t* words) {
    if (stack_.size() != 2 || words[2] != type_any || !is_value(top())) return false;
    const access to = any_target(top(2), words[1]);
    if (!to.steps) return false;
    const std::int32_t owner = owner_of(top(2));
    begin_assignment(top(2));
    need_flags(top());
    const bool is_number = top().is == operand_note::number || top().is == operand_note::constant;
    if (is_number) {
        emit(to.steps->store_any_number, to, read(top(), 1));
        end_assignment(2, next_);
        return true;
    }
    emit(to.steps->store_any, to, 1);
    emit_value(top());
    out_.instructions.back().c = top().place;
    end_assignment(2, next_);
    emit_behind(pass, owner);
    return true;
}

}  // namespace engine
