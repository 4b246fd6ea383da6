// Computes a Gridlet's fields and groups, sorts and filters its rows, and checks new values.
//
// Each expression of the definition is analysed when it is first needed, and again after `forget`, which the
// caller calls after each change of the definition. Most expressions may call functions of the application:
// the caller makes sure that no row moves meanwhile, and that definition and rows live on.
#pragma once

#include "analysis.h"
#include "groups.h"

namespace gridlet {

class calculator {
  public:
    // `only_computing` forbids functions of the application, which may have side effects: use it for rows
    // from outside.
    calculator(definition& of, gridlet::rows& rows, gridlet::host* host, bool only_computing = false)
        : definition_(of), rows_(rows), host_(host), only_computing_(only_computing) {}

    void forget();
    // Sets the results of `page()` and `pages()`.
    void set_page(std::int32_t page, std::int32_t pages) { page_ = page, pages_ = pages; }

    // Computes the field that is `element` in the definition. A text stays valid until the next call.
    value compute(std::size_t element, buffer in, std::size_t place);
    // Computes an expression for the rows of the main buffer from `first` up to `end`, and passes the items
    // to `take` in blocks. Returns false when the element has no such expression, or a function failed.
    using taking = std::function<void(const items&, std::size_t count)>;
    bool compute(std::size_t element, property which, std::size_t first, std::size_t end, const taking& take);
    // Returns the initial value of a column in new rows; null when it has none.
    value initial(std::size_t element);
    // Whether the column's check allows `typed` as the new value of the item.
    bool meets_check(std::size_t element, std::size_t place, const value& typed);
    type type_of(std::size_t element);

    // Set what the next sort() or filter() uses. Return false when the text has a mistake.
    [[nodiscard]] bool set_sort(std::u16string_view fields);
    [[nodiscard]] bool set_filter(std::u16string_view condition);
    // Sorts by the groups first, then by the order that was set. Equal rows stay in their order.
    [[nodiscard]] bool sort();
    // Filtered rows that the condition now allows return to their place, or to where the order puts them.
    // Returns false when the condition has a mistake, or a script fails.
    [[nodiscard]] bool filter();

    // Searches from row `first` to `last`, upwards when `last` is smaller. Rows count from 1. Returns the
    // row, 0 for none, -1 for a mistake or a failed script.
    std::int32_t find(std::u16string_view condition, std::int32_t first, std::int32_t last, buffer in);
    // Returns the first row from `row` on that begins a group of the level; 0 for none, -1 when there is no
    // such level.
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
        std::unique_ptr<frame> last;  // keeps the text of the last result valid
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

// Reports the mistakes in the expressions of a definition. Without a host, unknown functions are no mistake.
void check_expressions(const definition& given, host* session, quillon::report& mistakes);
// Reports formats that would show nothing, and fields around a crosstab that it can't compute. Only the
// compiler calls this: stored reports with such mistakes still open.
void check_looks(const definition& given, quillon::report& mistakes);

}  // namespace gridlet
