// The steps of an expression. Each computes its items from those of other steps, for up to 1,024 rows at a
// time.
//
// Only calls can fail, and texts that would fill the memory. Where there is no result, such as for a division
// by zero, the item is null.
#pragma once

#include <deque>
#include <optional>

#include "compiler/syntax/syntax.h"
#include "gridlet/rows/rows.h"
#include "items.h"

namespace gridlet {

class frame;
class groups;

struct step {
    using body = void (*)(const step& own, frame& at, items& made);

    gridlet::type type;
    body run;
    std::vector<const step*> operands = {};
    bool is_constant = false;  // the same for all rows
    std::size_t place = 0;     // index among the steps of its expression

    // Members that only some kinds of steps use.
    value constant = {};
    std::u16string text = {};   // holds the text of `constant`
    std::size_t source = 0;     // index of the column that the step reads
    std::uint8_t relation = 0;  // when a comparison holds: 1 less, 2 equal, 4 greater, or their sum
    std::int32_t level = 0;     // the level of the groups that are summed; 0 sums all rows
    bool is_summary = false;
    const function* called = nullptr;        // the function that the host runs
    mutable std::optional<column> totals{};  // the summary of each group, for this `version` of the rows
    mutable std::uint64_t version = 0;
};

struct expression {
    std::deque<step> steps;
    const step* result = nullptr;

    gridlet::type type() const { return result->type; }
};

// The data that an expression is computed from.
struct surroundings {
    const gridlet::rows& rows;
    gridlet::host* host;
    gridlet::groups* groups = nullptr;  // of the main buffer's rows; may be null
    bool sees_filtered = false;         // summaries include filtered rows
    buffer at = buffer::main;           // the buffer of the rows that are computed
    // In a check: the new value, which the expression sees in place of the item in `typed_column`.
    const value* typed = nullptr;
    std::size_t typed_column = 0;
    std::int32_t page = 1, pages = 1;
};

// Computes an expression for one block of rows, and holds the items of all its steps.
class frame {
  public:
    static constexpr std::size_t block = 1024;

    // `rows` is the number of rows that will be computed in all.
    frame(const expression& whole, const surroundings& sees, std::size_t rows)
        : frame(whole, *whole.result, sees, rows) {}
    // Computes only `part`, a step of the expression.
    frame(const expression& whole, const step& part, const surroundings& sees, std::size_t rows);

    // Computes up to `block` rows, which stand from place `first` on. The items stay until the next call.
    const items& compute(std::span<const gridlet::rows::row> rows, std::size_t first);
    // Whether the host has failed to call a function, or texts would have filled the memory. No function is
    // called after that.
    bool has_failed() const { return has_failed_; }

    // The functions below are for the bodies of steps.
    const items& of(const step& each);
    const expression& whole() const { return whole_; }
    const surroundings& sees() const { return sees_; }
    std::size_t expected() const { return expected_; }
    std::span<const gridlet::rows::row> at_hand() const { return rows_; }
    std::size_t first() const { return first_; }
    std::size_t count(const step& own) const { return own.is_constant ? room_ : rows_.size(); }
    // Copies a text, which then stays valid until the next block; for constants as long as the frame. Fails
    // when the texts of a block would fill the memory.
    std::u16string_view keep(const step& own, std::u16string_view text) {
        constexpr std::size_t most_units = 64 << 20;
        kept_ += text.size();
        if (kept_ > most_units) return fail(), std::u16string_view();
        return (own.is_constant ? constant_texts_ : texts_).keep(text);
    }
    void fail() { has_failed_ = true; }
    std::vector<std::uint8_t>& memory_of(const step& own) { return results_[own.place].memory; }

  private:
    struct result {
        std::optional<gridlet::items> items;
        bool is_done = false;
        std::vector<std::uint8_t> memory;  // a step's own cache, which lasts from block to block
    };

    const expression& whole_;
    const step& part_;
    const surroundings sees_;
    const std::size_t expected_, room_;
    const gridlet::rows::reading reading_;
    std::vector<result> results_;
    std::span<const gridlet::rows::row> rows_;
    std::size_t first_ = 0, kept_ = 0;
    quillon::arena texts_, constant_texts_;
    bool has_failed_ = false;
};

// The bodies of steps. The functions that return a body choose it by the type of the operands.
namespace steps {
void read_constant(const step& own, frame& at, items& made);
void read_column(const step& own, frame& at, items& made);
void both(const step& own, frame& at, items& made);
void either(const step& own, frame& at, items& made);
void call(const step& own, frame& at, items& made);
void row_number(const step& own, frame& at, items& made);
void page_number(const step& own, frame& at, items& made);
void page_count(const step& own, frame& at, items& made);
void compare_with_constant(const step& own, frame& at, items& made);  // compares a text column
step::body compare(type of);
step::body calculate(quillon::operation what, type of);  // null when the type has no such operation
step::body negate(type of);                              // for booleans: `not`
// Returns the body of a function whose result has the type of its arguments, such as Abs; else null.
step::body function(std::u16string_view name, std::size_t arguments, type of);
step::body convert(type from, type to);  // converts numbers
// Returns the body of `sum`, `average`, `lowest`, `highest` or `count`; null for other names, and when the
// type has no sum or average.
step::body summarize(std::u16string_view name, type of);
}  // namespace steps

}  // namespace gridlet
