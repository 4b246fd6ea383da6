// The inside of a connection, which its statements use.
//
// The layer begins and ends the transactions of SQLite and PostgreSQL itself, by statements, while their
// drivers are left in autocommit. The drivers overlook that some failures roll a transaction back; the rest
// of it would then be committed as a success.
//
// For SQLite a transaction is begun only by a statement that may write, so that a reader holds no lock. For
// PostgreSQL, which refuses everything after a failure, each statement has a savepoint before it, except for
// the repeated ones of a whole_work. When a transaction is lost all the same, everything fails until the
// caller has ended it.
#pragma once

#include "shr/db/connecttext.h"
#include "shr/db/sqltext.h"

struct sqlite3;

namespace shr::db {

class link;

// The transaction of an ODBC handle, shared by all connections over it.
struct open_transaction {
    std::vector<whole_work*> works;               // the open ones, the outermost first
    std::vector<std::shared_ptr<fate>> followed;  // what connection::follow_work() has returned
    std::vector<const link*> writers;  // connections that have changed something in the transaction
    std::uint32_t begun_by = 0;        // the number of connection::begun_by()
    std::uint64_t names = 0;
    std::u16string port;         // of the server, which drivers don't tell
    bool has_begun = false;      // a BEGIN has run, the layer's or the caller's
    std::u16string savepoint;    // before the latest statement
    bool has_lost_work = false;  // the database has rolled back what the caller believes open
    bool is_lost = false;        // the server has gone
};

class link {
  public:
    explicit link(std::shared_ptr<open_transaction> of = std::make_shared<open_transaction>())
        : transaction_(std::move(of)) {}
    ~link();
    // Returns the transaction for another connection over the handle: a new one unless this layer manages the
    // transactions of both.
    std::shared_ptr<open_transaction> shared_transaction(std::u16string_view parameters) const;

    outcome open(const settings& wanted);
    outcome attach(SQLHDBC given, std::u16string_view parameters);
    void take_options(const options& given);
    outcome set_autocommit(bool on);
    outcome end_transaction(SQLSMALLINT how);  // results of cursors stay
    void cut_statements_off();
    // Takes back the open work of the layer itself (whole_work) before a script ends the transaction. When a
    // script has written in between, that is lost, too: then a commit fails, and all is rolled back.
    outcome break_works_off(bool commits);

    // To be called before and after every statement of a caller. `has_run`: the same statement has run
    // before.
    outcome before(const sql_text& text, bool has_run = false);
    void after(const sql_text& text, const outcome& ran);
    // Notes that a transaction which the caller believes open is lost, so that the next statement fails.
    void lose_work() { has_lost_work_ = true; }
    std::shared_ptr<const fate> follow() {
        return transaction_->followed.emplace_back(std::make_shared<fate>(fate::open));
    }
    std::size_t followed_count() const { return transaction_->followed.size(); }
    // Sets the fates that follow() has returned, except for the first `behind` ones.
    void tell(fate its, std::size_t behind = 0);
    // Runs a statement of the layer's own, without a result.
    outcome run(std::u16string_view sql);
    // Returns why the last call on the handle has failed, and notes when the server has gone.
    outcome failure_of(SQLSMALLINT handle_type, SQLHANDLE failed);
    // Returns a new name for a cursor or savepoint in the server.
    std::u16string new_name();
    // Returns a failure when the connection can't be used.
    outcome state() const;
    bool is_in_transaction() const { return !autocommit || has_begun_; }
    std::uint32_t& begun_by() { return transaction_->begun_by; }
    // Whether something was changed in the transaction. Mere reading leaves nothing to be kept or undone.
    bool has_begun() const { return has_lost_work_ || !transaction_->writers.empty(); }
    // Whether a transaction is open, also when it has only read or set something, as far as the layer knows.
    bool is_open() const { return has_begun_ || has_begun(); }
    void forget_writers() { transaction_->writers.clear(); }
    void drop_results();
    // See the functions of connection with these names.
    std::u16string database_name() const;
    bool has_others() const;
    bool is_of_others() const { return is_attached_ && has_others() && !has_written(); }
    bool has_library() const { return library && spoken == dialect::sqlite; }

    SQLHDBC handle = nullptr;
    sqlite3* library = nullptr;  // the driver's own connection to SQLite
    dialect spoken = dialect::standard;
    capabilities can;
    std::u16string product;
    std::vector<std::u16string> notices;
    std::vector<cursor*> cursors;  // of all statements of the connection

  private:
    const std::shared_ptr<open_transaction> transaction_;

  public:
    std::vector<whole_work*>& works = transaction_->works;

    bool autocommit = true;
    bool is_ended_by_host = false;  // set by connection::reserve_end()

  private:
    void learn(const options& given);
    outcome read_sqlite_file();  // fails for a file that is damaged or no database
    bool keeps_transactions() const { return spoken != dialect::standard && autocommit_found_; }
    outcome finish(SQLSMALLINT how);
    outcome begin_statement(const sql_text& text, bool has_run);
    outcome renew_savepoint(const sql_text& text, bool has_run);
    void give_up_transaction();
    void forget_transaction(fate its = fate::lost);
    bool has_written() const;

    std::uint64_t& names_ = transaction_->names;
    bool& has_begun_ = transaction_->has_begun;
    std::u16string& savepoint_ = transaction_->savepoint;
    bool& has_lost_work_ = transaction_->has_lost_work;
    bool& is_lost_ = transaction_->is_lost;
    bool is_attached_ = false;
    bool autocommit_found_ = true;  // false: the driver of an attached handle manages the transactions
};

}  // namespace shr::db
