// How a Gridlet reaches its database: over the connection of a script's transaction, or with its own login,
// for which it connects each time.
//
// Scripts run between statements. They may end the Gridlet or the connection: this class is then told, and
// stops the running operation. A new connection or login is used from the next operation on. The caller keeps
// rows and definition in memory, and the rows in their places.
#pragma once

#include <functional>
#include <optional>

#include "documents.h"
#include "gridlet/rows/rows.h"

namespace gridlet {

struct row_place {
    std::int32_t row = 0;  // from 1; 0 for none
    buffer in = buffer::main;
};

class database_access {
  public:
    // Runs the script of an event and returns its result.
    using notifier = std::function<std::int32_t(event, std::initializer_list<value>)>;
    // Whether an event has a script.
    using listener = std::function<bool(event)>;
    database_access(notifier notify, listener hears) : notify_(std::move(notify)), hears_(std::move(hears)) {}

    void use(current_connection given);
    void use(shr::db::settings login);
    void use_that_of(const database_access& other);
    void use_nothing();
    bool is_connected() const { return login_ || (connection_ && connection_()); }
    void connection_ends(const shr::db::connection& ended);
    std::shared_ptr<shr::db::connection> shared_connection() const {
        return connection_ ? connection_() : nullptr;
    }
    void end() { has_ended_ = true; }
    const shr::db::settings* login() const { return login_ ? &*login_ : nullptr; }

    // Replaces the rows, or adds to them when the script of `retrievestart` returns 2. On failure the old
    // ones stay. Returns the number of rows, or an `answer`.
    std::int32_t retrieve(const definition& of, rows& into, std::span<const argument_values> arguments);
    // Writes changed documents, then deleted, changed and new rows: all of it, or nothing. With `resets` the
    // rows are unchanged afterwards.
    std::int32_t update(const definition& of, rows& written, opened_documents& documents, bool resets);
    // Reads the document of a column in one row; empty when there is none.
    std::int32_t read_document(const definition& of, rows& in, row_place which, const element& column,
                               std::string& found);
    // Reads one row again.
    std::int32_t reselect(const definition& of, rows& into, row_place which);
    // Ends a running retrieval, for the script of an event.
    void cancel() { is_cancelled_ = true; }
    // Makes a running retrieval fail as a whole, since a script has left an error.
    void give_up() { is_given_up_ = true; }

    // Sets the reason why an update does not begin, such as a typed value that can't be written.
    void refuse(std::u16string why) {
        error_code_ = 0;
        error_message_ = std::move(why);
    }

    // The result of the last operation.
    static constexpr std::int32_t changed_by_others = -3;  // an error code, as the database's
    std::int32_t error_code() const { return error_code_; }
    const std::u16string& error_message() const { return error_message_; }
    const row_place& update_status() const { return status_; }

    // The statement that the script of event `sql` sees, and may replace.
    const std::u16string& preview() const { return preview_; }
    void set_preview(std::u16string_view sql) { preview_ = sql; }

  private:
    friend class updater;
    enum class request : std::int8_t { retrieve, reselect, update };
    enum class statement_kind : std::int8_t { select, insert, update, erase };
    enum class preview_answer : std::int8_t { run, stop, leave_out };

    template <typename Run>
    std::int32_t with_connection(const Run& run);
    template <typename Read>
    std::int32_t read_stored(const definition& of, rows& in, row_place which, const Read& read);
    // Whether Gridlet, connection and transaction are still usable after a script.
    bool goes_on() const { return !has_ended_ && in_use_ && (!written_ || written_->is_open()); }
    std::int32_t notify(event happened, std::initializer_list<value> arguments);
    preview_answer show(request what, statement_kind kind, std::u16string& sql);
    // Rolls back what an update has written, and then runs the script of `dberror`.
    std::int32_t fail(const shr::db::outcome& why, std::u16string_view sql = {});
    std::int32_t fail(std::u16string why, std::int32_t code = -1) {
        return fail({shr::db::outcome::failure, code, 0, std::move(why)});
    }
    std::int32_t fetch(const definition& of, rows& into, std::u16string_view sql,
                       std::span<const value> parameters, bool replaces);

    notifier notify_;
    listener hears_;
    current_connection connection_;           // null with a login
    shr::db::connection* in_use_ = nullptr;   // by the running operation
    shr::db::whole_work* written_ = nullptr;  // the running update
    rows* written_rows_ = nullptr;
    std::optional<shr::db::settings> login_;
    bool has_ended_ = false, is_cancelled_ = false, is_given_up_ = false;
    std::int32_t error_code_ = 0;
    std::u16string error_message_, preview_;
    row_place status_;
};

template <typename Run>
std::int32_t database_access::with_connection(const Run& run) {
    error_code_ = 0;
    error_message_.clear();
    is_cancelled_ = is_given_up_ = false;
    // Opened with autocommit, so each statement is committed at once.
    std::optional<shr::db::connection> own;
    if (login_)
        if (const shr::db::outcome opened = own.emplace().open(*login_); !opened) return fail(opened);
    const std::shared_ptr<shr::db::connection> held = shared_connection();
    in_use_ = own ? &*own : held.get();
    if (!in_use_) return fail(u"There is no connection to a database");
    const std::int32_t answer = run();
    in_use_ = nullptr;
    return answer;
}

// Make the arguments of events.
value number_value(std::int64_t number);
value text_value(std::u16string_view text);

// Return a name as SQL statements need it, in quotes where necessary.
std::u16string sql_name(const element& column);
std::u16string sql_name(std::u16string_view name);
// Returns `wanted`, or a similar name if `wanted` can't be a name in a definition, or `made` has it already.
std::u16string free_name(std::u16string_view wanted, const definition& made);

// Makes the select with "?" for its arguments, whose values are appended to `parameters`. Returns false for a
// value that is missing or does not fit.
bool insert_arguments(const definition& of, const shr::db::connection& over,
                      std::span<const argument_values> given, std::u16string& sql,
                      std::vector<value>& parameters);

// Returns a definition for the rows of a select; when it is empty, `mistake` tells why. `style` has
// properties of the whole Gridlet.
std::u16string definition_from_select(shr::db::connection& over, std::u16string_view select,
                                      std::u16string_view style, std::u16string& mistake);

}  // namespace gridlet
