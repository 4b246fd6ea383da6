// Transaction objects: what connects them to a database, and how a statement tells them its outcome.
//
// A session keeps one record for each object that has been connected. A statement resolves its object to the
// record, shows its text to sql::preview, runs it on the record's connection and ends with sql::report or
// sql::refuse.
//
// These three run event scripts, and a script may do anything: commit, close cursors, disconnect, destroy the
// object. So a statement holds the record by its shared pointer, reaches the object only through the record,
// and looks its cursor up again after an event. Database statements are safe to keep: they fail when their
// connection has gone. An exception that a script leaves pending is the caller's to notice.
#pragma once

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "objmgr/objects.h"
#include "shr/database.h"

namespace sql {

// An open cursor or an executed procedure. The statements derive what they keep of one.
struct open_cursor {
    virtual ~open_cursor() = default;
};

// Items of the enumeration that the sqlpreview event is given.
enum class statement_kind : std::uint16_t { other, select, insert, delete_, update, execute, remote_call };

}  // namespace sql

struct rtdb_transaction : std::enable_shared_from_this<rtdb_transaction> {
    COB_THIS* session;
    OB_OBJECT* object;  // null once it has been destroyed, or has disconnected in the transaction of a host
    std::shared_ptr<shr::db::connection> connection;  // null while it is disconnected
    bool autocommit;
    bool is_borrowed;                 // from a host, who disconnects it
    bool had_autocommit = false;      // before the transaction of a host
    bool is_previewed = false;        // its event runs, and is not told of its own statements
    std::uint32_t errors_before = 0;  // on their way when it was connected
    // Emptied by commit, rollback, disconnect and by switching autocommit on.
    std::vector<std::shared_ptr<sql::open_cursor>> cursors;
};

// The statements. They answer 1, or what rt_error does for a null object.
OV_EXPORT std::int32_t rtdb_start(COB_THIS* session, OB_OBJECT* transaction);
OV_EXPORT std::int32_t rtdb_stop(COB_THIS* session, OB_OBJECT* transaction);
OV_EXPORT std::int32_t rtdb_commit(COB_THIS* session, OB_OBJECT* transaction);
OV_EXPORT std::int32_t rtdb_rollback(COB_THIS* session, OB_OBJECT* transaction);

// The record of an object, or null. With `report` an object that is not connected is told so, without it one
// that is connected; rtdb_find_transaction_record does that without the dberror event.
OV_EXPORT rtdb_transaction* rtdb_transaction_resolve(COB_THIS* session, OB_OBJECT* transaction,
                                                     std::uint32_t report);
OV_EXPORT rtdb_transaction* rtdb_find_transaction_record(COB_THIS* session, OB_OBJECT* transaction,
                                                         std::uint32_t report);
// Lets the object work over a connection that stays the caller's; null takes it away again.
OV_EXPORT void rtdb_set_transaction(COB_THIS* session, OB_OBJECT* transaction,
                                    shr::db::connection* connection, std::uint32_t autocommit);
OV_EXPORT void rtdb_reset_autocommit(COB_THIS* session, rtdb_transaction* record, std::uint32_t autocommit);
// Writes the status fields. The text is the message of that number; with number 0 it is the given text, else
// that is the statement which failed. A code other than 0 beside DBMS code 0 fires dberror.
OV_EXPORT void rtdb_set_sqlca(COB_THIS* session, OB_OBJECT* transaction, std::int32_t code,
                              std::int32_t dbms_code, std::int32_t rows, std::uint32_t message,
                              const char16_t* text);

namespace sql {

using transaction = std::shared_ptr<rtdb_transaction>;

// The record of an object that is not null. Without one, the object has been told that it is not connected.
transaction resolve(COB_THIS* session, OB_OBJECT* object);

// What the fields of a transaction object say of its connection.
shr::db::settings settings_of(OB_OBJECT* object);

// Why a transaction ends. Nothing but this reason decides what becomes of its work.
enum class ending : std::uint8_t {
    commit,
    rollback,
    disconnect,  // by a script: commits, if the connection is not told otherwise
    left_behind  // its object or its session has ended: as well, unless an error has ended these, or a
                 // component has voted against it
};
shr::db::outcome end(rtdb_transaction& record, ending why);
// Ends all transactions of a session, but not those that others have lent it. They stay connected, and
// nothing is reported.
void end_all(COB_THIS* session, ending why);
// Commits what the session has left open, before its client is told that all is well. Gives what was refused
// first, which take_refusal then forgets; what comes behind that is taken back, too.
[[nodiscard]] shr::db::outcome settle(COB_THIS* session);
// The last time that work was lost since it had been left behind by an object or a session. Standard error
// has told each.
shr::db::outcome take_refusal(COB_THIS* session);
// Takes back what a lost client has begun, since no other one goes on with it. A script that still runs there
// may commit its own.
void give_up_session(COB_THIS* session);
// An error ends the program, and its other sessions.
void give_up_run(COB_THIS* session);
// A development environment runs one program after the other in its session.
void begin_run(COB_THIS* session);

// Whether an error ends what was begun when so many were on their way.
bool is_cut_off(COB_THIS* session, std::uint32_t errors_before);

// A script waits, while others run: what these begin is theirs.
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
// The next statement is that of another event.
void end_event(COB_THIS* session);
// The event has failed, and the program goes on: the transactions that it has begun are rolled back. One that
// was open before may hold the work of others, so the program decides.
void give_up_event(COB_THIS* session);
// A script ends the run. What others have begun that wait below it is cut off in the middle.
void halt(COB_THIS* session);
// A call of another session or program is as an event, whatever script waits below it. With an error that no
// script has caught, or an answer that can't travel, it has failed.
class served_call {
  public:
    explicit served_call(COB_THIS* session) : session_(session), waits_(session) {}
    void end(bool has_failed);

  private:
    COB_THIS* const session_;
    waiting_work waits_;
};
// Ends the transactions of several sessions as one, for the host of their components: they commit when it
// `keeps` them and none has voted against it. The databases commit one after the other. The first that
// refuses gives up its work, and so do those after it, but those before it have committed: then it is in
// part.
enum class common_end { committed, rolled_back, in_part };
common_end end_together(std::span<COB_THIS* const> sessions, bool keeps);
// Takes the session and what it has connected into a new transaction of its host. When one can't be taken,
// that can only be rolled back. Behind its end all go on as they were before.
void enter_common_transaction(COB_THIS* session);
void leave_common_transaction(COB_THIS* session);
// After a failed statement: the transaction of a host, if there is one, can only be rolled back.
void give_up_common_transaction(COB_THIS* session);

// By its first word.
statement_kind kind_of(std::u16string_view sql);
// Shows the text, without the white space before it, to the sqlpreview event. True: go on, the record is
// still connected. False: the statement is over and its status written.
[[nodiscard]] bool preview(rtdb_transaction& record, statement_kind kind, std::u16string_view sql);

// Writes the outcome to the status fields and the return data, fires dbnotification for the connection's
// notices and dberror for a failure. True for a success. Without notices, success and not_found run no script
// and allocate nothing, so report({}) is the way to tell plain success.
bool report(rtdb_transaction& record, const shr::db::outcome& outcome, std::u16string_view sql = {});
// A failure that the runtime finds itself: code -1 with the message of that number, and dberror.
void refuse(rtdb_transaction& record, std::uint32_t message, std::u16string_view sql = {});
// Code 100 for a statement that has no result to fetch from, and dberror with code -4.
void report_no_result(rtdb_transaction& record);

// A script's value as a parameter; the text or blob stays the record's. A char becomes a text that lies in
// `room`, and so does an array of chars. False for what no database takes: objects and other arrays.
[[nodiscard]] bool to_database(COB_THIS* session, const value_record& given, shr::db::value& parameter,
                               std::u16string& room);
// What a variable of a simple type is fetched as; text for char, any and all others.
shr::db::type database_type(std::uint16_t simple_type);
// A value of the simple type, null included, made of one that was fetched as database_type says. It owns its
// cell. False when memory runs out.
[[nodiscard]] bool from_database(COB_THIS* session, const shr::db::value& fetched, std::uint16_t simple_type,
                                 value_record& made);

}  // namespace sql
