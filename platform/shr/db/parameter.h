// A value in the form that its driver takes. It must not move between binding and execution.
#pragma once

#include "shr/db/odbc.h"

struct sqlite3_stmt;

namespace shr::db {

class parameter {
  public:
    parameter(const value& given, dialect spoken, SQLSMALLINT passing = SQL_PARAM_INPUT);

    bool bind(SQLHSTMT statement, std::size_t number);
    // Binds the value in SQLite's library, as its driver does.
    bool bind_directly(sqlite3_stmt* statement, std::size_t number) const;
    std::size_t size() const { return bytes_.size() + lent_.size(); }
    // Reads what the procedure has left in an output. Texts and blobs point into this object.
    outcome read(value& output);

  private:
    void take_text(std::u16string_view text, dialect spoken);
    void take_plain(const value& given, dialect spoken);
    template <typename Number>
    void take_number(Number number, SQLSMALLINT c_type, SQLSMALLINT sql_type);

    SQLSMALLINT passing_, c_type_ = SQL_C_CHAR, sql_type_ = SQL_VARCHAR, places_ = 0;
    SQLULEN size_ = 0;
    SQLLEN length_ = 0;
    std::string bytes_;
    std::span<const std::byte> lent_;  // a blob of the caller that is no output
};

}  // namespace shr::db
