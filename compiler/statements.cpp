// Statements, one after the other, and the ways out of them.
#include "constants.h"
#include "script.h"
#include "values/convert.h"

namespace quillon {

namespace {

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
    // A `while true` without an `exit` ends with a result or never.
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
    if (!has_failed_ && code_.is_too_long()) tell_too_long();
    if (has_failed_ && unit_.errors.all().size() == told) fail(script_.source->line, message::code_not_sound);
    if (!has_failed_ && !code_.store(unit_.group->subpool, routine_->pcode))
        fail(script_.source->line, message::entry_too_large);
}

void script_compiler::tell_too_long() {
    if (script_.source->makes_parts)
        fail(script_.source->line, message::too_many_parts, {owner_.source->word->text});
    else
        fail(script_.source->line, message::script_too_long);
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
        // Code behind the inner block, such as a jump, belongs to the line of its `end`.
        if (each->end_line) code_.begin_line(each->end_line);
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
            call_as_statement(value);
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
                fail(each.line, message::not_made, {text_of(unit_, type)});
            emit(*object);
            return code_.emit(op_destroy);
        }
        case statement_kind::sql: return compile_sql(static_cast<sql_statement&>(each));
    }
}

void script_compiler::compile_choice(choice_statement& each) {
    label end;
    for (const choice_branch& branch : each.branches) {
        label next;
        code_.begin_line(branch.line);
        if (branch.condition) emit_condition(*analyse_condition(branch.condition), next);
        compile(branch.body);
        if (&branch != &each.branches.back()) code_.jump(op_jump, end);
        code_.place(next);
    }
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

// Stores a null result for an event that returns none. Otherwise it would return the value of an earlier
// `return` that an exception has cancelled.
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
    label handlers, finally, routine, end;
    code_.begin_try(handlers, finally);
    attempts_.push_back({each.has_last ? &routine : nullptr});
    compile(each.body);
    code_.jump(op_jump, finally);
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
        code_.jump(op_jump, finally);
        code_.place(next);
        locals_.resize(known);
    }
    code_.place(finally);
    attempts_.pop_back();
    if (each.has_last) code_.begin_line(each.last_line);
    if (each.has_last) code_.jump(op_gosub, routine);
    code_.begin_line(each.end_line);
    code_.emit(op_pop_try);
    if (!each.has_last) return;
    code_.jump(op_jump, end);
    code_.place(routine);
    compile_last(each);
    code_.place(end);
}

// The finally block is a routine that each way out of the statement calls.
void script_compiler::compile_last(const attempt_statement& each) {
    bool was_in_finally = std::exchange(in_finally_, true);
    std::vector<loop> loops = std::exchange(loops_, {});
    code_.begin_line(each.last_line);
    compile(each.last);
    loops_ = std::move(loops);
    in_finally_ = was_in_finally;
    code_.emit(op_return_sub);
}

}  // namespace quillon
