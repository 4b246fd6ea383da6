// Parses statements. A simple one ends with its line, a compound one with a line such as `end if`.
#include "habits.h"
#include "parser.h"

namespace quillon {

namespace {

constexpr int deepest = 200;

bool ends_statements(const token& next) {
    if (next.is(token_kind::end_of_text)) return true;
    if (!next.word || !next.word->is_reserved) return false;
    switch (next.word->meaning) {
        case word::end_:
        case word::else_:
        case word::elseif_:
        case word::when_:
        case word::catch_:
        case word::finally_: return true;
        default: return false;
    }
}

// Whether `end` and this word close a block within a `case`, and not the `case` itself.
bool ends_inner_part(const token& ended) {
    return ended.is(word::if_) || ended.is(word::for_) || ended.is(word::while_) || ended.is(word::try_);
}

}  // namespace

block parser::parse_statements() {
    block first = nullptr, *next = &first;
    for (skip_lines(); !ends_statements(peek()); skip_lines()) {
        const token first_token = peek();
        const bool is_schema = at_schema_statement();
        statement* made = depth_ < deepest ? parse_statement() : nullptr;
        if (depth_ >= deepest) fail(message::too_deep);
        // After a missing `end`, this line closes an outer block, and must not be skipped.
        if (failed_ && scanner_.begins_line() && ends_statements(peek()))
            failed_ = false;
        else
            end_line();
        if (!errors_.is_empty()) tell_habit(first_token, is_schema);
        if (!made) continue;
        *next = made;
        next = &made->next;
    }
    return first;
}

bool parser::at_schema_statement() {
    const name* verb = peek().word;
    if (!verb || !(at(word::create_) || verb->text == u"drop" || verb->text == u"alter")) return false;
    return peek(1).word && peek(2).is(token_kind::name);
}

void parser::tell_habit(const token& first, bool is_schema) {
    if (is_schema) return errors_.reword(first.line, message::schema_statement);
    auto [foreign, own] = habit_behind(first.word ? first.word->text : u"");
    if (!own.empty()) errors_.reword(first.line, message::written_otherwise, {foreign, own});
}

statement* parser::parse_statement() {
    ++depth_;
    statement* made = nullptr;
    if (at(word::if_))
        made = parse_choice();
    else if (at(word::for_))
        made = parse_count();
    else if (at(word::while_))
        made = parse_repetition();
    else if (at(word::case_) || (peek(1).is(word::case_) && refuse_word(u"choose", u"case")))
        made = parse_selection();
    else if (at(word::try_))
        made = parse_attempt();
    else
        made = parse_simple_statement();
    --depth_;
    return made;
}

statement* parser::parse_simple_statement() {
    const token first = peek();
    if (!first.word) {
        if (first.is(token_kind::decrement))
            fail(message::written_otherwise, {u"--", u"//"});
        else
            fail(message::statement_expected, {text_of(first)});
        return nullptr;
    }
    if (at_sql()) return parse_sql();
    if (refuse_with_query()) return nullptr;
    switch (first.word->meaning) {
        case word::exit_:
        case word::continue_: {
            scanner_.next();
            auto* made = make<leave_statement>(statement_kind::leave, first.line);
            made->goes_on = first.is(word::continue_);
            return made;
        }
        case word::return_: return parse_return();
        case word::throw_: {
            scanner_.next();
            auto* made = make<raise_statement>(statement_kind::raise, first.line);
            made->exception = parse_expression();
            return made;
        }
        case word::halt_: {
            scanner_.next();
            auto* made = make<halt_statement>(statement_kind::halt, first.line);
            made->closes = take(word::close_);
            return made;
        }
        case word::destroy_: {
            scanner_.next();
            auto* made = make<destruction_statement>(statement_kind::destruction, first.line);
            made->object = parse_expression();
            return made;
        }
        case word::call_: return parse_ancestor_call();
        default: return parse_name_statement();
    }
}

statement* parser::parse_return() {
    auto* made = make<result_statement>(statement_kind::result, scanner_.next().line);
    const bool has_value = !at_end_of_statement() && !at(word::end_) && !at(word::else_);
    made->value = has_value ? parse_expression() : nullptr;
    return made;
}

// call TYPE::EVENT, where `super` is the own type's ancestor.
statement* parser::parse_ancestor_call() {
    auto* call = make_expression<call_use>(scanner_.next().line);
    call->is_event = true;
    call->ancestor = at(word::super_) ? scanner_.next().word : take_name(u"The name of an ancestor");
    expect(token_kind::double_colon, u"\"::\"");
    call->word =
        at(word::create_) || at(word::destroy_) ? scanner_.next().word : take_name(u"The name of an event");
    if (take(token_kind::open_parenthesis))
        call->arguments = parse_list(token_kind::close_parenthesis, u"\")\"");
    else
        call->hands_on = true;
    auto* made = make<evaluation_statement>(statement_kind::evaluation, call->line);
    made->value = call;
    return made;
}

// Whether a declaration begins here: a type and a name, `constant`, a type with a size or a qualified type.
bool parser::at_declaration() {
    if (peek().word->is_reserved) return false;
    const token& second = peek(1);
    if (second.is(token_kind::name)) return !second.word->is_reserved;
    if (second.is(token_kind::open_brace) || second.is(token_kind::grave)) return true;
    return second.is(token_kind::double_colon) && peek(2).is(token_kind::name) &&
           (peek(3).is(token_kind::name) || peek(3).is(token_kind::grave));
}

// Parses an assignment behind its target; null when no sign such as `=`, `+=` or `++` follows.
statement* parser::parse_assignment(expression* target, std::uint32_t line) {
    token sign = peek();
    if (sign.is(token_kind::increment) || sign.is(token_kind::decrement)) {
        scanner_.next();
        auto* made = make<step_statement>(statement_kind::step, line);
        made->target = target;
        made->is_up = sign.is(token_kind::increment);
        return made;
    }
    constexpr std::pair<token_kind, operation> compounds[] = {{token_kind::equal, operation::equal},
                                                              {token_kind::plus_assign, operation::add},
                                                              {token_kind::minus_assign, operation::subtract},
                                                              {token_kind::times_assign, operation::multiply},
                                                              {token_kind::divide_assign, operation::divide}};
    for (auto [kind, operation] : compounds) {
        if (!take(kind)) continue;
        auto* made = make<assignment_statement>(statement_kind::assignment, line);
        made->target = target;
        made->value = parse_expression();
        made->is_compound = kind != token_kind::equal;
        made->operation = operation;
        return made;
    }
    return nullptr;
}

statement* parser::parse_name_statement() {
    std::uint32_t line = peek().line;
    bool is_call =
        (at(word::post_) || at(word::dynamic_) || at(word::event_)) && peek(1).is(token_kind::name);
    if (!is_call && at_declaration()) {
        auto* made = make<declaration_statement>(statement_kind::declaration, line);
        variable words{};
        words.is_constant = take(word::constant_);
        std::vector<variable> variables;
        parse_declarators(words, variables);
        made->variables = memory_.keep(variables);
        return made;
    }
    if (peek().word->is_reserved && !at(word::this_) && !at(word::parent_) && !at(word::super_) &&
        !at(word::create_)) {
        fail(message::statement_expected, {text_of(peek())});
        return nullptr;
    }
    // Only the target is parsed here: as an expression, the whole assignment would be a comparison.
    expression* target = parse_members(parse_primary());
    if (statement* made = parse_assignment(target, line)) return made;
    // In `if x then y end if` the mistake is that y has no parentheses, not the reserved word behind it.
    bool ends_part = at(word::end_) && peek(1).is(token_kind::name);
    if (when<name_use>(target) && at(token_kind::name) && peek().word->is_reserved && !at(word::else_) &&
        !ends_part && !at(word::and_) && !at(word::or_))
        fail(message::reserved_word, {text_of(peek())});
    if (!when<call_use>(target))
        fail(at_end_of_statement() && !when<item_use>(target) ? message::not_called : message::has_no_effect);
    auto* made = make<evaluation_statement>(statement_kind::evaluation, line);
    made->value = target;
    return made;
}

// Skips the rest of a faulty condition. What stands behind `then` still tells whether an `end if` follows.
void parser::skip_condition() {
    if (is_past_line_end()) scanner_.move_to(scanner_.taken_end(), scanner_.taken_line());
    while (!scanner_.has_taken(word::then_) && !at_end_of_statement()) scanner_.next();
}

// Behind `then` stands a line end and a block, or the rest of a single line.
block parser::parse_branch(bool& is_one_line) {
    if (!is_one_line && at_end_of_statement()) {
        end_line();
        return parse_statements();
    }
    is_one_line = true;
    return parse_statement();
}

void parser::end_compound(word begun, statement& made) {
    made.end_line = peek().line;
    end_part(begun, made.line);
}

statement* parser::parse_choice() {
    auto* made = make<choice_statement>(statement_kind::choice, peek().line);
    std::vector<choice_branch> branches;
    bool is_one_line = false;
    do {
        choice_branch branch{nullptr, scanner_.next().line, nullptr};
        branch.condition = parse_expression();
        expect(word::then_);
        if (failed_) skip_condition();
        branch.body = parse_branch(is_one_line);
        branches.push_back(branch);
    } while (at(word::elseif_));
    if (at(word::else_)) {
        choice_branch branch{nullptr, scanner_.next().line, nullptr};
        if (at(word::if_) && !is_one_line) {
            fail(message::written_otherwise, {u"else if", u"elseif"});
            while (!at_end_of_statement()) scanner_.next();
        }
        branch.body = parse_branch(is_one_line);
        branches.push_back(branch);
    }
    if (!is_one_line)
        end_compound(word::if_, *made);
    else if (at(word::end_) && peek(1).is(word::if_))
        scanner_.next(), scanner_.next();
    made->branches = memory_.keep(branches);
    return made;
}

statement* parser::parse_count() {
    auto* made = make<count_statement>(statement_kind::count, scanner_.next().line);
    if (at(token_kind::name) && at_declaration()) fail(message::declaration_in_loop);
    made->variable = parse_members(parse_primary());
    expect(token_kind::equal, u"\"=\"");
    made->first = parse_expression();
    expect(word::to_);
    made->last = parse_expression();
    if (take(word::step_)) made->step = parse_expression();
    end_line();
    made->body = parse_statements();
    end_compound(word::for_, *made);
    return made;
}

statement* parser::parse_repetition() {
    auto* made = make<repetition_statement>(statement_kind::repetition, scanner_.next().line);
    made->condition = parse_expression();
    end_line();
    made->body = parse_statements();
    end_compound(word::while_, *made);
    return made;
}

std::span<const selection_value> parser::parse_selection_values() {
    std::vector<selection_value> values;
    do {
        selection_value value{parse_expression(), nullptr};
        if (take(word::to_)) value.last = parse_expression();
        values.push_back(value);
    } while (take(token_kind::comma));
    return memory_.keep(values);
}

statement* parser::parse_selection() {
    auto* made = make<selection_statement>(statement_kind::selection, scanner_.next().line);
    made->value = parse_expression();
    end_line();
    skip_lines();
    std::vector<selection_branch> branches;
    if (!at(word::when_) && !at(word::else_) && !at(word::end_)) {
        if (at(word::case_))
            fail(message::written_otherwise, {u"case", u"when"});
        else
            expect(word::when_);
        while (!at_end() && (!at(word::end_) || ends_inner_part(peek(1)))) scanner_.next();
        if (peek(1).is(word::none)) scanner_.next(), scanner_.next();  // `end` and an unknown word
    }
    while (at(word::when_) || at(word::else_)) {
        bool is_else = at(word::else_);
        selection_branch branch{{}, scanner_.next().line, nullptr};
        if (!is_else) branch.values = parse_selection_values();
        end_line();
        branch.body = parse_statements();
        branches.push_back(branch);
        if (is_else) break;
    }
    end_compound(word::case_, *made);
    made->branches = memory_.keep(branches);
    return made;
}

statement* parser::parse_attempt() {
    auto* made = make<attempt_statement>(statement_kind::attempt, scanner_.next().line);
    end_line();
    made->body = parse_statements();
    std::vector<catch_clause> clauses;
    while (at(word::catch_)) {
        catch_clause clause{{}, scanner_.next().line, nullptr};
        expect(token_kind::open_parenthesis, u"\"(\"");
        clause.caught.type = parse_type_name();
        clause.caught.word = take_name(u"The name of a variable");
        expect(token_kind::close_parenthesis, u"\")\"");
        end_line();
        clause.body = parse_statements();
        clauses.push_back(clause);
    }
    if (at(word::finally_)) {
        made->has_last = true;
        made->last_line = scanner_.next().line;
        end_line();
        made->last = parse_statements();
    }
    if (clauses.empty() && !made->has_last) fail(message::try_without_handler);
    end_compound(word::try_, *made);
    made->clauses = memory_.keep(clauses);
    return made;
}

}  // namespace quillon
