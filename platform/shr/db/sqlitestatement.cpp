#include "shr/db/sqlitestatement.h"

#include <cmath>

#include "shr/crypt.h"
#include "shr/db/link.h"
#include "shr/db/values.h"
#include "shr/smalldecimal.h"
#include "shr/text.h"
#include "shr/textview.h"
#include "win/sqlite.h"
#include "win/utf8.h"

namespace shr::db {

// SQLite writes numbers with 15 digits, and no two such numbers become the same double. So a double that
// equals a decimal of so many digits is read back as it is.
bool is_in_text(double stored, shr_dec& exact) {
    small_decimal::parts parts;
    if (!shr_dec_from_double(&exact, stored) || !small_decimal::take_apart(exact, parts)) return false;
    if (std::abs(parts.digits) >= small_decimal::power_of_ten[14]) return false;
    // Whole numbers are written with one decimal place.
    return parts.scale || small_decimal::put_together(exact, parts.digits * 10, 1);
}

namespace {

bool read_whole(std::int64_t stored, value& wanted) {
    const bool fits =
        wanted.type == type::int64 || (wanted.type == type::int32 && std::in_range<std::int32_t>(stored));
    if (fits) wanted.integer = stored;
    return fits;
}

bool read_double(double stored, value& wanted) {
    shr_dec exact;
    const bool is_double = wanted.type == type::double_;
    if ((!is_double && wanted.type != type::decimal) || !is_in_text(stored, exact)) return false;
    if (is_double)
        wanted.number = stored;
    else
        wanted.decimal = exact;
    return true;
}

}  // namespace

void sqlite_statement::finalizer::operator()(sqlite3_stmt* ended) const { win::sqlite().finalize(ended); }

outcome sqlite_statement::failure_now() const {
    const std::int32_t code = win::sqlite().errcode(library_);
    outcome made = failure(win::from_utf8(win::sqlite().errmsg(library_)) + u" (" + digits(code) + u')');
    made.dbms_code = code;
    return made;
}

bool sqlite_statement::can_be(const sql_text& text) {
    return std::ranges::none_of(text.tokens(),
                                [](const token& each) { return each.is(u';') || each.is(u'{'); });
}

outcome sqlite_statement::prepare(const std::u16string& sql) {
    const win::sqlite_functions& sqlite = win::sqlite();
    sqlite3_stmt* made = nullptr;
    if (sqlite.prepare_v2(library_, win::to_utf8(sql).c_str(), -1, &made, nullptr) != SQLITE_OK)
        return failure_now();
    statement_.reset(made);
    // Through the driver a statement that writes has no columns, even when it returns rows.
    for (int i = 0; sqlite.stmt_readonly(made) && i < sqlite.column_count(made); ++i)
        columns_.push_back({win::from_utf8(sqlite.column_name(made, i)), type::text});
    texts_.resize(columns_.size());
    return {};
}

void sqlite_statement::step() {
    int done = win::sqlite().step(statement_.get());
    // Waits a second time for a lock, as the driver does. Queries don't: the caller of read_rows runs a
    // failed one again through the driver.
    if (done == SQLITE_BUSY && columns_.empty()) done = win::sqlite().step(statement_.get());
    has_row_ = done == SQLITE_ROW;
    failed_ = has_row_ || done == SQLITE_DONE ? outcome{} : failure_now();
}

outcome sqlite_statement::execute(std::span<const value> parameters) {
    reset();
    bound_.clear();
    bound_.reserve(parameters.size());
    for (const value& each : parameters)
        if (!bound_.emplace_back(each, dialect::sqlite).bind_directly(statement_.get(), bound_.size()))
            return failure_now();
    step();
    while (columns_.empty() && has_row_) step();
    if (!failed_) return failed_;
    return {.rows = win::sqlite().changes(library_)};
}

void sqlite_statement::reset() {
    win::sqlite().reset(statement_.get());
    has_row_ = false;
}

outcome sqlite_statement::fetch(std::span<value> row, bool exactly) {
    if (!failed_) return failed_;
    if (!has_row_) return not_found();
    for (std::size_t i = 0; i < row.size(); ++i)
        if (!read(static_cast<int>(i), row[i], exactly)) {
            value stored;
            (void)read(static_cast<int>(i), stored, exactly);  // a text takes every value
            return misfit(columns_[i].name, stored.text);
        }
    step();  // after the last row this ends the statement
    return {.rows = 1};
}

bool sqlite_statement::read(int place, value& wanted, bool exactly) {
    const win::sqlite_functions& sqlite = win::sqlite();
    sqlite3_value* const stored = sqlite.column_value(statement_.get(), place);
    const int kind = sqlite.value_type(stored);
    wanted.is_null = kind == SQLITE_NULL;
    if (wanted.is_null) {
        wanted.text = u"";
        return true;
    }
    if (wanted.type == type::blob) return false;
    if (kind == SQLITE_INTEGER && read_whole(sqlite.value_int64(stored), wanted)) return true;
    if (kind == SQLITE_FLOAT && read_double(sqlite.value_double(stored), wanted)) return true;
    std::string made;
    if (kind == SQLITE_BLOB)
        made = "X'" +
               crypt::encode(crypt::coding::hex, {static_cast<const std::byte*>(sqlite.value_blob(stored)),
                                                  static_cast<std::size_t>(sqlite.value_bytes(stored))}) +
               '\'';
    const char* const bytes =
        kind == SQLITE_BLOB ? made.c_str() : reinterpret_cast<const char*>(sqlite.value_text(stored));
    if (!bytes) return false;
    const std::string_view written(bytes);  // up to the first 0
    if (wanted.type != type::text) return read_plain_text(written, wanted, exactly);
    std::u16string& text = texts_[static_cast<std::size_t>(place)];
    if (text.size() <= written.size()) text.resize(written.size() + 1);
    const std::size_t units = shr_utf8_to_wide(text.data(), written.size(), bytes, written.size());
    text[units] = 0;
    wanted.text = {text.data(), units};
    return true;
}

bool connection::read_rows(std::u16string_view query, std::span<const value> parameters, std::span<value> row,
                           const std::function<bool()>& take) {
    link& over = *link_;
    const sql_text text(query, over.spoken);
    if (!over.state() || !over.has_library() || !text.begins_with({"select"}) ||
        text.marker_count() != parameters.size() || !sqlite_statement::can_be(text) || !over.before(text))
        return false;
    sqlite_statement reading(over.library);
    if (!reading.prepare(text.for_driver(parameters)) || reading.columns().size() != row.size()) return false;
    outcome done = reading.execute(parameters);
    while (done && (done = reading.fetch(row, true)))
        if (!take()) return false;
    if (done.code == outcome::not_found) return true;
    // The failure may have rolled back the transaction.
    over.after(text, done);
    return false;
}

}  // namespace shr::db
