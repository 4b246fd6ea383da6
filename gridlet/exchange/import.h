// Takes in rows that come as texts, from files, the clipboard or other programs: all of them, or none.
#pragma once

#include "gridlet/definition/definition.h"
#include "gridlet/rows/rows.h"

namespace gridlet {

// Nothing is null.
using text_row = std::vector<std::optional<std::u16string>>;

// Which part of what is read goes where. All count from 1; below that, the last ones are those that there
// are.
struct import_range {
    std::int32_t first_row = 1, last_row = -1, first_column = 1, last_column = -1;
    std::int32_t gridlet_column = 1;  // where the first one goes
    buffer to = buffer::main;
};

class importer {
  public:
    importer(const definition& of, rows& to, const import_range& range);

    // A first row with nothing but names of columns tells where the others' items go. False when an item does
    // not fit; then `undo` it.
    [[nodiscard]] bool take(const text_row& given);
    // By the place of their column among the stored ones.
    [[nodiscard]] bool take(std::span<const std::pair<std::size_t, value>> items);
    bool wants_more() const { return range_.last_row < range_.first_row || row_ < range_.last_row; }
    std::int32_t count() const { return count_; }
    void undo();

    const std::vector<const element*>& columns() const { return columns_; }
    // Texts have to fit a column's length.
    bool fits(std::size_t column, const value& item) const;
    const import_range& range() const { return range_; }

  private:
    bool take_heading(const text_row& given);

    rows& rows_;
    const import_range range_;
    std::vector<const element*> columns_;
    std::vector<std::size_t> places_;  // of the columns that a heading names
    std::int32_t row_ = 0, count_ = 0;
    bool has_begun_ = false;
};

}  // namespace gridlet
