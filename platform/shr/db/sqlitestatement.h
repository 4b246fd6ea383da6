// A statement that goes to SQLite's library without its ODBC driver. The driver prepares each select anew,
// and first makes a text in a block of its own of each value of all rows, which takes longer than everything
// else together. Both use the same connection to the library, and only one thread does.
//
// Values and failures are the same as with the driver: values go through the texts that the driver would
// give, unless the result is known without that.
#pragma once

#include <memory>

#include "shr/db/parameter.h"
#include "shr/db/sqltext.h"

struct sqlite3;

namespace shr::db {

class sqlite_statement {
  public:
    explicit sqlite_statement(sqlite3* library) : library_(library) {}

    // Whether the text is a single statement without escapes of ODBC.
    static bool can_be(const sql_text& text);
    // Takes a text as sql_text::for_driver returns it.
    outcome prepare(const std::u16string& sql);
    const std::vector<column>& columns() const { return columns_; }  // all of type text
    // May be called again and again. Reads the first row; fetch() reads each further one in advance.
    outcome execute(std::span<const value> parameters);
    // Texts are valid until the next call. Blobs can only be read as texts.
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
    std::vector<parameter> bound_;  // needed until all rows are read
    std::vector<column> columns_;
    std::vector<std::u16string> texts_;  // the current row
    bool has_row_ = false;
    outcome failed_;  // the outcome of the last step
};

// Whether the text that SQLite makes of a number has all its digits. Then `exact` is the number.
[[nodiscard]] bool is_in_text(double stored, shr_dec& exact);

}  // namespace shr::db
