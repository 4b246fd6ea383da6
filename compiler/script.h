// Compiles one script. Each expression is looked at twice: first what it means and which type it has, then it
// becomes code.
//
// Between statements no operand is on the stack. A value on the stack is held in one of these ways:
//   plain     it lies in the operand itself, or is an object
//   shared    it belongs to a variable, a field or an item, and is copied before other code may change that
//   constant  it lies in a pool of constants
//   owned     it belongs to the operand
#pragma once

#include "codewriter.h"
#include "declare.h"
#include "objmgr/prototypes.h"
#include "scope.h"

namespace quillon {

enum class holding : std::uint8_t { plain, shared, constant, owned };

struct call_target {
    enum kind : std::uint8_t { of_object, of_class, of_ancestor, inlined } kind = of_object;
    std::uint16_t slot = 0;
    ob_class_id class_id = no_class;  // the class whose routine is called, if that isn't the object's own
    std::uint16_t function = 0;       // the calling class's entry for a global function
    std::span<const declared_parameter> parameters;
    value_type result;
    opcode code = op_noop;        // of an inlined function
    bool frees = false;           // the opcode is told whether its operand is to be freed
    bool looks_at_types = false;  // a function of the system, whose `ref any` takes a variable of any type
    bool only_computes = false;
};

class script_compiler {
  public:
    script_compiler(unit& unit, declared_class& owner, declared_script& script, name_scope& scope)
        : unit_(unit),
          session_(unit.session),
          owner_(owner),
          script_(script),
          scope_(scope),
          code_(unit.session) {
        locals_.clear();
    }

    // Compiles the script into its routine, unless it has a mistake.
    void run();
    // Analyses the cursors and procedures of the class, before its scripts are compiled.
    bool declare_cursors();
    // Writes code into `block` that leaves the value on the stack. The expression may use the variables of
    // the running routine; `running` is null when there is none.
    bool evaluate(expression* value, ob_routine* running, ob_pcode_blk* block);

  private:
    void tell_too_long();
    void fail(std::uint32_t line, message number, std::initializer_list<std::u16string_view> arguments = {}) {
        unit_.errors.add(line, number, arguments);
        has_failed_ = true;
    }

    // Variables (locals.cpp).
    using local = name_scope::local;
    void declare_parameters();
    void know_locals(const ob_looksym& table);
    local* declare_local(std::uint32_t line, const name* word, const value_type& type);
    std::uint16_t hidden_local(const value_type& type);
    void declare_constant(const variable& source, const value_type& type);
    local* find_local(const name* word) { return scope_.find_local(word); }

    // Meaning of expressions (analysis.cpp).
    value_type analyse(expression* value);
    value_type analyse_name(name_use& use);
    name_use* make_name(std::uint32_t line, const name* word);
    value_type analyse_object(object_use& use);
    ob_class_id outer_class(std::uint16_t levels) const;
    call_use* make_call(std::uint32_t line, expression* object, std::u16string_view function);
    call_use* reader_of(std::uint32_t line, expression* object, const name* word,
                        const name_scope::meaning& found);
    call_use* reader_of_item(const item_use& use, const call_use& whole);
    void count_without_array(call_use& use);
    value_type analyse_member(member_use& use);
    value_type analyse_item(item_use& use);
    value_type analyse_sign(sign_use& use);
    value_type analyse_operation(operation_use& use);
    void refuse_member(std::uint32_t line, const value_type& type);
    void refuse_operation(const operation_use& use, const value_type& left, const value_type& right);
    value_type analyse_list(list_use& use);
    value_type analyse_create(create_use& use);
    // Analyses a value and checks that it converts to the wanted type.
    void analyse_as(expression* value, const value_type& wanted);
    void check_as(expression& value, const value_type& wanted);
    void check_lone_item(expression* value, const value_type& wanted);
    void refuse_conversion(const expression& value, const value_type& wanted);
    void check_conversion(const expression& value, const value_type& wanted);
    bool is_variable(const expression& value) const;
    // The variable or field that the target is, or lies in as an item or a part of a structure; else null.
    std::pair<const variable_place*, const name*> place_in(const expression& target);
    bool check_changeable(const expression& target);
    // Returns the condition in the form that is quickest to test.
    expression* analyse_condition(expression* condition);
    expression* without_not(expression* condition);
    bool may_call(const expression& value) const;
    bool may_change_variables(const expression& value) const;
    bool asks_for_bound(const expression& value) const;
    bool reads_item_of(const expression& array, const expression& value) const;
    bool is_harmless(const expression& value, const expression* before = nullptr) const;

    // Members that are looked up when the program runs (openmembers.cpp).
    bool is_open(expression* object);
    call_use* seek(std::uint32_t line, expression* object, const name* member);
    call_use* seek_item(const item_use& use, const call_use& whole);
    void call_as_statement(expression* value);
    void settle_parts(call_use& reader);

    // Calls (calls.cpp).
    value_type analyse_call(call_use& use);
    bool analyse_callee(call_use& use);
    void hand_on_parameters(call_use& use);
    const call_target* find_ancestor_target(const call_use& use,
                                            std::span<const ob_given_argument> arguments);
    const call_target* find_target(call_use& use, std::span<const ob_given_argument> arguments);
    const call_target* find_inlined(const call_use& use);
    const call_target* dynamic_target(const call_use& use);
    call_target* search_class(const call_use& use, ob_group* group, ob_class_id class_id,
                              std::span<const ob_given_argument> arguments, std::uint32_t* status);
    const call_target* search_around(call_use& use, std::span<const ob_given_argument> arguments,
                                     std::uint32_t* status);
    const call_target* search_function(call_use& use, std::span<const ob_given_argument> arguments,
                                       std::uint32_t* status);
    const name_scope::global_function& find_global_function(const name* word);
    void tell_failure(const call_use& use, std::uint32_t status);
    void tell_signatures(const call_use& use);
    std::u16string wanted_variable(const call_use& use);
    void tell_missing_parentheses(std::uint32_t line, expression* object, const name* word);
    ob_class_id ancestor_named(const call_use& use);
    void check_arguments(call_use& use);
    void check_simple_value(const call_use& use);
    bool is_lent_by_name(const expression& argument);
    opcode call_opcode(const call_target& target) const;
    // An argument that must be released after the call.
    struct release {
        opcode code;
        std::uint16_t depth;
    };
    std::vector<release> emit_arguments(const call_use& use);
    std::vector<release> emit_dynamic_arguments(const call_use& use);
    holding emit_call(const call_use& use);
    holding emit_inlined(const call_use& use);
    std::uint32_t describe_call(const call_target& target, const name* word);

    // Code of expressions (values.cpp).
    holding emit(const expression& value);
    holding emit_as(const expression& value, const value_type& wanted);
    void emit_owned(const expression& value, const value_type& wanted);
    holding emit_literal(const literal& value, const value_type& wanted);
    holding emit_pooled(const literal& value);
    holding emit_name(const name_use& use);
    holding emit_variable(const variable_place& place, const value_type& type);
    holding emit_field(std::uint16_t field, const name* word, const value_type& type);
    holding emit_item(const item_use& use);
    void settle_subscripts(const item_use& use);
    void emit_position(const item_use& use);
    expression* settle(expression* value, const value_type& type);
    void let_go(const expression& hidden);
    bool needs_class_check(const value_type& value, const value_type& wanted) const;
    void emit_checked(expression* value, const value_type& wanted);
    holding emit_sign(const sign_use& use);
    void emit_object(const expression* object, std::uint16_t levels);
    holding emit_operation(const operation_use& use);
    holding emit_result(const operation_use& use, holding left, holding right);
    holding emit_comparison(const operation_use& use, holding left, holding right);
    holding emit_concatenation(const operation_use& use, holding left, holding right);
    holding emit_list(const list_use& use, const value_type& wanted);
    holding emit_create(const create_use& use);
    holding convert(holding held, const value_type& from, const value_type& to, std::uint16_t depth = 1);
    holding convert_any(const value_type& to);
    std::uint32_t push_bounds(const value_type& type);
    holding convert_array(holding held, const value_type& from, const value_type& to);
    holding held_in_variable(const value_type& type);
    void copy(holding held, const value_type& type);
    std::uint32_t keep_text(std::u16string_view text);
    std::uint32_t keep_constant(const void* data, std::uint32_t size);
    std::uint32_t refer_to_field(const name* word, std::uint16_t field);

    // Places that values go to (places.cpp).
    enum class place_form : std::uint16_t { variable = 0, kept_packet = 1, packet = 2 };
    // Pushes the place, or a packet if `refers`.
    place_form emit_place(const expression& target, bool refers = false);
    // Pushes a packet that refers to the variable. True when the packet is new, and must be freed.
    bool emit_reference(const expression& target) {
        return emit_place(target, true) != place_form::kept_packet;
    }
    bool emit_field_place(const expression& target);
    void emit_container(const expression& value);
    void emit_assignment(const value_type& target, const value_type& value, place_form form);
    bool is_endangered(const expression& target, const expression& value) const;
    bool may_be_changed_by(const expression& later, const expression& value);
    void settle_all_subscripts(const expression& target);
    void make_item(const expression& target, const expression& value);
    expression* settle_before(const expression& target, expression* value, const value_type& type);

    // Statements (statements.cpp).
    void compile(block body);
    void compile(statement& each);
    const expression* first_test(const expression& condition) const;
    const operation_use* separable(const expression& condition, operation joined_by) const;
    void emit_condition(const expression& condition, label& otherwise);
    void emit_success(const expression& condition, label& there);
    void compile_choice(choice_statement& each);
    void compile_selection(selection_statement& each);
    void leave_attempts(std::size_t kept);
    void compile_leave(leave_statement& each);
    void emit_null_result();
    void compile_result(result_statement& each);
    void compile_attempt(attempt_statement& each);
    void compile_last(const attempt_statement& each);

    // Assignments (assignments.cpp).
    void compile_declaration(declaration_statement& each);
    void compile_assignment(assignment_statement& each);
    void assign(expression& target, expression* value);
    expression* appended_to(expression* target, expression* value);
    call_use* writer_of(const assignment_statement& each);
    bool is_assigned_anew(const expression& target, const expression* value, bool has_opcode) const;
    void change(expression& target, operation operation, expression* operand);
    void compile_step(step_statement& each);
    operation_use* make_operation(operation operation, expression* left, expression* right);

    // Loops (loops.cpp).
    void compile_loop(block body, label& next, label& end);
    bool can_count(const count_statement& each);
    struct counting;
    void emit_count_test(counting& loop, expression* last, bool goes_down);
    expression* last_with_next(const counting& loop, bool goes_down);
    expression* fixed(expression* value, const value_type& type);
    void emit_count_step(counting& loop, expression* last_with_next, bool goes_down);
    void emit_way_down(counting& loop, const expression& goes_up);
    void compile_count(count_statement& each);
    double number_of(const literal& value);
    void compile_repetition(repetition_statement& each);

    // Embedded SQL (sqlcode.cpp).
    void compile_sql(sql_statement& each);
    void compile_change(sql_statement& each);
    void compile_select(sql_statement& each);
    void compile_declared(sql_statement& each);
    void compile_open(sql_statement& each);
    void compile_prepared(sql_statement& each);
    void compile_fetch(sql_statement& each);
    sql::record record_with_text(const sql_statement& each);
    std::uint32_t keep_record(const sql::record& record) { return keep_constant(&record, sizeof record); }
    // If `object` is null, the usual global variable is taken.
    expression* analyse_sql_object(expression* object, const struct sql_object& usual, std::uint32_t line);
    void emit_sql_object(expression* object, const sql_object& usual, std::uint32_t line);
    void analyse_sql_value(expression* value);
    void emit_inputs(std::span<expression*> inputs);
    void emit_source(expression* value, std::uint16_t type);
    // Returns the number of operands.
    std::uint16_t emit_into(std::span<const sql_target> targets, sql::record& record);
    const local* declare_cursor(const sql_statement& each);
    const local* find_cursor(const sql_statement& used);
    const sql_statement* find_inherited(const sql_statement& used);
    const local* find_declared(const sql_statement& each);
    void emit_declared(const local& declared);

    struct loop {
        label *next, *end;
        std::size_t attempts;
    };
    struct attempt {
        label* last;  // the finally block as a subroutine; null without one
    };

    unit& unit_;
    COB_THIS* session_;
    declared_class& owner_;
    declared_script& script_;
    name_scope& scope_;
    code_writer code_;
    ob_routine* routine_ = nullptr;
    std::vector<local>& locals_ = scope_.locals;
    std::vector<loop> loops_;
    std::vector<attempt> attempts_;
    // Hidden variables that may keep an object until their statement ends.
    std::vector<const expression*> holders_;
    std::vector<ob_class_hndl> namesakes_;  // classes whose routines have the name of a call, but don't fit
    bool in_finally_ = false, has_failed_ = false;
};

}  // namespace quillon
