// A connection as its statements see it.
//
// The layer begins and ends the transactions of SQLite and PostgreSQL itself, by statements, while their
// drivers believe in autocommit. Left to them, some failures roll a transaction back unnoticed, and the rest
// of it is then committed as a success.
//
// For SQLite a transaction is begun only by a statement that may write, so that a reader holds no lock. For
// PostgreSQL, which refuses everything after a failure, each statement has a savepoint before it. When a
// transaction is lost all the same, everything fails until the caller has ended it.
#pragma once

#include "shr/db/connecttext.h"
#include "shr/db/sqltext.h"

struct sqlite3;

namespace shr::db {

class link;

// The transaction of a handle. All connections over the same one know the same of it.
struct open_transaction {
    std::vector<whole_work*> works;               // that are open, the outermost first
    std::vector<std::shared_ptr<fate>> followed;  // by those who have worked in it
    std::vector<const link*> writers;             // since it has begun
    std::uint32_t begun_by = 0;                   // see connection
    std::uint64_t names = 0;
    std::u16string port;         // of the server, which drivers don't tell
    bool has_begun = false;      // by a statement, the layer's or the caller's
    std::u16string savepoint;    // before the latest statement
    bool has_lost_work = false;  // the database has rolled back what the caller believes open
};

class link {
  public:
    explicit link(std::shared_ptr<open_transaction> of = std::make_shared<open_transaction>())
        : transaction_(std::move(of)) {}
    ~link();
    // For another connection over the handle; one of its own where the driver keeps transactions.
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

    // Around every statement of a caller.
    outcome before(const sql_text& text);
    void after(const sql_text& text, const outcome& ran);
    // Notes that a transaction which the caller believes open is lost, so that the next statement fails.
    void lose_work() { has_lost_work_ = true; }
    std::shared_ptr<const fate> follow() {
        return transaction_->followed.emplace_back(std::make_shared<fate>(fate::open));
    }
    std::size_t followed_count() const { return transaction_->followed.size(); }
    // Those who follow the work behind so many others.
    void tell(fate its, std::size_t behind = 0);
    // A statement of the layer's own, without a result.
    outcome run(std::u16string_view sql);
    // Why the last call on the handle has failed. Notices when the server has gone.
    outcome failure_of(SQLSMALLINT handle_type, SQLHANDLE failed);
    // For a cursor or savepoint in the server.
    std::u16string new_name();
    // Success while it can be used.
    outcome state() const;
    bool is_in_transaction() const { return !autocommit || has_begun_; }
    std::uint32_t& begun_by() { return transaction_->begun_by; }
    // By a change: what only reads leaves nothing to be kept or undone.
    bool has_begun() const { return has_lost_work_ || !transaction_->writers.empty(); }
    // Also by what only reads or sets something, as far as the layer knows.
    bool is_open() const { return has_begun_ || has_begun(); }
    void forget_writers() { transaction_->writers.clear(); }
    void drop_results();
    // See connection.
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
    std::vector<cursor*> cursors;  // of all its statements

  private:
    const std::shared_ptr<open_transaction> transaction_;

  public:
    std::vector<whole_work*>& works = transaction_->works;

    bool autocommit = true;
    bool is_ended_by_host = false;  // the transaction, and by no statement

  private:
    void learn(const options& given);
    outcome read_sqlite_file();  // a failure for one that is damaged or no database
    bool keeps_transactions() const { return spoken != dialect::standard && autocommit_found_; }
    outcome finish(SQLSMALLINT how);
    outcome begin_statement(const sql_text& text);
    outcome renew_savepoint(const sql_text& text);
    void give_up_transaction();
    void forget_transaction(fate its = fate::lost);
    bool has_written() const;

    std::uint64_t& names_ = transaction_->names;
    bool& has_begun_ = transaction_->has_begun;
    std::u16string& savepoint_ = transaction_->savepoint;
    bool& has_lost_work_ = transaction_->has_lost_work;
    bool is_attached_ = false;
    bool autocommit_found_ = true;  // an attached handle without it has transactions of its driver
    bool is_lost_ = false;
};

}  // namespace shr::db
