/*
 * Turns one value into bytes with a C type and an SQL type, and hands them to ODBC or straight to
 * SQLite. The constructor chooses the form by type and dialect; bind or bind_directly passes it
 * on, and for an output read takes the result from the same buffer after execution. The form
 * decides both later steps: bind_directly switches on the C type, and read expects the type that
 * the value had at the start.
 */
#include "shr/db/parameter.h"

#include "shr/db/sqltext.h"
#include "shr/db/values.h"
#include "win/sqlite.h"
#include "win/utf8.h"

namespace shr::db {

namespace {

// The first is counted in UTF-16 units, the other two in bytes: an output has room for 32768 units
// and a terminator.
constexpr std::size_t longest_short_text = 4000, output_room = 65536, ending = sizeof(char16_t);

SQLSMALLINT sql_type_of(type given) {
    switch (given) {
        case type::boolean: return SQL_SMALLINT;
        case type::uint32:
        case type::int64: return SQL_BIGINT;
        case type::real: return SQL_REAL;
        case type::double_: return SQL_DOUBLE;
        case type::decimal: return SQL_NUMERIC;
        case type::date: return SQL_TYPE_DATE;
        case type::time: return SQL_TYPE_TIME;
        case type::datetime: return SQL_TYPE_TIMESTAMP;
        default: return SQL_INTEGER;
    }
}

}  // namespace

parameter::parameter(const value& given, dialect spoken, SQLSMALLINT passing) : passing_(passing) {
    if (given.type == type::text) {
        take_text(given.is_null ? u"" : given.text, spoken);
    } else if (given.type == type::blob) {
        c_type_ = SQL_C_BINARY;
        sql_type_ = SQL_LONGVARBINARY;
        if (!given.is_null) lent_ = given.blob;
    } else if (!given.is_null) {
        take_plain(given, spoken);
    } else if (spoken != dialect::sqlite) {  // SQLite has no types for null
        // A value of the type is written just to set the SQL type and the size; length_ below
        // still says null.
        take_plain({given.type}, spoken);
    }
    // Taken before the buffer grows, so that an input-output parameter sends its own length and
    // not that of the room.
    length_ = given.is_null ? SQL_NULL_DATA : static_cast<SQLLEN>(bytes_.size() + lent_.size());
    if (passing != SQL_PARAM_INPUT) {
        // The driver writes into the buffer of an output, so a blob is copied and the caller's
        // bytes stay as they are.
        if (!lent_.empty()) bytes_.assign(reinterpret_cast<const char*>(lent_.data()), lent_.size());
        lent_ = {};
        bytes_.resize(std::max(bytes_.size(), output_room) + ending);
    }
    // In units for wide text, else in bytes, and at least 1 even for an empty value: a text of 3
    // units has 6 bytes and size 3.
    if (!size_)
        size_ = std::max<SQLULEN>(1, (bytes_.size() + lent_.size()) / (c_type_ == SQL_C_WCHAR ? 2 : 1));
}

void parameter::take_text(std::u16string_view text, dialect spoken) {
    if (spoken == dialect::sqlite) {
        bytes_ = win::to_utf8(text);
        return;
    }
    c_type_ = SQL_C_WCHAR;
    sql_type_ = text.size() > longest_short_text ? SQL_WLONGVARCHAR : SQL_WVARCHAR;
    bytes_.assign(reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t));
    mend_halves({reinterpret_cast<char16_t*>(bytes_.data()), text.size()});
}

template <typename Number>
void parameter::take_number(Number number, SQLSMALLINT c_type, SQLSMALLINT sql_type) {
    c_type_ = c_type;
    sql_type_ = sql_type;
    bytes_.assign(reinterpret_cast<const char*>(&number), sizeof number);
}

void parameter::take_plain(const value& given, dialect spoken) {
    if (spoken == dialect::sqlite && given.type <= type::int64)
        return take_number(given.integer, SQL_C_SBIGINT, SQL_BIGINT);
    if (spoken == dialect::sqlite && given.type == type::double_)
        return take_number(given.number, SQL_C_DOUBLE, SQL_DOUBLE);
    if (spoken == dialect::sqlite && given.type == type::decimal && fits_a_double(given.decimal))
        return take_number(shr_dec_to_double(&given.decimal), SQL_C_DOUBLE, SQL_DOUBLE);
    bytes_ = plain_text(given);
    if (spoken == dialect::sqlite) {
        // Converted by its digits, so that the real 0.1 equals the database's 0.1.
        value number{type::double_};
        // Widening the float 0.1 itself would give about 0.10000000149. Types other than real keep
        // their text.
        if (given.type == type::real && read_plain_text(bytes_, number))
            take_number(number.number, SQL_C_DOUBLE, SQL_DOUBLE);
        return;
    }
    // Without a type, PostgreSQL takes a boolean for a truth value or a number, whichever it needs.
    if (spoken != dialect::postgresql || given.type != type::boolean) sql_type_ = sql_type_of(given.type);
    // 12.50 has its point at 2 of 5 characters, which leaves 5 - 2 - 1 = 2 places.
    const std::size_t point = bytes_.find('.');
    if (given.type >= type::decimal && point != bytes_.npos)
        places_ = static_cast<SQLSMALLINT>(bytes_.size() - point - 1);
    size_ = given.type == type::decimal ? shr_dec_max_scale + 1 : bytes_.size();
}

bool parameter::bind(SQLHSTMT statement, std::size_t number) {
    // The driver keeps these addresses and that of length_, and reads them at execution. The
    // const_cast holds because lent_ is set only for inputs, which are not written to.
    void* data = lent_.empty() ? static_cast<void*>(bytes_.data()) : const_cast<std::byte*>(lent_.data());
    return SQL_SUCCEEDED(odbc().SQLBindParameter(
        statement, static_cast<SQLUSMALLINT>(number), passing_, c_type_, sql_type_, size_, places_, data,
        static_cast<SQLLEN>(bytes_.size() + lent_.size()), &length_));
}

bool parameter::bind_directly(sqlite3_stmt* statement, std::size_t number) const {
    const win::sqlite_functions& sqlite = win::sqlite();
    const auto place = static_cast<int>(number);
    const auto number_in = [this]<typename Number>(Number read) {
        std::memcpy(&read, bytes_.data(), sizeof read);
        return read;
    };
    if (length_ == SQL_NULL_DATA) return sqlite.bind_null(statement, place) == SQLITE_OK;
    switch (c_type_) {
        case SQL_C_SBIGINT:
            return sqlite.bind_int64(statement, place, number_in(std::int64_t())) == SQLITE_OK;
        case SQL_C_DOUBLE: return sqlite.bind_double(statement, place, number_in(double())) == SQLITE_OK;
        case SQL_C_BINARY:
            return sqlite.bind_blob64(statement, place, lent_.data(), lent_.size(), SQLITE_TRANSIENT) ==
                   SQLITE_OK;
        default:
            // SQLite copies a blob at once but only points to a text, so bytes_ must stay
            // unchanged until the statement has run.
            return sqlite.bind_text64(statement, place, bytes_.data(), bytes_.size(), SQLITE_STATIC,
                                      SQLITE_UTF8) == SQLITE_OK;
    }
}

outcome parameter::read(value& output) {
    output.is_null = length_ == SQL_NULL_DATA;
    if (output.is_null) return {};
    const auto length = static_cast<std::size_t>(length_);
    if (length > bytes_.size() - ending) return failure(u"An output of the procedure is too long");
    // Puts a UTF-16 zero behind the value; the test above has made sure of its two bytes.
    bytes_.replace(length, ending, ending, '\0');
    if (output.type == type::text)
        output.text = {reinterpret_cast<const char16_t*>(bytes_.data()), length / sizeof(char16_t)};
    else if (output.type == type::blob)
        output.blob = std::as_bytes(std::span(bytes_.data(), length));
    else if (!read_plain_text({bytes_.data(), length}, output))
        return failure(u"An output of the procedure does not fit its variable");
    return {};
}

}  // namespace shr::db
