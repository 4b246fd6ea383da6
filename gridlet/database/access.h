// How a Gridlet reaches its database: over the connection of a script's transaction, or with a login of its
// own, for which it connects each time.
//
// Scripts run between statements. They may end the Gridlet or the connection: the code that ends either says
// so here, and the operation that is under way stops. Another connection or login counts from the next
// operation on, which also asks the transaction anew for its connection. The caller keeps rows and definition
// in memory, and the rows in their places.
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
    // Runs the script of an event and gives its answer.
    using notifier = std::function<std::int32_t(event, std::initializer_list<value>)>;
    // Whether an event has one.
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

    // In place of the rows that are there, which stay when it fails. Gives how many are shown then, or an
    // answer.
    std::int32_t retrieve(const definition& of, rows& into, std::span<const argument_values> arguments);
    // Writes changed documents, then deleted rows, changed and new ones: all of it, or nothing. With `resets`
    // they count as retrieved then.
    std::int32_t update(const definition& of, rows& written, opened_documents& documents, bool resets);
    // The document of a column in one row; empty for none.
    std::int32_t read_document(const definition& of, rows& in, row_place which, const element& column,
                               std::string& found);
    // Reads one row again.
    std::int32_t reselect(const definition& of, rows& into, row_place which);
    // Ends a retrieval from within an event.
    void cancel() { is_cancelled_ = true; }
    // A script has left an error: a retrieval fails as a whole.
    void give_up() { is_given_up_ = true; }

    // An update does not begin, since something that people have filled in can't be written.
    void refuse(std::u16string why) {
        error_code_ = 0;
        error_message_ = std::move(why);
    }

    // What the last operation left.
    static constexpr std::int32_t changed_by_others = -3;  // in place of a number of the database
    std::int32_t error_code() const { return error_code_; }
    const std::u16string& error_message() const { return error_message_; }
    const row_place& update_status() const { return status_; }

    // The statement that event `sql` is about; a script may replace it there.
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
    // Whether a script has let everything stand.
    bool goes_on() const { return !has_ended_ && in_use_ && (!written_ || written_->is_open()); }
    std::int32_t notify(event happened, std::initializer_list<value> arguments);
    preview_answer show(request what, statement_kind kind, std::u16string& sql);
    // What an update has written is taken back before a script hears of it.
    std::int32_t fail(const shr::db::outcome& why, std::u16string_view sql = {});
    std::int32_t fail(std::u16string why, std::int32_t code = -1) {
        return fail({shr::db::outcome::failure, code, 0, std::move(why)});
    }
    std::int32_t fetch(const definition& of, rows& into, std::u16string_view sql,
                       std::span<const value> parameters, bool replaces);

    notifier notify_;
    listener hears_;
    current_connection connection_;           // none with a login
    shr::db::connection* in_use_ = nullptr;   // of the operation that is under way
    shr::db::whole_work* written_ = nullptr;  // of an update that is under way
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
    // What is done over it is committed: it is a connection with autocommit.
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

// Arguments of events.
value number_value(std::int64_t number);
value text_value(std::u16string_view text);

// As statements name it.
std::u16string sql_name(const element& column);
std::u16string sql_name(std::u16string_view name);
// As a definition names it: another name where it can't have the wanted one, or has it already.
std::u16string free_name(std::u16string_view wanted, const definition& made);

// The select with "?" in the places of its arguments, whose values are appended. False for a value that is
// missing or does not fit.
bool insert_arguments(const definition& of, const shr::db::connection& over,
                      std::span<const argument_values> given, std::u16string& sql,
                      std::vector<value>& parameters);

// A definition for the rows of a select. The style is a line of properties for the whole. Without a text the
// mistake tells why.
std::u16string definition_from_select(shr::db::connection& over, std::u16string_view select,
                                      std::u16string_view style, std::u16string& mistake);

}  // namespace gridlet
