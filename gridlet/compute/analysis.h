// Compiles an expression's text into steps, with the types that the language gives to its operations.
#pragma once

#include <map>

#include "steps.h"

namespace gridlet {

// The names that an expression may use.
struct scope {
    const definition& of;
    gridlet::host* host = nullptr;  // null: only the engine's own functions are known
    bool only_computing = false;    // leaves out the application's own functions
    bool has_groups = true;
    bool is_of_script = false;  // a condition from a script may have dates in the user's notation
};

// Replaces line ends within quoted texts by ~r and ~n, since a text in a definition must end on its line.
std::u16string with_named_line_ends(std::u16string_view condition);

class analyser {
  public:
    analyser(const scope& names, quillon::report& mistakes) : scope_(names), mistakes_(mistakes) {}

    // Returns null after a mistake, or when there is no host to find a function. The text begins at `line`.
    std::unique_ptr<expression> analyse(std::u16string_view text, std::uint32_t line);
    // Analyses an expression that must be boolean.
    std::unique_ptr<expression> analyse_condition(std::u16string_view text, std::uint32_t line);
    // Analyses an expression that must be a number.
    std::unique_ptr<expression> analyse_amount(std::u16string_view text, std::uint32_t line);

  private:
    using step_or_none = const step*;

    step_or_none analyse_text(std::u16string_view text, std::uint32_t line);
    step_or_none analyse(const quillon::expression& each);
    step_or_none analyse_literal(const quillon::literal& each);
    step_or_none analyse_name(const quillon::name_use& each);
    step_or_none analyse_computed(const element& field, std::uint32_t line);
    step_or_none analyse_sign(const quillon::sign_use& each);
    step_or_none analyse_operation(const quillon::operation_use& each);
    step_or_none compare(quillon::operation how, type common, step_or_none left, step_or_none right);
    step_or_none analyse_call(const quillon::call_use& each);
    step_or_none analyse_own_function(const quillon::call_use& each, bool& is_own);
    step_or_none analyse_summary(const quillon::call_use& each);
    step_or_none analyse_host_function(const quillon::call_use& each);
    step_or_none make_literal_date(const quillon::call_use& each, std::span<const step* const> given);
    step_or_none compute_function(std::u16string_view name, std::span<const step* const> given);

    step* make(type of, step::body run, std::vector<const step*> operands = {});
    step_or_none make_null(type of);
    step_or_none turn(step_or_none given, type to);
    step_or_none fail(std::uint32_t line, quillon::message number,
                      std::initializer_list<std::u16string_view> arguments = {});

    scope scope_;
    quillon::report& mistakes_;
    quillon::name_table names_;
    quillon::arena memory_;
    std::unique_ptr<expression> made_;
    std::map<const element*, step_or_none> computed_;  // null while the field is being analysed
    int depth_ = 0;
};

}  // namespace gridlet
