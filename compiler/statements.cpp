#include "constants.h"
#include "convert.h"
#include "script.h"

namespace quillon {

namespace {

// Adding to a variable in place.
struct in_place {
    std::uint16_t type;
    opcode add, subtract, multiply, increase, decrease;
};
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

const in_place* find_in_place(const value_type& type) {
    for (const in_place& each : in_places)
        if (type.is(each.type)) return &each;
    return nullptr;
}

// Whether adding in place gives what the sum would: a fraction is lost only afterwards.
bool converts_exactly(const value_type& from, const value_type& to) {
    if (from.is_array || !is_number(from.code)) return false;
    if (is_whole_number(from.code) || from.code == to.code) return true;
    return to.code == type_double || to.code == type_decimal;
}

// Whether the body of a loop has an `exit` of its own.
bool has_exit(block body) {
    auto any_has = [](const auto& parts) {
        return std::any_of(parts.begin(), parts.end(), [](const auto& part) { return has_exit(part.body); });
    };
    for (const statement* each = body; each; each = each->next) {
        bool found = false;
        if (each->kind == statement_kind::leave) found = !static_cast<const leave_statement*>(each)->goes_on;
        if (each->kind == statement_kind::choice)
            found = any_has(static_cast<const choice_statement*>(each)->branches);
        if (each->kind == statement_kind::selection)
            found = any_has(static_cast<const selection_statement*>(each)->branches);
        if (each->kind == statement_kind::attempt) {
            const auto* attempt = static_cast<const attempt_statement*>(each);
            found = has_exit(attempt->body) || any_has(attempt->clauses);
        }
        if (found) return true;
    }
    return false;
}

bool is_always_true(const expression& condition) {
    return condition.kind == expression_kind::literal && as<literal>(condition).bits == 1;
}

// Whether the end of a block is never reached.
bool always_leaves(block body) {
    const statement* last = body;
    while (last && last->next) last = last->next;
    if (!last) return false;
    if (last->kind == statement_kind::result || last->kind == statement_kind::raise ||
        last->kind == statement_kind::halt)
        return true;
    if (last->kind == statement_kind::choice) {
        auto branches = static_cast<const choice_statement*>(last)->branches;
        return !branches.back().condition &&
               std::all_of(branches.begin(), branches.end(),
                           [](const choice_branch& each) { return always_leaves(each.body); });
    }
    if (last->kind == statement_kind::selection) {
        auto branches = static_cast<const selection_statement*>(last)->branches;
        return !branches.empty() && branches.back().values.empty() &&
               std::all_of(branches.begin(), branches.end(),
                           [](const selection_branch& each) { return always_leaves(each.body); });
    }
    if (last->kind == statement_kind::attempt) {
        const auto* attempt = static_cast<const attempt_statement*>(last);
        return always_leaves(attempt->body) &&
               std::all_of(attempt->clauses.begin(), attempt->clauses.end(),
                           [](const catch_clause& each) { return always_leaves(each.body); });
    }
    // A loop without a condition ends with a result or never.
    if (last->kind != statement_kind::repetition) return false;
    const auto* loop = static_cast<const repetition_statement*>(last);
    return is_always_true(*loop->condition) && !has_exit(loop->body);
}

}  // namespace

void script_compiler::run() {
    std::uint32_t inherited;
    routine_ = ob_fetch_routine(owner_.record, script_.routine_id, &inherited);
    if (!routine_) return fail(script_.source->line, message::entry_too_large);
    std::size_t told = unit_.errors.all().size();
    declare_parameters();
    compile(script_.source->body);
    bool needs_result = script_.result.code != type_void && !script_.source->is_event;
    if (needs_result && !always_leaves(script_.source->body))
        fail(script_.source->end_line, message::result_missing, {text_of(unit_, script_.result)});
    code_.begin_line(script_.source->end_line);
    if (script_.source->is_event && !always_leaves(script_.source->body)) emit_null_result();
    code_.emit(op_return);
    if (!has_failed_ && code_.is_too_long()) fail(script_.source->line, message::script_too_long);
    if (has_failed_ && unit_.errors.all().size() == told) fail(script_.source->line, message::code_not_sound);
    if (!has_failed_ && !code_.store(unit_.group->subpool, routine_->pcode))
        fail(script_.source->line, message::entry_too_large);
}

bool script_compiler::evaluate(expression* value, ob_routine* running, ob_pcode_blk* block) {
    if (running) know_locals(running->locals);
    if (analyse(value).code == type_void && !has_failed_) fail(value->line, message::no_value_here);
    emit_owned(*value, value->type);
    return !has_failed_ && !code_.is_too_long() && code_.store(session_->record_subpool, block);
}

// What a block declares is known up to its end.
void script_compiler::compile(block body) {
    std::size_t known = locals_.size();
    for (statement* each = body; each; each = each->next) {
        code_.begin_line(each->line);
        const std::size_t held = holders_.size();
        compile(*each);
        for (; holders_.size() > held; holders_.pop_back()) let_go(*holders_.back());
    }
    locals_.resize(known);
}

void script_compiler::compile(statement& each) {
    switch (each.kind) {
        case statement_kind::declaration:
            return compile_declaration(static_cast<declaration_statement&>(each));
        case statement_kind::assignment: return compile_assignment(static_cast<assignment_statement&>(each));
        case statement_kind::step: return compile_step(static_cast<step_statement&>(each));
        case statement_kind::evaluation: {
            expression* value = static_cast<evaluation_statement&>(each).value;
            analyse(value);
            emit(*value);
            return code_.emit(op_lvalue_expr);
        }
        case statement_kind::choice: return compile_choice(static_cast<choice_statement&>(each));
        case statement_kind::count: return compile_count(static_cast<count_statement&>(each));
        case statement_kind::repetition: return compile_repetition(static_cast<repetition_statement&>(each));
        case statement_kind::selection: return compile_selection(static_cast<selection_statement&>(each));
        case statement_kind::leave: return compile_leave(static_cast<leave_statement&>(each));
        case statement_kind::result: return compile_result(static_cast<result_statement&>(each));
        case statement_kind::attempt: return compile_attempt(static_cast<attempt_statement&>(each));
        case statement_kind::raise: {
            expression* thrown = static_cast<raise_statement&>(each).exception;
            value_type type = analyse(thrown);
            if (!type.is_object() || family_of(unit_, type.code) != type_family::object)
                fail(each.line, message::throw_needs_exception, {text_of(unit_, type)});
            emit(*thrown);
            return code_.emit(op_throw_exception);
        }
        case statement_kind::halt:
            return code_.emit(op_halt, {std::uint16_t{!static_cast<halt_statement&>(each).closes}});
        case statement_kind::destruction: {
            expression* object = static_cast<destruction_statement&>(each).object;
            value_type type = analyse(object);
            if (!type.is_object() || family_of(unit_, type.code) != type_family::object)
                fail(each.line, message::not_an_object, {text_of(unit_, type)});
            emit(*object);
            return code_.emit(op_destroy);
        }
        case statement_kind::sql: return compile_sql(static_cast<sql_statement&>(each));
    }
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
        // The name is not known in its own value.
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
    if (each.is_compound) return compile_compound(each);
    analyse_as(each.value, type);
    if (expression* rest = appended_to(each.target, each.value);
        rest && may_call(*rest) && !may_change_locals(*rest)) {
        each.operation = operation::add;
        each.value = rest;
        return compile_compound(each);
    }
    each.value = settle_before(*each.target, each.value, type);
    place_form form = emit_place(*each.target);
    emit_owned(*each.value, type);
    emit_assignment(type, each.value->type, form);
}

// For s + a + b, where the target is the local text s: a + b. Null for anything else. Computing that first
// spares a copy of s, which a loop would make longer and longer.
expression* script_compiler::appended_to(expression* target, expression* value) {
    const auto* variable = when<name_use>(target);
    const auto* sum = when<operation_use>(value);
    if (has_failed_ || !variable || variable->place.kind != variable_place::local ||
        !target->type.is(type_string) || !sum || sum->operation != operation::add ||
        !sum->operands.is(type_string) || !sum->right->type.is(type_string))
        return nullptr;
    if (const auto* first = when<name_use>(sum->left))
        return first->place.kind == variable_place::local && first->place.index == variable->place.index &&
                       !first->reader
                   ? sum->right
                   : nullptr;
    expression* before = appended_to(target, sum->left);
    if (!before) return nullptr;
    auto* rest = unit_.memory.make<operation_use>(*sum);
    rest->left = before;
    return rest;
}

// A field that is read by a function is written by one, too: set_NAME.
call_use* script_compiler::writer_of(const assignment_statement& each) {
    const call_use* reader = reader_behind(each.target);
    if (!reader) return nullptr;
    auto* writer = unit_.memory.make<call_use>(*reader);
    writer->word = unit_.names.find(u"s" + std::u16string(reader->word->text.substr(1)));
    expression* value = each.value;
    if (each.is_compound) {
        value = make_operation(each.operation, const_cast<call_use*>(reader), each.value);
    }
    writer->arguments = unit_.memory.keep(std::vector<expression*>{value});
    return writer;
}

// Whether to read the target, compute and assign, as if it were written so. That runs fastest, except for
// numbers in variables of the script. The target must give the same place both times. Only in place does a
// `real` tell that it overflows.
bool script_compiler::is_assigned_anew(const expression& target, const expression* value) const {
    bool is_local =
        target.kind == expression_kind::name && as<name_use>(target).place.kind == variable_place::local;
    return !(is_local && is_number(target.type.code)) && !target.type.is(type_real) && !may_call(target) &&
           !asks_for_bound(target) && !(value && may_call(*value));
}

// Numbers are changed in place. For other values the target's present one is read from its place.
void script_compiler::compile_compound(assignment_statement& each) {
    value_type type = each.target->type;
    const in_place* found = find_in_place(type);
    opcode code = !found                                  ? op_noop
                  : each.operation == operation::add      ? found->add
                  : each.operation == operation::subtract ? found->subtract
                  : each.operation == operation::multiply ? found->multiply
                                                          : op_noop;
    operation_use* use = make_operation(each.operation, each.target, each.value);
    check_conversion(*use, type);
    if (has_failed_) return;
    if (is_assigned_anew(*each.target, each.value)) {
        each.value = use;
        each.is_compound = false;
        return compile_assignment(each);
    }
    bool is_exact = code != op_noop && converts_exactly(each.value->type, type);
    // Only the result is rounded, and has to fit.
    const value_type computed =
        is_exact && !is_whole_number(type.code) ? value_type{type.code} : use->operands;
    expression* value = settle_before(*each.target, each.value, computed);
    place_form form = emit_place(*each.target);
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
    // What an `any` holds keeps its type.
    if (!type.is(type_any) && is_assigned_anew(*each.target, nullptr)) {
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

// Its meaning is known then.
operation_use* script_compiler::make_operation(operation operation, expression* left, expression* right) {
    auto* made = unit_.memory.make<operation_use>();
    made->kind = operation_use::own_kind;
    made->line = std::max(left->line, right->line);
    made->operation = operation;
    made->left = left;
    made->right = right;
    analyse(made);
    return made;
}

// A test behind AND is left out when the one before it has failed, if nobody can notice.
void script_compiler::emit_condition(const expression& condition, label& otherwise) {
    if (condition.kind == expression_kind::operation) {
        const auto& both = as<operation_use>(condition);
        if (both.operation == operation::and_ && is_harmless(*both.right)) {
            emit_condition(*both.left, otherwise);
            return emit_condition(*both.right, otherwise);
        }
    }
    emit_as(condition, {type_boolean});
    code_.jump(op_jumpfalse, otherwise);
}

void script_compiler::compile_choice(choice_statement& each) {
    label end;
    for (const choice_branch& branch : each.branches) {
        label next;
        code_.begin_line(branch.line);
        if (branch.condition) {
            analyse_condition(branch.condition);
            emit_condition(*branch.condition, next);
        }
        compile(branch.body);
        if (&branch != &each.branches.back()) code_.jump(op_jump, end);
        code_.place(next);
    }
    code_.place(end);
}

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

// The loop ends, too, where the next step would wrap around. With 32 bits and a computed last value or step
// that is the script's own care: the test would slow down every loop.
void script_compiler::emit_limit_test(const count_statement& each, expression* last, expression* by,
                                      label& end) {
    struct range {
        std::uint16_t type;
        std::int64_t least, most;
    };
    constexpr range ranges[] = {{type_byte, 0, UINT8_MAX},
                                {type_int, INT16_MIN, INT16_MAX},
                                {type_uint, 0, UINT16_MAX},
                                {type_long, INT32_MIN, INT32_MAX},
                                {type_ulong, 0, UINT32_MAX}};
    const range* limits = std::ranges::find(ranges, each.variable->type.code, &range::type);
    const literal *known_last = when<literal>(last), *step = when<literal>(by);
    if (limits == std::end(ranges) || (limits->type == type_long && !(known_last && step))) return;
    if (known_last && step) {
        double past = number_of(*known_last) + number_of(*step);
        if (past >= static_cast<double>(limits->least) && past <= static_cast<double>(limits->most)) return;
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
    analyse_condition(each.condition);
    if (!is_always_true(*each.condition)) emit_condition(*each.condition, end);
    compile_loop(each.body, test, end);
    code_.jump(op_jump, test);
    code_.place(end);
}

// The value is kept in a variable of its own while the branches are tried.
void script_compiler::compile_selection(selection_statement& each) {
    value_type type = analyse(each.value);
    if (type.code == type_void) fail(each.line, message::no_value_here);
    std::size_t known = locals_.size();
    expression* value = type.code == type_void ? each.value : settle(each.value, type);
    label end;
    for (const selection_branch& branch : each.branches) {
        label next, body;
        code_.begin_line(branch.line);
        for (const selection_value& wanted : branch.values) {
            if (const auto* item = when<name_use>(wanted.first);
                item && is_enumeration(unit_, type) && !scope_.find(item->line, item->word).is_known &&
                scope_.find_field(item->line, type.code, item->word).is_known)
                fail(item->line, message::written_otherwise,
                     {item->word->text, text_of(unit_, type) + u"." + item->word->c_str()});
            bool is_last = &wanted == &branch.values.back();
            expression* is_it = make_operation(wanted.last ? operation::greater_equal : operation::equal,
                                               value, wanted.first);
            if (wanted.last)
                is_it = make_operation(operation::and_, is_it,
                                       make_operation(operation::less_equal, value, wanted.last));
            emit_as(*is_it, {type_boolean});
            code_.jump(is_last ? op_jumpfalse : op_jumptrue, is_last ? next : body);
        }
        code_.place(body);
        compile(branch.body);
        if (&branch != &each.branches.back()) code_.jump(op_jump, end);
        code_.place(next);
    }
    code_.place(end);
    locals_.resize(known);
}

// Before a loop or the script is left, the finally blocks on the way run.
void script_compiler::leave_attempts(std::size_t kept) {
    for (std::size_t i = attempts_.size(); i-- > kept;) {
        if (attempts_[i].last) code_.jump(op_gosub, *attempts_[i].last);
        code_.emit(op_pop_try);
    }
}

void script_compiler::compile_leave(leave_statement& each) {
    std::u16string_view word = each.goes_on ? u"continue" : u"exit";
    if (loops_.empty())
        return fail(each.line, in_finally_ ? message::leave_finally : message::exit_outside, {word});
    const loop& loop = loops_.back();
    leave_attempts(loop.attempts);
    code_.jump(op_jump, each.goes_on ? *loop.next : *loop.end);
}

// The result of an event that names none. It also takes the place of one that an exception has cancelled.
void script_compiler::emit_null_result() {
    if (has_failed_ || script_.result.code == type_void) return;
    code_.emit(op_push_null, {script_.result.code});
    code_.emit(op_store_return_val, {1});
}

void script_compiler::compile_result(result_statement& each) {
    if (in_finally_) return fail(each.line, message::leave_finally, {u"return"});
    const value_type& type = script_.result;
    if (each.value && type.code == type_void) return fail(each.line, message::result_not_wanted);
    if (!each.value && type.code != type_void && !script_.source->is_event)
        return fail(each.line, message::result_missing, {text_of(unit_, type)});
    if (each.value) {
        analyse_as(each.value, type);
        if (type.detail) each.value = settle(each.value, type);
        emit_checked(each.value, type);
        if (!has_failed_) code_.emit(op_store_return_val, {1});
    } else {
        emit_null_result();
    }
    leave_attempts(0);
    code_.emit(op_return);
}

void script_compiler::compile_attempt(attempt_statement& each) {
    label handlers, last, routine, end;
    code_.begin_try(handlers, last);
    attempts_.push_back({each.has_last ? &routine : nullptr});
    compile(each.body);
    code_.jump(op_jump, last);
    code_.place(handlers);
    for (const catch_clause& clause : each.clauses) {
        label next;
        std::size_t known = locals_.size();
        code_.begin_line(clause.line);
        value_type type = type_of(scope_, clause.caught);
        if (type.code != type_void && family_of(unit_, type.code) != type_family::object)
            fail(clause.line, message::throw_needs_exception, {text_of(unit_, type)});
        const local* caught = declare_local(clause.line, clause.caught.word, type);
        if (caught) code_.emit(op_push_local_var_rp, {caught->place.index});
        if (caught) code_.emit(op_catch_exception);
        if (caught) code_.jump(op_jumpfalse, next);
        compile(clause.body);
        code_.jump(op_jump, last);
        code_.place(next);
        locals_.resize(known);
    }
    code_.place(last);
    attempts_.pop_back();
    if (each.has_last) code_.jump(op_gosub, routine);
    code_.emit(op_pop_try);
    if (each.has_last) {
        code_.jump(op_jump, end);
        code_.place(routine);
        bool was_in_finally = std::exchange(in_finally_, true);
        std::vector<loop> loops = std::exchange(loops_, {});
        code_.begin_line(each.last_line);
        compile(each.last);
        loops_ = std::move(loops);
        in_finally_ = was_in_finally;
        code_.emit(op_return_sub);
        code_.place(end);
    }
}

}  // namespace quillon
