// Transactions that clients begin, and that include the databases of all instances that they call.
//
// A client gets a transaction from the object "TransactionService", and sends it along with its calls. Each
// instance that such a call reaches becomes a member, and accepts no other calls until the end. A transaction
// is rolled back when its time has passed. Clients may begin one without a log-in, so the number
// without members is limited: the oldest gives way to the next.
//
// These parts of CORBA's module CosTransactions exist. One object has all interfaces of a transaction:
//
//     interface TransactionFactory { Control create(in unsigned long seconds); };
//     interface Control { Terminator get_terminator(); Coordinator get_coordinator(); };
//     interface Terminator {
//         void commit(in boolean reports_parts) raises (HeuristicMixed); void rollback();
//     };
//     interface Coordinator {
//         Status get_status(); void rollback_only(); string get_transaction_name();
//         PropagationContext get_txcontext();
//     };
#pragma once

#include <condition_variable>
#include <map>
#include <thread>

#include "plainservant.h"
#include "sql/transactions.h"

namespace appserver {

class instance;
class server;
class transaction_service;

class transaction final : public plain_servant, public std::enable_shared_from_this<transaction> {
  public:
    transaction(transaction_service& owner, std::uint32_t seconds, std::uint32_t number);
    bool is_a(std::string_view id) const override;

    // Called before each call that belongs to the transaction. Returns false when that ends or has ended.
    [[nodiscard]] bool begin_call(const std::shared_ptr<instance>& called, bool is_first);
    // Called after each call. When one has failed, the transaction can only be rolled back.
    void end_call(bool has_failed);
    bool has_members();
    // Waits for no call: the last one ends the transaction. Other instances are rolled back at once.
    void roll_back();

    const std::string id;
    const std::uint32_t number;
    const std::chrono::steady_clock::time_point ends_at;
    held_reference own;

  private:
    enum class state { active, must_end, ending, committed, rolled_back };
    static std::vector<plain_operation> operations(transaction& of, std::uint32_t seconds,
                                                   std::uint32_t number);
    orb::outcome commit(bool reports_parts);
    sql::common_end end(bool commits);

    transaction_service& owner_;
    std::mutex lock_;  // guards the members below; not held while other objects are called
    state state_ = state::active;
    bool is_marked_ = false;  // the transaction can only be rolled back
    int calls_ = 0;
    std::vector<std::shared_ptr<instance>> members_;  // end() takes them
};

class transaction_service {
  public:
    explicit transaction_service(server& owner);
    // Must not be called while a call runs.
    ~transaction_service();

    std::shared_ptr<orb::servant> make_factory();
    // Returns the transaction that came with a call; null when it has ended or is not of this server.
    std::shared_ptr<transaction> find(std::string_view context);
    void forget(transaction& ended);

    server& owner;

  private:
    held_reference begin(std::uint32_t seconds);
    // Returns the oldest transaction without members if there are too many. Called with the lock.
    std::shared_ptr<transaction> surplus();
    void end_late_ones();

    std::mutex lock_;
    std::map<std::string, std::shared_ptr<transaction>, std::less<>> all_;
    std::uint32_t last_number_ = 0;
    std::condition_variable changed_;
    bool is_ending_ = false;
    std::thread watcher_;
};

}  // namespace appserver
