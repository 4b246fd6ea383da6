// Transaction objects: what connects them to a database, and how a statement reports its outcome to them.
//
// A session keeps one record for each object that has been connected. A statement finds its object's record
// with sql::resolve, shows its text to sql::preview, runs it on the record's connection and ends with
// sql::report or sql::refuse.
//
// All these run event scripts, and a script may do anything: commit, close cursors, disconnect, destroy the
// object. So a statement holds the record by its shared pointer, reaches the object only through the record,
// and looks its cursor up again after an event. Database statements are safe to keep: they fail when their
// connection has gone. The caller must look for an exception that a script has left pending.
#pragma once

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "objmgr/objects.h"
#include "shr/database.h"

namespace sql {

// An open cursor or an executed procedure. cursors.cpp derives its data from this.
struct open_cursor {
    virtual ~open_cursor() = default;
};

// Items of the script enumeration `sqlfunction`, which the event sqlpreview gets.
enum class statement_kind : std::uint16_t { other, select, insert, delete_, update, execute, remote_call };

}  // namespace sql

struct rtdb_transaction : std::enable_shared_from_this<rtdb_transaction> {
    COB_THIS* session;
    OB_OBJECT* object;  // null once it has been destroyed, or has disconnected in the transaction of a host
    std::shared_ptr<shr::db::connection> connection;  // null while it is disconnected
    bool autocommit;
    bool is_borrowed;             // the connection is a host's, which disconnects it
    bool had_autocommit = false;  // autocommit was on before the transaction of a host
    bool is_previewed = false;    // its sqlpreview event runs, and isn't started again by its own statements
    std::uint32_t errors_before = 0;  // errors that no script had caught yet when it was connected
    // Emptied by commit, rollback, disconnect and by switching autocommit on.
    std::vector<std::shared_ptr<sql::open_cursor>> cursors;
};

// Connect, disconnect, commit and rollback. They return 1; for a null object they raise a runtime error and
// return the result of rt_error.
OV_EXPORT std::int32_t rtdb_start(COB_THIS* session, OB_OBJECT* transaction);
OV_EXPORT std::int32_t rtdb_stop(COB_THIS* session, OB_OBJECT* transaction);
OV_EXPORT std::int32_t rtdb_commit(COB_THIS* session, OB_OBJECT* transaction);
OV_EXPORT std::int32_t rtdb_rollback(COB_THIS* session, OB_OBJECT* transaction);

// Return the record of an object, or null. With `report`, an object that is not connected gets an error in
// its status; without `report`, an object that is connected does. Only the first function also fires dberror.
OV_EXPORT rtdb_transaction* rtdb_transaction_resolve(COB_THIS* session, OB_OBJECT* transaction,
                                                     std::uint32_t report);
OV_EXPORT rtdb_transaction* rtdb_find_transaction_record(COB_THIS* session, OB_OBJECT* transaction,
                                                         std::uint32_t report);
// Lets the object work over a connection that stays the caller's; null takes it away again.
OV_EXPORT void rtdb_set_transaction(COB_THIS* session, OB_OBJECT* transaction,
                                    shr::db::connection* connection, std::uint32_t autocommit);
OV_EXPORT void rtdb_reset_autocommit(COB_THIS* session, rtdb_transaction* record, std::uint32_t autocommit);
// Writes the status fields. `message` is the number of the error message, and `text` the statement that
// failed; with number 0, `text` is the message. A code other than 0 beside DBMS code 0 fires dberror.
OV_EXPORT void rtdb_set_sqlca(COB_THIS* session, OB_OBJECT* transaction, std::int32_t code,
                              std::int32_t dbms_code, std::int32_t rows, std::uint32_t message,
                              const char16_t* text);

namespace sql {

using transaction = std::shared_ptr<rtdb_transaction>;

// Returns the record of an object that is not null; null when it isn't connected, as its status then says.
transaction resolve(COB_THIS* session, OB_OBJECT* object);

// Returns the connection settings from the fields of a transaction object.
shr::db::settings settings_of(OB_OBJECT* object);

// Why a transaction ends. This alone decides whether its work is committed.
enum class ending : std::uint8_t {
    commit,
    rollback,
    disconnect,  // by a script: commits, if the connection is not told otherwise
    left_behind  // its object or session has ended: also commits, but not after an error or a component's
                 // veto
};
shr::db::outcome end(rtdb_transaction& record, ending why);
// Ends all transactions of a session, except on borrowed connections, without disconnecting or reporting.
void end_all(COB_THIS* session, ending why);
// Commits what the session has left open, before its client is told of a success. Returns the first failure;
// the transactions after that are rolled back.
[[nodiscard]] shr::db::outcome settle(COB_THIS* session);
// Returns, and forgets, the last failure to commit what an object or a session had left open. All such
// failures have been written to standard error.
shr::db::outcome take_refusal(COB_THIS* session);
// Rolls back what a lost client has begun. A script that still runs in the session may commit before.
void give_up_session(COB_THIS* session);
// Rolls back everything after an error that ends the program. The sessions that the program has started do
// so, too.
void give_up_run(COB_THIS* session);
// Forgets the failure of the last program: a development environment runs one after the other in its session.
void begin_run(COB_THIS* session);

// Whether an error ends work that was begun when there were `errors_before` uncaught errors.
bool is_cut_off(COB_THIS* session, std::uint32_t errors_before);

// Lives while a script waits and others run: transactions that the others begin belong to their events.
class waiting_work {
  public:
    explicit waiting_work(COB_THIS* session);
    ~waiting_work();
    waiting_work(const waiting_work&) = delete;
    waiting_work& operator=(const waiting_work&) = delete;

  private:
    COB_THIS* const session_;
    std::size_t depth_;
};
// Notes that the next statement belongs to another event.
void end_event(COB_THIS* session);
// Rolls back the transactions that the running event has begun, since it has failed and the program goes on.
// One that was open before may hold work of other events, so the program decides.
void give_up_event(COB_THIS* session);
// Rolls back what waiting scripts have begun, since another script ends the run with `halt`.
void halt(COB_THIS* session);
// A call from another session or program. It counts as an event of its own, whatever script waits below it.
// It has failed after an error that no script has caught, or when its result can't be sent.
class served_call {
  public:
    explicit served_call(COB_THIS* session) : session_(session), waits_(session) {}
    void end(bool has_failed);

  private:
    COB_THIS* const session_;
    waiting_work waits_;
};
// Ends the transactions of several sessions together, for the host of their components. They commit when the
// host `keeps` them and no component has voted against it. The databases commit one after the other: when one
// refuses, it and those after it are rolled back, but those before it have committed. That is in_part.
enum class common_end { committed, rolled_back, in_part };
common_end end_together(std::span<COB_THIS* const> sessions, bool keeps);
// Takes the session's connections into a new transaction of its host. When one can't be taken, the
// transaction can only be rolled back. At its end the connections get their former settings again.
void enter_common_transaction(COB_THIS* session);
void leave_common_transaction(COB_THIS* session);
// After a failed statement: the transaction of a host, if there is one, can only be rolled back.
void give_up_common_transaction(COB_THIS* session);

// Returns the kind of a statement by its first word.
statement_kind kind_of(std::u16string_view sql);
// Shows the text, without the white space before it, to the sqlpreview event. False when the statement is
// over and its status written; else the record is still connected.
[[nodiscard]] bool preview(rtdb_transaction& record, statement_kind kind, std::u16string_view sql);

// Writes the outcome to the status fields and the return data, fires dbnotification for the connection's
// notices and dberror for a failure. True for a success. Without notices, success and not_found run no script
// and allocate nothing, so report({}) is the way to tell plain success.
bool report(rtdb_transaction& record, const shr::db::outcome& outcome, std::u16string_view sql = {});
// Reports a failure that the runtime finds itself: code -1 with the message of that number, and dberror.
void refuse(rtdb_transaction& record, std::uint32_t message, std::u16string_view sql = {});
// Reports code 100 for a statement that has no result to fetch from, and dberror with code -4.
void report_no_result(rtdb_transaction& record);

// Makes a parameter of a script's value, which goes on owning its text or blob. A char, or an array of chars,
// becomes a text in `room`. False for objects and other arrays, which no database takes.
[[nodiscard]] bool to_database(COB_THIS* session, const value_record& given, shr::db::value& parameter,
                               std::u16string& room);
// Returns the type in which a variable is fetched; text for char, any and all others.
shr::db::type database_type(std::uint16_t simple_type);
// Makes a value of the simple type, also null, of one that was fetched as database_type says. It owns its
// cell. False when memory runs out.
[[nodiscard]] bool from_database(COB_THIS* session, const shr::db::value& fetched, std::uint16_t simple_type,
                                 value_record& made);

}  // namespace sql
