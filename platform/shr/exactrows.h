// Tells which values a new row of an SQLite table has just as they were written, and need not be read back.
//
// Triggers change rows, columns turn texts into numbers, and no number comes back with more than 15 digits.
// Where any of this is possible, or the database is another one, the row has to be read.
#pragma once

#include "shr/database.h"

namespace shr::db {

class exact_rows {
  public:
    // Names columns as statements do. The answers hold until a statement may have changed the table.
    exact_rows(connection& over, std::u16string_view table, std::span<const std::u16string> columns);

    // `column` is the index in `columns`.
    bool keeps(std::size_t column, const value& written) const;

  private:
    struct column {
        bool takes_texts, takes_null;
        std::int64_t number;  // index in the table
    };

    std::vector<column> columns_;  // empty when nothing is certain
};

}  // namespace shr::db
