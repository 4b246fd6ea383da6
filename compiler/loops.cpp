// Loops. The last value and the step of a `for` loop are computed once, before its first round.
#include "constants.h"
#include "inplace.h"
#include "script.h"
#include "values/convert.h"

namespace quillon {

// The caller's labels are on loops_ only while the body is compiled, so an inner loop lies on top
// of those around it. The entry holds pointers: both labels must live until this returns, and the
// caller places them.
void script_compiler::compile_loop(block body, label& next, label& end) {
    loops_.push_back({&next, &end, attempts_.size()});
    compile(body);
    loops_.pop_back();
}

// Needs the variable analysed before, as it reads its type. Only a bare name of a single number
// can count: a member such as `o.i`, an item, an array or a variable with a reader gets a message
// and false.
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

// `last` and `by` must come from fixed(), because the code of each round emits them again and must
// not compute them again. Only emit_way_down places `next_down`.
struct script_compiler::counting {
    const count_statement& statement;
    expression *last, *by;  // computed once
    label test{}, body{}, next{}, next_down{}, end{};
};

// Leaves the loop when the variable is past `last`.
void script_compiler::emit_count_test(counting& loop, expression* last, bool goes_down) {
    // emit_condition jumps when the condition is false, so this is the relation that keeps the
    // loop going.
    operation relation = goes_down ? operation::greater_equal : operation::less_equal;
    emit_condition(*make_operation(relation, loop.statement.variable, last), loop.end);
}

// Returns the last value from which the variable can take another step without an overflow; null when that
// needs no test.
expression* script_compiler::last_with_next(const counting& loop, bool goes_down) {
    struct range {
        std::uint16_t type;
        std::int64_t least, most;
    };
    constexpr range ranges[] = {{type_byte, 0, UINT8_MAX},   {type_int, INT16_MIN, INT16_MAX},
                                {type_uint, 0, UINT16_MAX},  {type_long, INT32_MIN, INT32_MAX},
                                {type_ulong, 0, UINT32_MAX}, {type_longlong, INT64_MIN, INT64_MAX}};
    const range* limits = std::ranges::find(ranges, loop.statement.variable->type.code, &range::type);
    const literal *known_last = when<literal>(loop.last), *step = when<literal>(loop.by);
    // A type without a range in the table, such as type_double, gets no overflow test.
    if (limits == std::end(ranges)) return nullptr;
    if (known_last && step) {
        // An int counting to 100 by 1 gives 101, which is below 32768, so no test is needed;
        // counting to 32767 gives 32768, and the test stays. The limits become doubles before 1 is
        // added or taken away, which would overflow those of a longlong.
        const double past = number_of(*known_last) + number_of(*step);
        if (past > static_cast<double>(limits->least) - 1 && past < static_cast<double>(limits->most) + 1)
            return nullptr;
    }
    const value_type& type = loop.by->type;
    const auto limit = static_cast<std::uint64_t>(goes_down ? limits->least : limits->most);
    expression* bound = make_literal(unit_, loop.statement.line, type, limit);
    // For an int and a step of 10 the bound is 32767 - 10 = 32757, from where one more step still
    // fits. With a step of -10 it is -32768 + 10 = -32758.
    return fixed(make_operation(operation::subtract, bound, loop.by), type);
}

// Returns the value as it is now: a literal, or a hidden variable.
expression* script_compiler::fixed(expression* value, const value_type& type) {
    // A null constant, or one that can't be turned into the type, goes into a hidden variable like
    // a computed value.
    const literal* known = constant_of(scope_, *value);
    if (known) known = turned_into(unit_, *known, type);
    return known && !known->is_null ? unit_.memory.make<literal>(*known) : settle(value, type);
}

void script_compiler::emit_count_step(counting& loop, expression* last_with_next, bool goes_down) {
    // Must come before the addition: afterwards the variable could have overflowed and seem not to
    // have reached `last`.
    if (last_with_next) emit_count_test(loop, last_with_next, goes_down);
    const value_type& type = loop.statement.variable->type;
    const literal* step = when<literal>(loop.by);
    const in_place& in_place = *find_in_place(type);
    const auto word = static_cast<std::uint16_t>(emit_place(*loop.statement.variable));
    if (step && std::abs(number_of(*step)) == 1) {
        code_.emit(number_of(*step) > 0 ? in_place.increase : in_place.decrease, {word, 0});
    } else {
        convert(emit(*loop.by), loop.by->type, type);
        code_.emit(in_place.add, {word, 0});
    }
}

// If the step is computed at run time, each round tests its sign. The code for counting down stands in front
// of the loop; a step of 0 ends the loop at once.
void script_compiler::emit_way_down(counting& loop, const expression& goes_up) {
    label first;
    expression* zero = make_literal(unit_, loop.statement.line, {type_int}, 0);
    // Stands before the first jump, so that a bound kept in a hidden variable is set whichever way
    // the loop goes.
    expression* last = last_with_next(loop, true);
    emit_condition(goes_up, first);
    code_.jump(op_jump, loop.test);
    // Later rounds enter here and take a step; the first one enters at `first` without it. Both
    // then check that the step is below 0 and the variable not yet below `last`, and join the
    // shared body behind the upward test.
    code_.place(loop.next_down);
    emit_count_step(loop, last, true);
    code_.place(first);
    emit_condition(*make_operation(operation::less, loop.by, zero), loop.end);
    emit_count_test(loop, loop.last, true);
    code_.jump(op_jump, loop.body);
}

// The last value keeps its fraction, and the step its sign, even if the variable has neither.
void script_compiler::compile_count(count_statement& each) {
    label next, end;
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
    counting loop{each, last, fixed(each.step, wide)};
    const literal* step = when<literal>(loop.by);
    if (step && number_of(*step) == 0) fail(each.line, message::step_is_zero);
    const bool goes_down = step && number_of(*step) < 0;
    expression* last_before = last_with_next(loop, goes_down);
    // The last value and the step are settled by now, so they see the variable as it was: with i
    // at 1, `for i = 5 to i + 3` has 4 as its last value and runs no round.
    place_form form = emit_place(*each.variable);
    emit_owned(*each.first, type);
    emit_assignment(type, each.first->type, form);

    expression* zero = make_literal(unit_, each.line, {type_int}, 0);
    const expression* goes_up = step ? nullptr : make_operation(operation::greater, loop.by, zero);
    if (goes_up) emit_way_down(loop, *goes_up);
    code_.place(loop.test);
    emit_count_test(loop, last, goes_down);
    code_.place(loop.body);
    compile_loop(each.body, loop.next, loop.end);
    code_.place(loop.next);
    code_.begin_line(each.line);
    if (goes_up) emit_condition(*goes_up, loop.next_down);
    emit_count_step(loop, last_before, goes_down);
    code_.jump(op_jump, loop.test);
    code_.place(loop.end);
    // The loop's hidden variables are no longer found by name, but their entries stay in the
    // routine's table.
    locals_.resize(known);
}

double script_compiler::number_of(const literal& value) {
    value_record record = record_of(value);
    return is_number(value.type.code) ? ot_get_double_value(session_, &record) : 0;
}

void script_compiler::compile_repetition(repetition_statement& each) {
    label test, end;
    // Also serves as the body's `next` label, so going on to another round tests the condition
    // again.
    code_.place(test);
    const expression* condition = analyse_condition(each.condition);
    if (!is_always_true(*condition)) emit_condition(*condition, end);
    compile_loop(each.body, test, end);
    code_.jump(op_jump, test);
    code_.place(end);
}

}  // namespace quillon
