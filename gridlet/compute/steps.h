// What an expression is made of: steps, which compute their items from those of other steps, for up to 1,024
// rows at a time.
//
// Nothing fails but calls: what has no result, such as a division by zero, is null.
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
    std::size_t place = 0;     // among the steps of its expression

    // What only some steps have.
    value constant = {};
    std::u16string text = {};   // of the constant
    std::size_t source = 0;     // of the rows
    std::uint8_t relation = 0;  // holds for less, equal, greater: 1, 2, 4
    std::int32_t level = 0;     // of the group that is summed; 0: all rows
    bool is_summary = false;
    const function* called = nullptr;        // the host's
    mutable std::optional<column> totals{};  // one for each group, of this version of the rows
    mutable std::uint64_t version = 0;
};

struct expression {
    std::deque<step> steps;
    const step* result = nullptr;

    gridlet::type type() const { return result->type; }
};

// What expressions see.
struct surroundings {
    const gridlet::rows& rows;
    gridlet::host* host;
    gridlet::groups* groups = nullptr;  // of the rows that are shown; null where there are none
    bool sees_filtered = false;         // sums are of these rows, too
    buffer at = buffer::main;           // the buffer of the rows that are computed
    // Stands for an item that it is to replace.
    const value* typed = nullptr;
    std::size_t typed_column = 0;
    std::int32_t page = 1, pages = 1;
};

// The items of all steps for one block of rows.
class frame {
  public:
    static constexpr std::size_t block = 1024;

    // `rows` tells how many rows will be computed in all.
    frame(const expression& whole, const surroundings& sees, std::size_t rows)
        : frame(whole, *whole.result, sees, rows) {}
    // Computes only a part of the expression.
    frame(const expression& whole, const step& part, const surroundings& sees, std::size_t rows);

    // For a block of rows at most, which stand one behind the other. The items stay until the next call.
    const items& compute(std::span<const gridlet::rows::row> rows, std::size_t first);
    // Whether the host has failed to call a function. Nothing is called any more then.
    bool has_failed() const { return has_failed_; }

    // For steps.
    const items& of(const step& each);
    const expression& whole() const { return whole_; }
    const surroundings& sees() const { return sees_; }
    std::size_t expected() const { return expected_; }
    std::span<const gridlet::rows::row> at_hand() const { return rows_; }
    std::size_t first() const { return first_; }
    std::size_t count(const step& own) const { return own.is_constant ? room_ : rows_.size(); }
    // Until the next block, or for constants as long as the frame. Fails when a few rows would fill the
    // memory.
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
        std::vector<std::uint8_t> memory;  // of a step, from block to block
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

// The bodies of steps. Where there are several, the type of the operands chooses.
namespace steps {
void read_constant(const step& own, frame& at, items& made);
void read_column(const step& own, frame& at, items& made);
void both(const step& own, frame& at, items& made);
void either(const step& own, frame& at, items& made);
void call(const step& own, frame& at, items& made);
void row_number(const step& own, frame& at, items& made);
void page_number(const step& own, frame& at, items& made);
void page_count(const step& own, frame& at, items& made);
void compare_with_constant(const step& own, frame& at, items& made);  // a text column
step::body compare(type of);
step::body calculate(quillon::operation what, type of);  // null where there is none
step::body negate(type of);                              // `not` of booleans
// A function that keeps the kind of its numbers, such as Abs and Mod; null for other names.
step::body function(std::u16string_view name, std::size_t arguments, type of);
step::body convert(type from, type to);  // numbers
// Sums up a group, or all rows: `sum`, `average`, `lowest`, `highest`, `count`; null for other names.
step::body summarize(std::u16string_view name, type of);
}  // namespace steps

}  // namespace gridlet
