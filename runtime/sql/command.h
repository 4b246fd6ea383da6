// What all statements begin with: their connection, and their text with its values.
//
// Values are passed beside the text, as parameters. Only for a connection that can't bind them they are
// written into the text. The connection itself then finds the markers and writes the literals, so that no
// value ever lands in a quotation or a comment, or ends one.
#pragma once

#include "sql/sqlrecord.h"
#include "sqlstatus.h"

namespace sql {

using input_list = std::span<const value_record>;

// Makes the outcome of a failure that has a text, but no number.
inline shr::db::outcome own_failure(std::u16string text) {
    return {shr::db::outcome::failure, shr::db::outcome::failure, 0, std::move(text)};
}
inline shr::db::outcome no_memory() { return own_failure(u"There is not enough memory for the row"); }

// The transaction of a statement. Without a record the statement is over, and returns `answer`.
struct connected {
    transaction record;
    std::int32_t answer = 1;

    explicit operator bool() const { return record != nullptr; }
    rtdb_transaction& operator*() const { return *record; }
};
connected raise(COB_THIS* session, std::uint32_t error);
connected connect_through(COB_THIS* session, OB_OBJECT* transaction);
connected connect_through_staging_area(COB_THIS* session, OB_OBJECT* staging_area);
std::u16string prepared_text(COB_THIS* session, OB_OBJECT* staging_area);

const ob_conpool& current_pool(COB_THIS* session);
// The text of a record, with a "?" for each of its first markers.
std::u16string stored_text(const ob_conpool& pool, const record& statement, std::size_t markers);

class command {
  public:
    explicit command(std::u16string text) : text_(std::move(text)) {}

    // These three return false when the statement is over and its status written.
    //
    // Gives each marker a value. Texts are copied, blobs stay the caller's. The first `always_bound` values
    // are parameters on any connection.
    [[nodiscard]] bool take_values(rtdb_transaction& over, input_list inputs, std::size_t always_bound = 0);
    // Does what take_values does, for a text whose markers have not been counted yet.
    [[nodiscard]] bool take_counted_values(rtdb_transaction& over, input_list inputs);
    [[nodiscard]] bool preview(rtdb_transaction& over) const;

    // Returns the text with its parameters written into it, except for the first `kept` ones. Returns nothing
    // when the text has more or fewer markers than parameters.
    std::optional<std::u16string> with_literals(const shr::db::connection& connection,
                                                std::size_t kept) const;
    // Lets the events see another text than the database does.
    void show_as(statement_kind kind, std::u16string text);

    const std::u16string& text() const { return text_; }
    const std::u16string& shown() const { return shown_kind_ ? shown_ : text_; }
    std::span<const shr::db::value> parameters() const { return parameters_; }

  private:
    std::u16string text_, shown_;
    std::optional<statement_kind> shown_kind_;
    std::vector<shr::db::value> parameters_;
    std::vector<std::u16string> texts_;
};

}  // namespace sql

// Runs a command that gives no rows, from its preview to its status.
void rtdb_execute_sql(rtdb_transaction& over, const sql::command& command);
