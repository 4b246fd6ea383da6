// One execution, and the rows that it gives: a statement handle of ODBC with the buffers of its columns.
#pragma once

#include <optional>

#include "shr/db/sqlitestatement.h"
#include "shr/db/sqltext.h"

namespace shr::db {

class result {
  public:
    explicit result(link& over);
    ~result();
    result(const result&) = delete;
    result& operator=(const result&) = delete;

    // To be called before the execution. Rows of a prepared statement can only be fetched in their order.
    void let_scroll();
    void stay_prepared() { stays_prepared_ = true; }
    // The text that is prepared: the caller's where SQLite's library has it, else the driver's.
    const std::u16string& prepared_text() const { return prepared_text_; }
    // Ends an execution and keeps the text prepared. Returns false when it can't run again.
    bool rest();

    outcome execute(const sql_text& text, std::span<const value> parameters);
    outcome execute_bound(const std::u16string& sql, std::span<parameter> parameters);
    // Finds the columns without executing the text.
    outcome prepare(const sql_text& text);

    const std::vector<column>& columns() const { return columns_; }
    // The column's type as the database calls it.
    std::string type_name(std::size_t place) const;
    // Leaves a column out of the rows to come.
    void hide(std::size_t place);
    std::u16string cursor_name() const;

    outcome fetch(std::span<value> row, direction where = direction::next, bool exactly = false);
    // Fetch in two steps: move() goes to a row, read() reads a column, which can be done once.
    outcome move(direction where);
    outcome read(std::size_t place, value& wanted, bool exactly = false);
    // Lets the next fetch read the current row.
    void stay() { stays_ = true; }
    // Goes to the next result of the same execution that has columns.
    outcome advance();

  private:
    struct buffer {
        SQLUSMALLINT number;  // the column's number for ODBC
        std::string bytes;
        std::u16string text;                  // converted from a driver's UTF-8
        std::optional<std::size_t> places{};  // decimal places of a `money` column
    };

    outcome fail();
    outcome execute_in_library(const sql_text& text, std::span<const value> parameters);
    SQLRETURN send(const std::u16string& sql, bool runs);
    SQLRETURN run_prepared(const std::u16string& sql);
    outcome find_columns();
    void find_money(std::size_t place);
    type sqlite_type(std::size_t place, type guessed) const;
    bool get_data(buffer& into, SQLSMALLINT c_type, SQLLEN& length);

    link& link_;
    const odbc_library& odbc_ = odbc();
    SQLHSTMT handle_ = nullptr;
    std::vector<column> columns_;
    std::vector<buffer> buffers_;
    bool stays_ = false, stays_prepared_ = false;
    std::u16string prepared_text_;
    std::optional<sqlite_statement> library_;  // used instead of the handle
};

}  // namespace shr::db
