// Loops. What a counting one compares with and adds is computed once, before its first round.
#include "constants.h"
#include "inplace.h"
#include "script.h"
#include "values/convert.h"

namespace quillon {

void script_compiler::compile_loop(block body, label& next, label& end) {
    loops_.push_back({&next, &end, attempts_.size()});
    compile(body);
    loops_.pop_back();
}

bool script_compiler::can_count(const count_statement& each) {
    const auto* variable = when<name_use>(each.variable);
    const value_type& type = each.variable->type;
    if (type.code == type_void) {
        fail(each.line, message::no_value_here);
    } else if (!variable || !is_number(type.code) || type.is_array || variable->reader) {
        fail(each.line, message::loop_variable);
    } else {
        return check_changeable(*each.variable);
    }
    return false;
}

// Leaves the loop when the variable is past the last value.
void script_compiler::emit_count_test(const count_statement& each, expression* last, bool goes_down,
                                      label& end) {
    operation relation = goes_down ? operation::greater_equal : operation::less_equal;
    emit_condition(*make_operation(relation, each.variable, last), end);
}

// The loop ends, too, where the next step would wrap around. With 32 bits or more and a computed last value
// or step that is the script's own care: the test would slow down every loop.
void script_compiler::emit_limit_test(const count_statement& each, expression* last, expression* by,
                                      label& end) {
    struct range {
        std::uint16_t type;
        std::int64_t least, most;
    };
    constexpr range ranges[] = {{type_byte, 0, UINT8_MAX},   {type_int, INT16_MIN, INT16_MAX},
                                {type_uint, 0, UINT16_MAX},  {type_long, INT32_MIN, INT32_MAX},
                                {type_ulong, 0, UINT32_MAX}, {type_longlong, INT64_MIN, INT64_MAX}};
    const range* limits = std::ranges::find(ranges, each.variable->type.code, &range::type);
    const literal *known_last = when<literal>(last), *step = when<literal>(by);
    if (limits == std::end(ranges)) return;
    const bool is_wide = limits->type == type_long || limits->type == type_longlong;
    if (is_wide && !(known_last && step)) return;
    if (known_last && step) {
        const double past = number_of(*known_last) + number_of(*step);
        if (past > static_cast<double>(limits->least) - 1 && past < static_cast<double>(limits->most) + 1)
            return;
    }
    auto test = [&](operation relation, std::int64_t limit) {
        auto* bound = make_literal(unit_, each.line, by->type, static_cast<std::uint64_t>(limit));
        expression* room = make_operation(operation::subtract, bound, by);
        emit_condition(*make_operation(relation, each.variable, step ? fixed(room, by->type) : room), end);
    };
    if (!step || number_of(*step) > 0) test(operation::less_equal, limits->most);
    if (!step || number_of(*step) < 0) test(operation::greater_equal, limits->least);
}

// The value as it is now: a literal, or a hidden variable.
expression* script_compiler::fixed(expression* value, const value_type& type) {
    const literal* known = constant_of(scope_, *value);
    if (known) known = turned_into(unit_, *known, type);
    return known && !known->is_null ? unit_.memory.make<literal>(*known) : settle(value, type);
}

void script_compiler::emit_count_step(const count_statement& each, expression& by, const value_type& wide) {
    const value_type& type = each.variable->type;
    const literal* step = when<literal>(&by);
    const in_place& in_place = *find_in_place(type);
    const auto word = static_cast<std::uint16_t>(emit_place(*each.variable));
    if (step && std::abs(number_of(*step)) == 1) {
        code_.emit(number_of(*step) > 0 ? in_place.increase : in_place.decrease, {word, 0});
    } else {
        convert(emit(by), wide, type);
        code_.emit(in_place.add, {word, 0});
    }
}

// The last value and the step are computed once. The last value keeps its fraction, and the step its sign.
void script_compiler::compile_count(count_statement& each) {
    label test, next, end;
    value_type type = analyse(each.variable);
    if (!can_count(each)) return compile_loop(each.body, next, end);
    value_type wide = common_type(unit_, type, type);
    if (!each.step) each.step = make_literal(unit_, each.line, {type_int}, 1);
    analyse_as(each.first, type);
    analyse_as(each.last, type);
    analyse_as(each.step, wide);
    std::size_t known = locals_.size();
    bool is_numeric = is_number(each.last->type.code) && !each.last->type.is_array;
    expression* last = fixed(each.last, is_numeric ? common_type(unit_, type, each.last->type) : wide);
    expression* by = fixed(each.step, wide);
    const literal* step = when<literal>(by);
    double known_step = step ? number_of(*step) : 1;
    if (known_step == 0) fail(each.line, message::step_is_zero);
    place_form form = emit_place(*each.variable);
    emit_owned(*each.first, type);
    emit_assignment(type, each.first->type, form);

    code_.place(test);
    // Which way a computed step goes is seen in each round; one of 0 ends the loop at once.
    label body, down;
    expression* zero = make_literal(unit_, each.line, {type_int}, 0);
    if (!step) emit_condition(*make_operation(operation::greater, by, zero), down);
    emit_count_test(each, last, known_step < 0, end);
    code_.place(body);
    compile_loop(each.body, next, end);
    code_.place(next);
    code_.begin_line(each.line);
    emit_limit_test(each, last, by, end);
    emit_count_step(each, *by, wide);
    code_.jump(op_jump, test);
    if (!step) {
        code_.place(down);
        emit_condition(*make_operation(operation::less, by, zero), end);
        emit_count_test(each, last, true, end);
        code_.jump(op_jump, body);
    }
    code_.place(end);
    locals_.resize(known);
}

double script_compiler::number_of(const literal& value) {
    value_record record = record_of(value);
    return is_number(value.type.code) ? ot_get_double_value(session_, &record) : 0;
}

void script_compiler::compile_repetition(repetition_statement& each) {
    label test, end;
    code_.place(test);
    const expression* condition = analyse_condition(each.condition);
    if (!is_always_true(*condition)) emit_condition(*condition, end);
    compile_loop(each.body, test, end);
    code_.jump(op_jump, test);
    code_.place(end);
}

}  // namespace quillon
