// New rows that a table of SQLite gives back just as they were written, so that nobody has to read them.
//
// Triggers change rows, columns make numbers of texts, and no number comes back with more than 15
// digits. Where any of it may be, or the database is another one, a row is to be read.
#pragma once

#include "shr/database.h"

namespace shr::db {

class exact_rows {
  public:
    // Of rows with values for all of these columns, named as statements write them. It counts until somebody
    // may change the table itself.
    exact_rows(connection& over, std::u16string_view table, std::span<const std::u16string> columns);

    bool keep(std::span<const value> row) const;

  private:
    struct column {
        bool takes_texts, takes_null;
    };

    static bool keeps(const column& to, const value& given);

    std::vector<column> columns_;  // none where any row may become another one
};

}  // namespace shr::db
