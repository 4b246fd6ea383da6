// A statement of SQLite, past its driver. That prepares each select anew, and first makes a text in a block
// of its own of each value of all rows, which takes longer than everything else together. Both use the same
// connection to the library, and only one thread does.
//
// A caller gets the same values and failures: values go through the texts that the driver would give, but for
// those where the result is known without.
#pragma once

#include <memory>

#include "shr/db/parameter.h"
#include "shr/db/sqltext.h"

struct sqlite3;

namespace shr::db {

class sqlite_statement {
  public:
    explicit sqlite_statement(sqlite3* library) : library_(library) {}

    // Not several ones, and none with words of ODBC.
    static bool can_be(const sql_text& text);
    // The text is one for the driver.
    outcome prepare(const std::u16string& sql);
    const std::vector<column>& columns() const { return columns_; }  // all as texts
    // May be called again and again. The first row is read then, and each further one when fetch() has taken
    // the one before.
    outcome execute(std::span<const value> parameters);
    // Texts stay until the next call. Bytes are read as texts alone.
    outcome fetch(std::span<value> row, bool exactly);
    // Gives up the rows that are left.
    void reset();

  private:
    struct finalizer {
        void operator()(sqlite3_stmt* ended) const;
    };

    void step();
    outcome failure_now() const;
    bool read(int place, value& wanted, bool exactly);

    sqlite3* library_;
    std::unique_ptr<sqlite3_stmt, finalizer> statement_;
    std::vector<parameter> bound_;  // as long as there may be rows
    std::vector<column> columns_;
    std::vector<std::u16string> texts_;  // of the row
    bool has_row_ = false;
    outcome failed_;  // at the last step
};

// Whether the text that SQLite has for a number tells all of it; then it is this decimal.
[[nodiscard]] bool is_in_text(double stored, shr_dec& exact);

}  // namespace shr::db
