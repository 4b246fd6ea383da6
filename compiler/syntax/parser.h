// Parses the blocks of an entry, one after the other, into a syntax tree.
//
// A mistake is reported and the rest of its line skipped; then parsing goes on. The tree is whole in any
// case, but only a tree without reported mistakes means what the source says.
#pragma once

#include "blocks.h"
#include "syntax.h"

namespace quillon {

class parser {
  public:
    parser(std::u16string_view text, std::uint32_t line, name_table& names, arena& memory, report& errors)
        : scanner_(text, line, names, errors), names_(names), memory_(memory), errors_(errors) {}

    // Adds what a block declares to the entry. Without bodies, only the first lines of scripts are parsed.
    void parse_block(source_entry& entry, source_block_kind kind, bool with_bodies);
    // Parses the whole text as one expression.
    expression* parse_condition();
    // Parses the expression at this place of the text, and moves `place` and `line` to its end.
    expression* parse_part(std::uint32_t& place, std::uint32_t& line);
    // Parses the whole text as statements.
    block parse_body();
    // Parses the declaration of a cursor or procedure; null when none begins here.
    sql_statement* parse_declaration() {
        return at(word::declare_) && at_sql() ? static_cast<sql_statement*>(parse_sql()) : nullptr;
    }

  private:
    // Tokens.
    const token& peek(std::size_t ahead = 0) { return scanner_.peek(ahead); }
    bool at(token_kind kind) { return peek().is(kind); }
    bool at(word expected) { return peek().is(expected); }
    bool take(token_kind kind) { return at(kind) && (scanner_.next(), true); }
    bool take(word expected) { return at(expected) && (scanner_.next(), true); }
    void expect(token_kind kind, std::u16string_view what);
    void expect(word expected);
    void expect_from();
    bool is_past_line_end();
    std::u16string text_of(const token& each);
    void fail(message number, std::initializer_list<std::u16string_view> arguments = {});
    // Whether the next token is the foreign word. If so, takes it and reports what to write instead.
    bool refuse_word(std::u16string_view foreign, std::u16string_view own);
    void end_line();
    void skip_lines();
    bool at_end() { return at(token_kind::end_of_text); }
    const name* take_name(std::u16string_view what);
    std::u16string_view take_text();

    // Declarations.
    void refuse_block();
    void parse_forward(source_entry& entry);
    void parse_type(source_entry& entry);
    type_declaration* parse_type_head(source_entry& entry);
    void parse_fields(type_declaration& type);
    void parse_member(type_declaration& type, variable& section);
    void parse_items(type_declaration& type);
    void parse_variables(std::vector<variable>& variables);
    void parse_namespaces(source_entry& entry);
    void parse_access(variable& words);
    void parse_declarators(variable words, std::vector<variable>& variables);
    void parse_names(const variable& words, std::vector<variable>& variables);
    // Returns the type named `wanted`, or without a name the class that the member belongs to. When there is
    // none, reports that and returns null.
    type_declaration* current_type(source_entry& entry, const name* wanted, std::u16string_view member);
    type_name parse_type_name();
    void parse_bounds(bool& is_array, std::span<const written_bound>& bounds);
    bool end_part(word begun, std::uint32_t line);
    void end_compound(word begun, statement& made);
    bool end_block(word begun, std::uint32_t line);

    // Functions, subroutines and events.
    void parse_prototypes(type_declaration& type, bool is_forward);
    routine parse_routine_head();
    bool at_event_result();
    void parse_result(routine& made);
    void finish_external(routine& made, std::u16string_view spelling);
    void parse_parameters(routine& made);
    void parse_throws(routine& made);
    routine parse_on_head(const name*& owner);
    void parse_script_body(routine& made, word end, std::uint32_t line);
    void parse_script(source_entry& entry, source_block_kind kind, bool with_body);

    // Statements.
    block parse_statements();
    bool at_schema_statement();
    void tell_habit(const token& first, bool is_schema);
    statement* parse_statement();
    statement* parse_simple_statement();
    statement* parse_name_statement();
    statement* parse_return();
    statement* parse_assignment(expression* target, std::uint32_t line);
    statement* parse_declaration(const name* first);
    statement* parse_choice();
    void skip_condition();
    block parse_branch(bool& is_one_line);
    statement* parse_count();
    statement* parse_repetition();
    statement* parse_selection();
    std::span<const selection_value> parse_selection_values();
    statement* parse_attempt();
    statement* parse_ancestor_call();
    bool at_declaration();
    bool at_end_of_statement() { return at(token_kind::line_end) || at_end(); }
    template <typename T>
    T* make(statement_kind kind, std::uint32_t line) {
        T* made = memory_.make<T>();
        made->kind = kind;
        made->line = line;
        return made;
    }

    // Embedded SQL.
    bool at_sql();
    bool refuse_with_query();
    statement* parse_sql();
    void parse_sql_verb(sql_statement& made);
    void parse_sql_text(sql_statement& made);
    void parse_declared(sql_statement& made);
    void parse_fetch(sql_statement& made);
    void parse_execute(sql_statement& made);
    void parse_into(sql_statement& made);
    void parse_transaction(sql_statement& made);
    void parse_values(sql_statement& made);
    expression* parse_host_variable();
    expression* parse_sql_object() { return parse_members(parse_primary()); }
    expression* parse_sql_source() {
        return at(token_kind::colon) ? parse_host_variable() : parse_expression();
    }
    friend class sql_text;

    // Expressions.
    expression* parse_expression(int binding = 0);
    expression* parse_operand();
    expression* parse_primary();
    expression* parse_word();
    expression* parse_name();
    expression* parse_members(expression* start);
    expression* parse_call(expression* object);
    expression* parse_create();
    expression* refuse_time();
    expression* parse_number();
    bool negate(literal& number);
    std::span<expression*> parse_list(token_kind end, std::u16string_view what);
    template <typename T>
    T* make_expression(std::uint32_t line) {
        return quillon::make_expression<T>(memory_, line);
    }
    expression* make_null(std::uint32_t line) {
        literal* made = make_expression<literal>(line);
        made->is_null = true;
        return made;
    }

    scanner scanner_;
    name_table& names_;
    arena& memory_;
    report& errors_;
    bool failed_ = false;
    bool is_negated_ = false;  // the next number has a minus sign
    int depth_ = 0;
};

}  // namespace quillon
