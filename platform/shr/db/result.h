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

    // Before the execution. What stays prepared gives its rows in their order alone.
    void let_scroll();
    void stay_prepared() { stays_prepared_ = true; }
    // That of the caller where the library has it, else the driver's.
    const std::u16string& prepared_text() const { return prepared_text_; }
    // Behind it. False when it can't run again.
    bool rest();

    outcome execute(const sql_text& text, std::span<const value> parameters);
    outcome execute_bound(const std::u16string& sql, std::span<parameter> parameters);
    // Finds the columns without an execution.
    outcome prepare(const sql_text& text);

    const std::vector<column>& columns() const { return columns_; }
    // As the database calls it.
    std::string type_name(std::size_t place) const;
    // Leaves a column out of the rows to come.
    void hide(std::size_t place);
    std::u16string cursor_name() const;

    outcome fetch(std::span<value> row, direction where = direction::next, bool exactly = false);
    // The two halves of a fetch. A column can be read once.
    outcome move(direction where);
    outcome read(std::size_t place, value& wanted, bool exactly = false);
    // The next fetch reads the row that it stands on.
    void stay() { stays_ = true; }
    // To the next result of the same execution that has columns.
    outcome advance();

  private:
    struct buffer {
        SQLUSMALLINT number;  // of the column for ODBC
        std::string bytes;
        std::u16string text;                  // where the driver gives UTF-8
        std::optional<std::size_t> places{};  // of amounts that the database writes for people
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
    std::optional<sqlite_statement> library_;  // in place of the handle
};

}  // namespace shr::db
