#include "shr/db/result.h"

#include "shr/db/link.h"
#include "shr/db/values.h"
#include "shr/text.h"
#include "win/utf8.h"

namespace shr::db {

namespace {

constexpr std::size_t first_room = 128, sqlite_longest = 1'000'000'000;
constexpr char option_changed[] = "01S02";

type type_of(SQLSMALLINT sql_type) {
    switch (sql_type) {
        case SQL_BIT: return type::boolean;
        case SQL_TINYINT:
        case SQL_SMALLINT: return type::int16;
        case SQL_INTEGER: return type::int32;
        case SQL_BIGINT: return type::int64;
        case SQL_REAL: return type::real;
        case SQL_FLOAT:
        case SQL_DOUBLE: return type::double_;
        case SQL_DECIMAL:
        case SQL_NUMERIC: return type::decimal;
        case SQL_BINARY:
        case SQL_VARBINARY:
        case SQL_LONGVARBINARY: return type::blob;
        case SQL_TYPE_DATE: return type::date;
        case SQL_TYPE_TIME: return type::time;
        case SQL_TYPE_TIMESTAMP: return type::datetime;
        default: return type::text;
    }
}

// PostgreSQL's driver reports decimals without a scale as 28 digits with 6 places, and negative scales, for
// rounding to hundreds, as numbers of 11 bits without their sign.
std::int32_t places_of(SQLSMALLINT sql_type, SQLULEN size, SQLSMALLINT digits) {
    constexpr std::int32_t most = 30, sign = 1 << 10;
    const bool is_told = type_of(sql_type) == type::decimal && (size != 28 || digits != 6);
    if (is_told && (digits < 0 || digits >= sign)) return 0;
    return is_told && digits <= most ? digits : -1;
}

// The first entry that a declared type begins with counts.
constexpr std::pair<std::string_view, type> sqlite_types[] = {
    {"bool", type::boolean},       {"smallint", type::int16}, {"tinyint", type::int16},
    {"bigint", type::int64},       {"int8", type::int64},     {"interval", type::text},
    {"int", type::int32},          {"real", type::double_},   {"float", type::double_},
    {"double", type::double_},     {"dec", type::decimal},    {"numeric", type::decimal},
    {"blob", type::blob},          {"bytea", type::blob},     {"datetime", type::datetime},
    {"timestamp", type::datetime}, {"date", type::date},      {"time", type::time}};

// Reads `money`, which PostgreSQL writes in the country's form, $1,234.50 or 1.234,50 €, with all places.
std::string plain_amount(std::string_view text, std::size_t places) {
    std::string digits;
    for (const char each : text)
        if (each >= '0' && each <= '9') digits += each;
    if (places && digits.size() >= places) digits.insert(digits.size() - places, 1, '.');
    const bool is_below_0 = text.find_first_of("-(") != text.npos || text.find("\xE2\x88\x92") != text.npos;
    return (is_below_0 ? "-" : "") + digits;
}

SQLSMALLINT orientation_of(direction where) {
    return where == direction::first  ? SQL_FETCH_FIRST
           : where == direction::last ? SQL_FETCH_LAST
                                      : SQL_FETCH_PRIOR;
}

}  // namespace

result::result(link& over) : link_(over) { odbc_.SQLAllocHandle(SQL_HANDLE_STMT, link_.handle, &handle_); }

result::~result() {
    if (handle_) odbc_.SQLFreeHandle(SQL_HANDLE_STMT, handle_);
}

outcome result::fail() {
    return handle_ ? link_.failure_of(SQL_HANDLE_STMT, handle_)
                   : link_.failure_of(SQL_HANDLE_DBC, link_.handle);
}

void result::let_scroll() {
    odbc_.SQLSetStmtAttr(handle_, SQL_ATTR_CURSOR_TYPE, odbc_number(SQL_CURSOR_STATIC), 0);
}

SQLRETURN result::send(const std::u16string& sql, bool runs) {
    if (link_.spoken == dialect::sqlite)
        return (runs ? odbc_.SQLExecDirect : odbc_.SQLPrepare)(handle_, odbc_text(win::to_utf8(sql).c_str()),
                                                               SQL_NTS);
    return (runs ? odbc_.SQLExecDirectW : odbc_.SQLPrepareW)(handle_, odbc_text(sql.c_str()), SQL_NTS);
}

SQLRETURN result::run_prepared(const std::u16string& sql) {
    if (prepared_text_ != sql) {
        prepared_text_.clear();
        if (const SQLRETURN prepared = send(sql, false); !SQL_SUCCEEDED(prepared)) return prepared;
        prepared_text_ = sql;
        columns_.clear();
    }
    return odbc_.SQLExecute(handle_);
}

outcome result::execute_in_library(const sql_text& text, std::span<const value> parameters) {
    if (!library_) {
        if (outcome made = library_.emplace(link_.library).prepare(text.for_driver(parameters)); !made)
            return made;
        prepared_text_ = text.text();
        columns_ = library_->columns();
    }
    return library_->execute(parameters);
}

bool result::rest() {
    stays_ = false;
    if (library_) library_->reset();
    if (library_) return true;
    return !prepared_text_.empty() && SQL_SUCCEEDED(odbc_.SQLFreeStmt(handle_, SQL_CLOSE)) &&
           SQL_SUCCEEDED(odbc_.SQLFreeStmt(handle_, SQL_RESET_PARAMS));
}

outcome result::execute(const sql_text& text, std::span<const value> parameters) {
    outcome done;
    if (library_ || (stays_prepared_ && link_.has_library() && sqlite_statement::can_be(text))) {
        done = execute_in_library(text, parameters);
    } else {
        std::vector<parameter> bound;
        bound.reserve(parameters.size());
        for (const value& each : parameters)
            // SQLite's driver would store null for a value that SQLite refuses as too long.
            if (bound.emplace_back(each, link_.spoken).size() > sqlite_longest &&
                link_.spoken == dialect::sqlite)
                return failure(u"string or blob too big");
        done = execute_bound(text.for_driver(parameters), bound);
    }
    // After other statements SQLite still reports the count of the last insert, update or delete.
    if (link_.spoken == dialect::sqlite && !text.begins_with({"insert", "update", "delete", "replace"}))
        done.rows = 0;
    return done;
}

outcome result::execute_bound(const std::u16string& sql, std::span<parameter> parameters) {
    for (std::size_t i = 0; i < parameters.size(); ++i)
        if (!parameters[i].bind(handle_, i + 1)) return fail();
    const SQLRETURN ran = stays_prepared_ ? run_prepared(sql) : send(sql, true);
    if (ran == SQL_NO_DATA) return {};
    if (!SQL_SUCCEEDED(ran)) return fail();
    if (ran == SQL_SUCCESS_WITH_INFO)
        for (diagnostic& each : diagnostics(link_.spoken, SQL_HANDLE_STMT, handle_))
            if (each.state != option_changed) link_.notices.push_back(std::move(each.text));
    outcome done = columns_.empty() ? find_columns() : outcome{};
    if (SQLLEN rows = 0; done && SQL_SUCCEEDED(odbc_.SQLRowCount(handle_, &rows)))
        done.rows = std::max<SQLLEN>(rows, 0);
    return done;
}

outcome result::prepare(const sql_text& text) {
    outcome found = SQL_SUCCEEDED(send(text.for_driver({}), false)) ? find_columns() : fail();
    // PostgreSQL's driver frees its data on the columns here, and not with the handle.
    if (handle_) odbc_.SQLFreeStmt(handle_, SQL_CLOSE);
    return found;
}

outcome result::find_columns() {
    columns_.clear();
    buffers_.clear();
    SQLSMALLINT count = 0;
    if (!SQL_SUCCEEDED(odbc_.SQLNumResultCols(handle_, &count))) return fail();
    columns_.reserve(static_cast<std::size_t>(count));
    buffers_.reserve(static_cast<std::size_t>(count));
    for (SQLUSMALLINT number = 1; number <= count; ++number) {
        buffers_.push_back({number});
        SQLSMALLINT sql_type = 0, digits = 0;
        SQLULEN size = 0;
        auto describe = [&](auto function, auto& name) {
            return SQL_SUCCEEDED(function(handle_, number, odbc_text(name), std::size(name) - 1, nullptr,
                                          &sql_type, &size, &digits, nullptr));
        };
        if (link_.spoken == dialect::sqlite) {
            char name[256] = {};
            if (!describe(odbc_.SQLDescribeCol, name)) return fail();
            columns_.push_back({win::from_utf8(name), sqlite_type(number - 1u, type_of(sql_type))});
        } else {
            char16_t name[256] = {};
            if (!describe(odbc_.SQLDescribeColW, name)) return fail();
            columns_.push_back({name, type_of(sql_type), places_of(sql_type, size, digits)});
            if (link_.spoken == dialect::postgresql && sql_type == SQL_FLOAT) find_money(number - 1u);
        }
    }
    return {};
}

// Makes a decimal of a column of type `money`. Its number of places is a setting of the server's country.
void result::find_money(std::size_t place) {
    if (type_name(place) != "money") return;
    value nothing[] = {{type::text}};
    result asked(link_);
    // This answer has a known type, or its column would be taken for `money`, and asked about in turn.
    asked.columns_ = {{u"", type::text}};
    asked.buffers_ = {{1}};
    const bool is_told =
        asked.execute(sql_text(u"select 0::money::text", link_.spoken), {}) && asked.fetch(nothing);
    const auto digits = std::ranges::count(nothing[0].text, u'0');
    buffers_[place].places = is_told && digits ? static_cast<std::size_t>(digits) - 1 : 2;
    columns_[place].type = type::decimal;
    columns_[place].places = static_cast<std::int32_t>(*buffers_[place].places);
}

type result::sqlite_type(std::size_t place, type guessed) const {
    std::string name = type_name(place);
    // SQLite has this declared type in capitals; in small letters it is the driver's word for a sum or count.
    if (name == "integer") return type::int64;
    for (char& letter : name) letter = static_cast<char>(shr_fold_case(static_cast<unsigned char>(letter)));
    for (auto [beginning, its_type] : sqlite_types)
        if (name.starts_with(beginning)) return its_type;
    return guessed;
}

std::string result::type_name(std::size_t place) const {
    char name[64] = {};
    SQLSMALLINT length;
    odbc_.SQLColAttribute(handle_, buffers_[place].number, SQL_DESC_TYPE_NAME, name, sizeof name - 1, &length,
                          nullptr);
    return name;
}

void result::hide(std::size_t place) {
    columns_.erase(columns_.begin() + static_cast<std::ptrdiff_t>(place));
    buffers_.erase(buffers_.begin() + static_cast<std::ptrdiff_t>(place));
}

std::u16string result::cursor_name() const {
    char16_t name[256] = {};
    SQLSMALLINT length;
    odbc_.SQLGetCursorNameW(handle_, odbc_text(name), std::size(name) - 1, &length);
    return name;
}

outcome result::move(direction where) {
    if (std::exchange(stays_, false)) return {};
    const SQLRETURN moved = where == direction::next
                                ? odbc_.SQLFetch(handle_)
                                : odbc_.SQLFetchScroll(handle_, orientation_of(where), 0);
    return moved == SQL_NO_DATA ? not_found() : SQL_SUCCEEDED(moved) ? outcome{} : fail();
}

outcome result::fetch(std::span<value> row, direction where, bool exactly) {
    if (row.size() != columns_.size()) return failure(u"The result has another number of columns");
    if (library_) return library_->fetch(row, exactly);
    if (outcome moved = move(where); !moved) return moved;
    for (std::size_t i = 0; i < row.size(); ++i)
        if (outcome got = read(i, row[i], exactly); !got) return got;
    return {.rows = 1};
}

// Reads a value in pieces. The driver ends each piece of a text with a 0, and may tell how much was left.
bool result::get_data(buffer& into, SQLSMALLINT c_type, SQLLEN& length) {
    const SQLLEN ending = c_type == SQL_C_BINARY ? 0 : c_type == SQL_C_WCHAR ? 2 : 1;
    if (into.bytes.empty()) into.bytes.resize(first_room);
    for (length = 0;;) {
        const SQLLEN room = (std::ssize(into.bytes) - length) & ~SQLLEN{1};
        SQLLEN left = 0;
        const SQLRETURN got =
            odbc_.SQLGetData(handle_, into.number, c_type, into.bytes.data() + length, room, &left);
        if (got == SQL_NO_DATA) return true;
        if (!SQL_SUCCEEDED(got)) return false;
        if (left != SQL_NO_TOTAL && left <= room - ending) {
            length = left == SQL_NULL_DATA ? left : length + left;
            return true;
        }
        into.bytes.resize(
            static_cast<std::size_t>(left == SQL_NO_TOTAL ? 2 * (length + room) : length + left + 4));
        length += room - ending;
    }
}

outcome result::read(std::size_t place, value& wanted, bool exactly) {
    buffer& into = buffers_[place];
    const bool is_wide = wanted.type == type::text && link_.spoken != dialect::sqlite;
    SQLLEN length;
    if (!get_data(into,
                  wanted.type == type::blob ? SQL_C_BINARY
                  : is_wide                 ? SQL_C_WCHAR
                                            : SQL_C_CHAR,
                  length))
        return fail();
    wanted.is_null = length == SQL_NULL_DATA;
    const std::string_view bytes(into.bytes.data(), wanted.is_null ? 0 : static_cast<std::size_t>(length));
    if (wanted.type == type::blob) {
        wanted.blob = std::as_bytes(std::span(bytes));
    } else if (wanted.is_null) {
        wanted.text = u"";
    } else if (is_wide) {
        wanted.text = {reinterpret_cast<const char16_t*>(bytes.data()), bytes.size() / sizeof(char16_t)};
    } else if (wanted.type == type::text) {
        if (into.text.size() <= bytes.size()) into.text.resize(bytes.size() + 1);
        const std::size_t units =
            shr_utf8_to_wide(into.text.data(), bytes.size(), bytes.data(), bytes.size());
        into.text[units] = 0;
        wanted.text = {into.text.data(), units};
    } else if (into.places ? !read_plain_text(plain_amount(bytes, *into.places), wanted, exactly)
                           : !read_plain_text(bytes, wanted, exactly)) {
        return misfit(columns_[place].name, win::from_utf8(bytes));
    }
    return {};
}

outcome result::advance() {
    do {
        columns_.clear();
        const SQLRETURN moved = odbc_.SQLMoreResults(handle_);
        if (moved == SQL_NO_DATA) return not_found();
        if (!SQL_SUCCEEDED(moved)) return fail();
        if (outcome found = find_columns(); !found) return found;
    } while (columns_.empty());
    return {};
}

}  // namespace shr::db
