// ODBC itself: its functions, the one environment of the process, and its diagnostics.
#pragma once

#include <sql.h>
#include <sqlext.h>

#include "shr/database.h"

namespace shr::db {

// clang-format off
#define ODBC_FUNCTIONS(F) \
    F(SQLAllocHandle) F(SQLFreeHandle) F(SQLSetEnvAttr) F(SQLDriverConnect) F(SQLDriverConnectW) \
    F(SQLDisconnect) F(SQLGetInfo) F(SQLGetConnectAttr) F(SQLSetConnectAttr) F(SQLEndTran) \
    F(SQLGetDiagRec) F(SQLGetDiagRecW) F(SQLSetStmtAttr) F(SQLBindParameter) F(SQLPrepare) \
    F(SQLPrepareW) F(SQLExecDirect) F(SQLExecDirectW) F(SQLExecute) F(SQLRowCount) F(SQLNumResultCols) \
    F(SQLDescribeCol) F(SQLDescribeColW) F(SQLColAttribute) F(SQLFetch) F(SQLFetchScroll) \
    F(SQLGetData) F(SQLMoreResults) F(SQLGetCursorNameW) F(SQLFreeStmt)
// clang-format on

struct odbc_library {
#define MEMBER(name) decltype(&::name) name = nullptr;
    ODBC_FUNCTIONS(MEMBER)
#undef MEMBER
    SQLHENV environment = nullptr;  // null when ODBC can't be loaded
};
// Loads ODBC at the first call, and tries again as long as that fails.
const odbc_library& odbc();

// Returns the driver of a data source in `odbc.ini`, or the file of a driver in `odbcinst.ini`; empty when
// there is none. ODBC's own lists would make every later connection of the process slower.
std::u16string configured_driver(std::u16string_view name, const char* file);

// The databases that this layer knows; `standard` stands for all others. SQLite's driver takes UTF-8, all
// others UTF-16.
enum class dialect : std::uint8_t { sqlite, postgresql, standard };

struct diagnostic {
    std::string state;
    std::int32_t native_code;
    std::u16string text;
};
std::vector<diagnostic> diagnostics(dialect spoken, SQLSMALLINT handle_type, SQLHANDLE handle);

outcome failure(const std::vector<diagnostic>& reasons);
// A failure that this layer finds itself.
outcome failure(std::u16string message);
// A stored value does not fit the type that the program wants.
outcome misfit(const std::u16string& column, std::u16string_view stored);
// Returns a failure that tells why there is no environment.
outcome odbc_failure();
inline outcome not_found() { return {outcome::not_found, outcome::not_found}; }

// ODBC's texts are not const, and its numbers travel as pointers.
inline SQLCHAR* odbc_text(const char* text) { return reinterpret_cast<SQLCHAR*>(const_cast<char*>(text)); }
inline SQLWCHAR* odbc_text(const char16_t* text) {
    return reinterpret_cast<SQLWCHAR*>(const_cast<char16_t*>(text));
}
inline SQLPOINTER odbc_number(std::uintptr_t number) { return reinterpret_cast<SQLPOINTER>(number); }

}  // namespace shr::db
