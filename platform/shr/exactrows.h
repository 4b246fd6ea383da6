// Values that a table of SQLite has in a new row just as they were written, so that nobody has to read them.
//
// Triggers change rows, columns make numbers of texts, and no number comes back with more than 15
// digits. Where any of it may be, or the database is another one, the row is to be read.
#pragma once

#include "shr/database.h"

namespace shr::db {

class exact_rows {
  public:
    // The columns are named as statements write them. The answers hold until a statement may have changed the
    // table's definition.
    exact_rows(connection& over, std::u16string_view table, std::span<const std::u16string> columns);

    // By the column's place among them.
    bool keeps(std::size_t column, const value& written) const;

  private:
    struct column {
        bool takes_texts, takes_null;
        std::int64_t number;  // in the table
    };

    std::vector<column> columns_;  // none where any row may become another one
};

}  // namespace shr::db
