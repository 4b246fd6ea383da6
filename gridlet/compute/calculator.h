// What a Gridlet computes of its rows: fields, groups, order, filter, and what new values must meet.
//
// Expressions are those of the definition. Each is analysed when it is first needed, and again after
// `forget`, which the caller calls after each change of the definition. A function of the application may run
// in most of them: the caller sees to it that the rows stay where they are meanwhile, and that definition and
// rows live on.
#pragma once

#include "analysis.h"
#include "groups.h"

namespace gridlet {

class calculator {
  public:
    // With rows from outside, only functions that compute are called.
    calculator(definition& of, gridlet::rows& rows, gridlet::host* host, bool only_computing = false)
        : definition_(of), rows_(rows), host_(host), only_computing_(only_computing) {}

    void forget();
    // What `page()` and `pages()` give.
    void set_page(std::int32_t page, std::int32_t pages) { page_ = page, pages_ = pages; }

    // For a computed field; the element is its place in the definition. Its text stays until the next call.
    value compute(std::size_t element, buffer in, std::size_t place);
    // Gives the items of an expression for the rows that are shown, from `first` up to `end`, a block at a
    // time. False when the element has none, or a function has failed.
    using taking = std::function<void(const items&, std::size_t count)>;
    bool compute(std::size_t element, property which, std::size_t first, std::size_t end, const taking& take);
    // What a column begins with in a new row; null without a value.
    value initial(std::size_t element);
    // Whether the value may replace the item.
    bool meets_check(std::size_t element, std::size_t place, const value& typed);
    type type_of(std::size_t element);

    // A new order or filter takes effect with the next `sort` or `filter`. False for a mistake.
    [[nodiscard]] bool set_sort(std::u16string_view fields);
    [[nodiscard]] bool set_filter(std::u16string_view condition);
    // By the groups first. Rows that are equal stay in their order.
    [[nodiscard]] bool sort();
    // Rows that come back stand where they stood before, or where the order puts them. False, and nothing is
    // changed, when a script fails.
    [[nodiscard]] bool filter();

    // Rows count from 1 here, and answers are those of scripts: the row, 0 for none, -1 for a mistake. The
    // search goes upwards when the last row is before the first.
    std::int32_t find(std::u16string_view condition, std::int32_t first, std::int32_t last, buffer in);
    // The next row, this one included, that begins a group of the level.
    std::int32_t find_group_change(std::int32_t row, std::int32_t level);
    gridlet::groups* groups();

  private:
    struct sort_field {
        std::u16string text;
        std::unique_ptr<expression> steps = {};
        bool is_descending = false;
    };
    struct computed {
        std::unique_ptr<expression> steps;
        std::unique_ptr<frame> last;  // keeps the texts of the last result
    };

    scope names(bool has_groups = true, bool is_of_script = false) const {
        return {definition_, host_, only_computing_, has_groups, is_of_script};
    }
    surroundings sees(buffer in = buffer::main);
    const expression* find_expression(std::size_t element, property which);
    value compute(std::size_t element, property which, const surroundings& sees, rows::row row,
                  std::size_t place);
    bool read_sort(std::u16string_view fields, std::vector<sort_field>& read) const;
    bool sort_by(std::span<const sort_field> fields);

    definition& definition_;
    gridlet::rows& rows_;
    gridlet::host* host_;
    const bool only_computing_;
    std::int32_t page_ = 1, pages_ = 1;
    std::map<std::pair<std::size_t, property>, computed> computed_;
    std::vector<std::unique_ptr<expression>> group_fields_;
    std::optional<gridlet::groups> groups_;
};

// Tells the mistakes in the expressions of a definition. Without a host functions may have any name.
void check_expressions(const definition& given, host* session, quillon::report& mistakes);
// Tells formats that would show nothing, and fields around a crosstab. Only the compiler asks for this:
// stored reports with such mistakes still open.
void check_looks(const definition& given, quillon::report& mistakes);

}  // namespace gridlet
