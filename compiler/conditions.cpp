// Conditions of statements. Tests that can't change the result any more are skipped, and `not` is replaced by
// the opposite tests where these mean the same.
#include "script.h"

namespace quillon {

namespace {

bool joins_tests(const operation_use& use) {
    return use.operation >= operation::and_ && use.operands.is(type_boolean);
}

// Returns the variable that all tests of the condition compare with constants; null when there is none, and
// for doubles: these may be no number, so their comparisons have no opposite.
const name* compared_variable(const expression& condition) {
    if (condition.kind != expression_kind::operation) return nullptr;
    const auto& use = as<operation_use>(condition);
    if (joins_tests(use)) {
        const name* variable = compared_variable(*use.left);
        return variable == compared_variable(*use.right) ? variable : nullptr;
    }
    const bool has_opposite =
        is_comparison(use.operation) && !use.operands.is_array &&
        (use.operands.is(type_string) ||
         (is_number(use.operands.code) && !use.operands.is(type_double) && !use.operands.is(type_real)));
    if (!has_opposite || use.left->kind != expression_kind::name ||
        use.right->kind != expression_kind::literal)
        return nullptr;
    const auto& left = as<name_use>(*use.left);
    return left.outer || left.reader ? nullptr : left.word;
}

// Makes the opposite condition as a copy, since the condition itself may be compiled once more.
operation_use* opposite_of(const expression& condition, arena& memory) {
    static constexpr operation opposites[] = {
        operation::not_equal, operation::equal,   operation::less_equal, operation::greater_equal,
        operation::less,      operation::greater, operation::or_,        operation::and_};
    auto* made = memory.make<operation_use>(as<operation_use>(condition));
    for (expression** side : {&made->left, &made->right})
        if (joins_tests(*made)) *side = opposite_of(**side, memory);
    made->operation = opposites[static_cast<int>(made->operation) - static_cast<int>(operation::equal)];
    return made;
}

}  // namespace

// Turns `not (a < 1 or a > 5)` into `a >= 1 and a <= 5`, whose second test may be skipped. When `a` is null,
// neither of them holds.
expression* script_compiler::without_not(expression* condition) {
    if (condition->kind == expression_kind::sign) {
        const expression& negated = *as<sign_use>(*condition).operand;
        return compared_variable(negated) ? opposite_of(negated, unit_.memory) : condition;
    }
    if (condition->kind == expression_kind::operation && joins_tests(as<operation_use>(*condition)))
        for (expression** side : {&as<operation_use>(*condition).left, &as<operation_use>(*condition).right})
            *side = without_not(*side);
    return condition;
}

expression* script_compiler::analyse_condition(expression* condition) {
    value_type type = analyse(condition);
    if (type.code == type_void)
        fail(condition->line, message::no_value_here);
    else if (!type.is(type_boolean) && !type.is(type_any))
        fail(condition->line, message::condition_not_boolean, {text_of(unit_, type)});
    return without_not(condition);
}

// Returns the first test, which always runs, so the items that it reads are there. Null when it calls a
// function, or when the condition may run a script, which could remove these items.
const expression* script_compiler::first_test(const expression& condition) const {
    const expression* first = &condition;
    while (first->kind == expression_kind::operation && joins_tests(as<operation_use>(*first)))
        first = as<operation_use>(*first).left;
    const bool calls =
        any_part(*first, [](const expression& part) { return part.kind == expression_kind::call; });
    return calls || may_change_variables(condition) ? nullptr : first;
}

// Returns the AND or OR that joins two tests, if skipping the second one makes no difference; else null.
const operation_use* script_compiler::separable(const expression& condition, operation joined_by) const {
    if (condition.kind != expression_kind::operation) return nullptr;
    const auto& both = as<operation_use>(condition);
    if (both.operation != joined_by) return nullptr;
    // If one side is an any, a null makes the whole condition null.
    if (joined_by == operation::or_ && !joins_tests(both)) return nullptr;
    return is_harmless(*both.right, first_test(*both.left)) ? &both : nullptr;
}

// Jumps to `otherwise` when the condition fails. Tests that can't change the result any more are skipped.
void script_compiler::emit_condition(const expression& condition, label& otherwise) {
    if (const operation_use* both = separable(condition, operation::and_)) {
        emit_condition(*both->left, otherwise);
        return emit_condition(*both->right, otherwise);
    }
    if (const operation_use* either = separable(condition, operation::or_)) {
        label holds;
        emit_success(*either->left, holds);
        emit_condition(*either->right, otherwise);
        return code_.place(holds);
    }
    emit_as(condition, {type_boolean});
    code_.jump(op_jumpfalse, otherwise);
}

// Jumps to `there` when the condition holds.
void script_compiler::emit_success(const expression& condition, label& there) {
    if (const operation_use* either = separable(condition, operation::or_)) {
        emit_success(*either->left, there);
        return emit_success(*either->right, there);
    }
    label behind;
    emit_condition(condition, behind);
    code_.jump(op_jump, there);
    code_.place(behind);
}

}  // namespace quillon
