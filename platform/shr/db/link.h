// A connection as its statements see it.
//
// Transactions are the driver's, except for SQLite: its driver loses track when the database rolls back by
// itself, and would commit every statement from then on. There the layer begins and ends them, and begins one
// only for a statement that may write, so that a reader holds no lock.
#pragma once

#include "shr/db/connecttext.h"
#include "shr/db/sqltext.h"

namespace shr::db {

class link {
  public:
    ~link();

    outcome open(const settings& wanted);
    outcome attach(SQLHDBC given, std::u16string_view parameters);
    void take_options(const options& given);
    outcome set_autocommit(bool on);
    outcome end_transaction(SQLSMALLINT how);
    void cut_statements_off();

    // Around every statement of a caller.
    void before(const sql_text& text);
    void after(const sql_text& text, const outcome& ran);
    // A statement of the layer's own, without a result.
    outcome run(std::u16string_view sql);
    // Why the last call on the handle has failed. Notices when the server has gone.
    outcome failure_of(SQLSMALLINT handle_type, SQLHANDLE failed);
    // Success while it can be used.
    outcome state() const;
    bool is_in_transaction() const { return !autocommit || has_begun_; }

    SQLHDBC handle = nullptr;
    dialect spoken = dialect::standard;
    capabilities can;
    std::u16string product;
    std::vector<std::u16string> notices;
    std::vector<cursor*> cursors;  // of all its statements
    std::uint32_t declared_cursors = 0;
    bool autocommit = true;

  private:
    void learn(const options& given);
    bool keeps_transactions() const { return spoken == dialect::sqlite && !is_attached_; }
    outcome finish(SQLSMALLINT how);

    bool is_attached_ = false;
    bool autocommit_found_ = true;  // of an attached handle
    bool is_lost_ = false;
    bool has_begun_ = false;      // by a statement, the layer's or the caller's
    bool has_lost_work_ = false;  // the database has rolled back what the caller believes open
};

}  // namespace shr::db
