// Syntax trees, which the parser makes in an arena. Analysis adds what the expressions mean, and their types.
#pragma once

#include <algorithm>
#include <deque>

#include "objmgr/arrays.h"
#include "objmgr/typedef.h"
#include "scanner.h"
#include "sql/sqlrecord.h"

namespace quillon {

// A type. The code of a class is its id in the compiled group.
struct value_type {
    std::uint16_t code = type_void;
    bool is_array = false;
    std::uint8_t detail = 0;                 // for a decimal with fixed decimal places: their number plus one
    std::span<const ob_array_bound> bounds;  // for an array of fixed size; empty when it grows
    std::uint32_t length = 0;                // for a blob of fixed length

    bool is(std::uint16_t simple) const { return code == simple && !is_array; }
    bool is_object() const { return is_class_type(code) && !is_array; }
    value_type item() const { return {code, false, detail, {}}; }
};

enum class expression_kind : std::uint8_t {
    literal,
    name,
    object,  // `this` or `parent`
    member,
    item,
    call,
    sign,       // `not` or `-` with one operand
    operation,  // with two operands
    list,
    create
};

struct expression {
    expression_kind kind;
    std::uint32_t line;
    value_type type = {};
};

struct literal : expression {
    static constexpr expression_kind own_kind = expression_kind::literal;
    std::uint64_t bits = 0;      // the value of a simple type
    const void* cell = nullptr;  // the value of a text, decimal, date or time
    bool is_null = false;

    std::u16string_view text() const { return static_cast<const char16_t*>(cell); }
};

struct call_target;
struct variable_place {
    enum kind : std::uint8_t { none, local, reference, shared, global, field, constant } kind = none;
    bool is_read_only = false;
    std::uint16_t index = 0;
    const literal* value = nullptr;  // of a constant
};

struct call_use;
struct name_use : expression {
    static constexpr expression_kind own_kind = expression_kind::name;
    const name* word;
    const name* outer = nullptr;  // the entry, for ENTRY`TYPE
    variable_place place = {};
    std::uint16_t levels = 0;    // steps outward to the object that has the field
    call_use* reader = nullptr;  // the call that reads the field, if a function does
};
struct object_use : expression {
    static constexpr expression_kind own_kind = expression_kind::object;
    quillon::word word;
    std::uint16_t levels = 1;  // steps outward to the object that `parent` means
};
struct member_use : expression {
    static constexpr expression_kind own_kind = expression_kind::member;
    expression* object;
    const name* word;
    variable_place place = {};
    call_use* reader = nullptr;
};
struct item_use : expression {
    static constexpr expression_kind own_kind = expression_kind::item;
    expression* array;
    std::span<expression*> subscripts;
    call_use* reader = nullptr;  // the call that reads this item without the whole array
};
struct call_use : expression {
    static constexpr expression_kind own_kind = expression_kind::call;
    expression* object;  // null for none
    const name* word;
    std::span<expression*> arguments;
    bool is_posted = false, is_dynamic = false, is_event = false;
    bool hands_on = false;           // passes on the script's arguments, if its event is the called one
    const name* ancestor = nullptr;  // the class whose routine is called
    const call_target* target = nullptr;
    const name* sought = nullptr;    // a member that is looked up when the program runs (openmembers.cpp)
    const literal* known = nullptr;  // the result, if it is known in advance
    // If this call reads an array whose items can be read singly: the functions that return its lower and
    // upper bound.
    const name* bounds[2] = {};
};
struct sign_use : expression {
    static constexpr expression_kind own_kind = expression_kind::sign;
    bool is_not;
    expression* operand;
};
enum class operation : std::uint8_t {
    add,
    subtract,
    multiply,
    divide,
    power,
    equal,
    not_equal,
    greater,
    less,
    greater_equal,
    less_equal,
    and_,
    or_
};
inline bool is_comparison(operation operation) {
    return operation >= operation::equal && operation <= operation::less_equal;
}
struct operation_use : expression {
    static constexpr expression_kind own_kind = expression_kind::operation;
    quillon::operation operation;
    expression *left, *right;
    value_type operands = {};        // the type that both are converted to
    const literal* known = nullptr;  // the result, if it is known in advance
};
struct list_use : expression {
    static constexpr expression_kind own_kind = expression_kind::list;
    std::span<expression*> items;
};

struct type_name {
    const name* word = nullptr;   // null for no type
    const name* outer = nullptr;  // the entry, for ENTRY`TYPE
    std::uint32_t line = 0;
    std::int32_t detail = -1;
};
struct create_use : expression {
    static constexpr expression_kind own_kind = expression_kind::create;
    type_name of_type;
    expression* class_name;  // the text behind `create using`, which replaces the type
};

template <typename T>
T* make_expression(arena& memory, std::uint32_t line) {
    T* made = memory.make<T>();
    made->kind = T::own_kind;
    made->line = line;
    return made;
}
template <typename T>
T& as(expression& each) {
    return static_cast<T&>(each);
}
template <typename T>
const T& as(const expression& each) {
    return static_cast<const T&>(each);
}
template <typename T>
T* when(expression* each) {
    return each && each->kind == T::own_kind ? static_cast<T*>(each) : nullptr;
}

// Returns the call that reads a variable or member; null when no function does. For an item, only a call that
// looks its member up when the program runs counts.
inline call_use* reader_behind(expression* value) {
    if (auto* name = when<name_use>(value)) return name->reader;
    if (auto* item = when<item_use>(value))
        return item->reader && item->reader->sought ? item->reader : nullptr;
    auto* member = when<member_use>(value);
    return member ? member->reader : nullptr;
}

// Whether the test holds for the expression or for one within it.
template <typename Test>
bool any_part(const expression& whole, const Test& test) {
    auto in = [&](const expression* part) { return part && any_part(*part, test); };
    auto in_all = [&](std::span<expression*> parts) { return std::any_of(parts.begin(), parts.end(), in); };
    if (test(whole)) return true;
    switch (whole.kind) {
        case expression_kind::literal:
        case expression_kind::object: return false;
        case expression_kind::name: return in(as<name_use>(whole).reader);
        case expression_kind::member:
            return in(as<member_use>(whole).reader) || in(as<member_use>(whole).object);
        case expression_kind::item:
            return in(as<item_use>(whole).reader) || in(as<item_use>(whole).array) ||
                   in_all(as<item_use>(whole).subscripts);
        case expression_kind::call:
            return in(as<call_use>(whole).object) || in_all(as<call_use>(whole).arguments);
        case expression_kind::sign: return in(as<sign_use>(whole).operand);
        case expression_kind::operation:
            return in(as<operation_use>(whole).left) || in(as<operation_use>(whole).right);
        case expression_kind::list: return in_all(as<list_use>(whole).items);
        case expression_kind::create: return in(as<create_use>(whole).class_name);
    }
    return false;
}

struct written_bound {
    const expression *lower, *upper;  // `lower` is null for 1
};

// A declared variable or constant: local, shared, global or a field.
struct variable {
    const name* word;
    std::uint32_t line;
    type_name type;  // empty for an inherited field that gets another initial value
    bool is_array = false;
    std::span<const written_bound> bounds = {};
    expression* initial = nullptr;
    bool is_constant = false;
    std::uint8_t access = access_public, read_access = 0, write_access = 0;
};

enum class statement_kind : std::uint8_t {
    declaration,
    assignment,
    step,
    evaluation,
    choice,
    count,
    repetition,
    selection,
    leave,
    result,
    attempt,
    raise,
    halt,
    destruction,
    sql
};

struct statement {
    statement_kind kind;
    std::uint32_t line;
    statement* next = nullptr;
    std::uint32_t end_line = 0;  // the line with its `end`; 0 for a simple statement
};
using block = statement*;

struct declaration_statement : statement {
    std::span<const variable> variables;
};
struct assignment_statement : statement {
    expression *target, *value;
    bool is_compound;
    quillon::operation operation;
};
struct step_statement : statement {
    expression* target;
    bool is_up;
};
struct evaluation_statement : statement {
    expression* value;
};
struct choice_branch {
    expression* condition;  // null for `else`
    std::uint32_t line;
    block body;
};
struct choice_statement : statement {
    std::span<const choice_branch> branches;
};
struct count_statement : statement {
    expression *variable, *first, *last, *step;  // `step` is null for 1
    block body;
};
struct repetition_statement : statement {
    expression* condition;
    block body;
};
struct selection_value {
    expression *first, *last;  // `last` is null for a single value
};
struct selection_branch {
    std::span<const selection_value> values;  // empty for `case else`
    std::uint32_t line;
    block body;
};
struct selection_statement : statement {
    expression* value;
    std::span<const selection_branch> branches;
};
struct leave_statement : statement {
    bool goes_on;  // `continue`, not `exit`
};
struct result_statement : statement {
    expression* value;  // null for none
};
struct catch_clause {
    variable caught;
    std::uint32_t line;
    block body;
};
struct attempt_statement : statement {
    block body;
    std::span<const catch_clause> clauses;
    block last;
    bool has_last;
    std::uint32_t last_line;
};
struct raise_statement : statement {
    expression* exception;
};
struct halt_statement : statement {
    bool closes;
};
struct destruction_statement : statement {
    expression* object;
};

// Embedded SQL. The text is what the database gets, with a marker for each input value.
enum class sql_verb : std::uint8_t {
    connect,
    disconnect,
    commit,
    rollback,
    insert,
    update,
    erase,
    select,
    select_blob,
    update_blob,
    declare_cursor,
    declare_procedure,
    open,
    fetch,
    close,
    execute,
    execute_immediate,
    prepare,
    describe
};
struct sql_target {
    expression *variable, *indicator;  // `indicator` may be null
};
struct sql_statement : statement {
    sql_verb verb;
    std::u16string_view text = u"";
    std::span<const sql::stored_marker> markers = {};
    std::span<expression*> inputs = {};
    std::span<const sql_target> into = {};
    expression *transaction = nullptr, *staging_area = nullptr, *descriptor = nullptr;
    const name* declared = nullptr;  // a cursor or procedure
    expression* source = nullptr;    // text or blob
    sql::direction direction = sql::direction::next;
    std::uint32_t record = no_offset;  // of a declaration, once it is compiled
    // For a declaration among the fields of a class: its text, and its number at run time.
    std::u16string_view written = {};
    std::uint32_t id = 0;
};

// Declarations of an entry.
struct parameter {
    const name* word;  // may be missing in prototypes
    type_name type;
    bool is_array = false;
    std::span<const written_bound> bounds = {};
    pass_mode mode = pass_value;
};

struct routine {
    const name* word = nullptr;
    std::uint32_t line = 0;
    bool is_event = false, is_global = false;
    type_name result;
    bool returns_array = false;
    std::span<const parameter> parameters;
    bool has_parentheses = false;
    std::span<const type_name> throws;
    std::uint8_t access = access_public;
    const name* system_event = nullptr;
    std::u16string_view library, external_name;
    std::uint16_t packing = 0;  // of the structures that a library gets: 1, 8, or 0 as the settings say
    bool is_remote = false;     // a procedure of a database

    // For scripts, not for prototypes.
    bool has_body = false;
    block body = nullptr;
    std::uint32_t end_line = 0;
    std::u16string_view source;
    bool makes_parts = false;  // the compiler has written it (parts.h)
};

struct enumeration_item {
    const name* word;
    std::uint32_t line;
    expression* value;  // null for none
};

// A type that the entry declares, with its members and scripts.
struct type_declaration {
    const name* word = nullptr;
    std::uint32_t line = 0;
    type_name ancestor;
    const name* outer = nullptr;
    bool is_global = false, is_enumeration = false, is_autoinstantiated = false, is_implied = false;
    std::u16string_view library;  // the native library that implements the type
    std::vector<variable> fields;
    std::vector<sql_statement*> cursors;  // cursors and procedures
    std::vector<routine> prototypes;      // declared events and functions
    std::vector<routine> forward;         // functions, most of which have their scripts further down
    std::vector<routine> scripts;
    std::vector<enumeration_item> items;
    std::u16string_view source, prototype_source, variable_source, forward_source;
};

struct source_entry {
    std::deque<type_declaration> types;
    std::vector<variable> globals, shared;
    std::u16string_view namespace_source, forward_source, global_source, shared_source;
    const name* own_namespace = nullptr;
    std::vector<const name*> used_namespaces;
};

}  // namespace quillon
