/*
 * Runs transactions that span several instances, and ends them by commit, by rollback or when
 * their time is up. The service keeps the running ones by id; instances join through begin_call()
 * and report back with end_call(). A transaction moves from active to ending, by way of must_end
 * if calls still run, and then to committed or rolled_back; end() settles the databases of its
 * members together and returns their objects to the server. Where both locks are needed, the
 * service's is taken before the transaction's, so forget() must be called without the latter.
 */
#include "transactions.h"

#include "../binding/transactioncontext.h"
#include "log.h"
#include "server.h"

namespace appserver {

using std::chrono::steady_clock;

namespace {

constexpr std::uint32_t usual_limit = 300, longest_limit = 3600;  // seconds
// Counts only transactions that no instance has joined; see surplus().
constexpr std::ptrdiff_t most_without_members = 1000;
constexpr char control_id[] = "IDL:omg.org/CosTransactions/Control:1.0",
               terminator_id[] = "IDL:omg.org/CosTransactions/Terminator:1.0",
               coordinator_id[] = "IDL:omg.org/CosTransactions/Coordinator:1.0",
               factory_id[] = "IDL:omg.org/CosTransactions/TransactionFactory:1.0",
               in_part_id[] = "IDL:omg.org/CosTransactions/HeuristicMixed:1.0";
// As CosTransactions numbers them.
enum status : std::uint32_t { active = 0, marked = 1, committed = 3, rolled_back = 4, ending = 8 };

}  // namespace

// ---- a transaction

transaction::transaction(transaction_service& owner, std::uint32_t seconds, std::uint32_t number)
    : plain_servant(control_id, operations(*this, seconds, number)),
      id(random_id()),
      number(number),
      ends_at(steady_clock::now() + std::chrono::seconds(seconds)),
      owner_(owner) {}

// One object plays control, terminator and coordinator, which is why get_terminator and
// get_coordinator both return the transaction itself.
bool transaction::is_a(std::string_view id) const { return id == terminator_id || id == coordinator_id; }

std::vector<plain_operation> transaction::operations(transaction& of, std::uint32_t seconds,
                                                     std::uint32_t number) {
    const auto give_itself = [&of](const plain_arguments&, plain_answer& answer) {
        answer.give_object(held_reference::copy_of(of.own.get()));
        return orb::outcome();
    };
    const auto end_well = [&of](const plain_arguments& given, plain_answer&) {
        return of.commit(given.number);
    };
    const auto give_up = [&of](const plain_arguments&, plain_answer&) {
        of.roll_back();
        of.owner_.forget(of);
        return orb::outcome();
    };
    const auto mark = [&of](const plain_arguments&, plain_answer&) {
        const std::scoped_lock lock(of.lock_);
        // Only sets a flag: calls may go on, but a later commit() rolls back instead.
        of.is_marked_ = true;
        return orb::outcome();
    };
    const auto tell_status = [&of](const plain_arguments&, plain_answer& answer) {
        const std::scoped_lock lock(of.lock_);
        // Indexed by the value of state_, so the entries have to keep the order of `state`. A
        // transaction in must_end is told as marked.
        constexpr status told[] = {active, marked, ending, committed, rolled_back};
        answer.values.add<&orb::stream::write_ulong, std::uint32_t>(
            of.state_ == state::active && of.is_marked_ ? marked : told[static_cast<std::size_t>(of.state_)]);
        return orb::outcome();
    };
    const auto tell_name = [number](const plain_arguments&, plain_answer& answer) {
        answer.give_text("transaction " + std::to_string(number));
        return orb::outcome();
    };
    const auto tell_context = [&of, seconds](const plain_arguments&, plain_answer& answer) {
        answer.values = transaction_identity{seconds, held_reference::copy_of(of.own.get()),
                                             held_reference::copy_of(of.own.get()), of.id}
                            .values();
        return orb::outcome();
    };
    const auto read_flag = [](orb::stream& from) -> std::uint32_t { return from.read_boolean(); };
    return {{"get_terminator", 0, give_itself},
            {"get_coordinator", 0, give_itself},
            {"commit", 0, end_well, read_flag},
            {"rollback", 0, give_up},
            {"rollback_only", 0, mark},
            {"get_status", 0, tell_status},
            {"get_transaction_name", 0, tell_name},
            {"get_txcontext", 0, tell_context}};
}

// Each call that gets true must be matched by one end_call(), or calls_ stays above zero and
// commit() is refused. Once the transaction has left the active state, no instance can join, so
// end() may take members_ without the lock.
bool transaction::begin_call(const std::shared_ptr<instance>& called, bool is_first) {
    const std::scoped_lock lock(lock_);
    if (state_ != state::active) return false;
    ++calls_;
    if (is_first) members_.push_back(called);
    return true;
}

bool transaction::has_members() {
    const std::scoped_lock lock(lock_);
    // An ended transaction also counts as having members, so that surplus() doesn't choose one
    // that is already on its way out.
    return state_ != state::active || !members_.empty();
}

void transaction::end_call(bool has_failed) {
    {
        const std::scoped_lock lock(lock_);
        is_marked_ = is_marked_ || has_failed;
        // With two calls running at a rollback, the first to return brings calls_ to 1 and leaves;
        // the second brings it to 0 and ends the transaction. The lock is released before that,
        // since end() takes it again.
        if (--calls_ || state_ != state::must_end) return;
        state_ = state::ending;
    }
    end(false);
}

void transaction::roll_back() {
    std::unique_lock lock(lock_);
    if (state_ != state::active) return;
    state_ = calls_ ? state::must_end : state::ending;
    if (!calls_) {
        lock.unlock();
        end(false);
        return;
    }
    // A copy, because the last running call may end the transaction and empty members_ as soon as
    // the lock is released.
    const std::vector<std::shared_ptr<instance>> members = members_;
    lock.unlock();
    // Their work is rolled back at once, since the running call may wait for rows that they have changed.
    for (const std::shared_ptr<instance>& each : members) each->give_up_work(*this);
}

// Refused while a call of the transaction runs: a call that commits its own transaction would wait for
// itself.
orb::outcome transaction::commit(bool reports_parts) {
    bool commits;
    {
        const std::scoped_lock lock(lock_);
        if (state_ != state::active) return {orb::failure::transaction_rolledback};
        if (calls_) return orb::refused(orb::failure::bad_inv_order);
        state_ = state::ending;
        // A failed call or rollback_only turns the commit into a rollback, which the client learns
        // from transaction_rolledback.
        commits = !is_marked_;
    }
    const sql::common_end done = end(commits);
    owner_.forget(*this);
    if (done == sql::common_end::rolled_back) return {orb::failure::transaction_rolledback};
    if (done == sql::common_end::committed) return {};
    log_line(u"A transaction has been committed in part: a database has refused it after others had not");
    if (!reports_parts) return {};
    return {orb::failure::user_exception, in_part_id};
}

sql::common_end transaction::end(bool commits) {
    // Keeps the transaction alive up to the last lines, which still write state_ after the members
    // have let go of it.
    const std::shared_ptr<transaction> kept = shared_from_this();
    std::vector<std::unique_ptr<transaction_share>> shares;
    std::vector<COB_THIS*> sessions;
    for (const std::shared_ptr<instance>& each : std::exchange(members_, {})) {
        shares.push_back(std::make_unique<transaction_share>(each));
        sessions.push_back(shares.back()->session());
    }
    const sql::common_end done = sql::end_together(sessions, commits);
    // All instances leave first, since scripts that run in rest() may call them.
    std::vector<std::unique_ptr<hosted_object>> free_ones;
    for (; !shares.empty(); shares.pop_back()) free_ones.push_back(shares.back()->leave());
    for (std::unique_ptr<hosted_object>& each : free_ones) owner_.owner.rest(std::move(each));
    const std::scoped_lock lock(lock_);
    // A commit in part also counts as committed here; only commit() tells the two apart, from the
    // returned value.
    state_ = done == sql::common_end::rolled_back ? state::rolled_back : state::committed;
    return done;
}

// ---- the service, which has all transactions

transaction_service::transaction_service(server& owner)
    : owner(owner), watcher_([this] { end_late_ones(); }) {}

transaction_service::~transaction_service() {
    {
        const std::scoped_lock lock(lock_);
        is_ending_ = true;
    }
    changed_.notify_all();
    watcher_.join();
    // forget() takes the transaction out even if roll_back() has to leave the end to a running
    // call, so the loop gets shorter each time.
    while (!all_.empty()) {
        const std::shared_ptr<transaction> left = all_.begin()->second;
        left->roll_back();
        forget(*left);
    }
}

std::shared_ptr<orb::servant> transaction_service::make_factory() {
    const auto create = [this](const plain_arguments& given, plain_answer& answer) {
        // No limit gives 300 seconds, 60 stays 60, and 7200 is cut to 3600.
        held_reference made = begin(given.number ? std::min(given.number, longest_limit) : usual_limit);
        if (!made) return orb::refused(orb::failure::no_resources);
        answer.give_object(std::move(made));
        return orb::outcome();
    };
    const auto read_limit = [](orb::stream& from) { return from.read_ulong(); };
    return std::make_shared<plain_servant>(factory_id,
                                           std::vector<plain_operation>{{"create", 0, create, read_limit}});
}

held_reference transaction_service::begin(std::uint32_t seconds) {
    std::unique_lock lock(lock_);
    const auto made = std::make_shared<transaction>(*this, seconds, ++last_number_);
    made->own = held_reference(orb::open_adapter()->add(made));
    if (!made->own) return {};
    // Chosen before the new transaction is added, so that it can't be chosen itself. It is rolled
    // back only after the unlock, since forget() needs the same lock.
    const std::shared_ptr<transaction> given_up = surplus();
    all_.emplace(made->id, made);
    // The new transaction may end before the one that the watcher is waiting for.
    changed_.notify_all();
    lock.unlock();
    if (given_up) {
        given_up->roll_back();
        forget(*given_up);
    }
    return held_reference::copy_of(made->own.get());
}

// Needs lock_ held. At 1000 transactions without members it returns the oldest, which makes room
// for one more. Age is told by the number, since the ids that order the map are random.
std::shared_ptr<transaction> transaction_service::surplus() {
    if (std::ssize(all_) < most_without_members) return nullptr;
    std::shared_ptr<transaction> oldest;
    std::ptrdiff_t count = 0;
    for (const auto& [id, each] : all_) {
        if (each->has_members()) continue;
        ++count;
        if (!oldest || each->number < oldest->number) oldest = each;
    }
    return count < most_without_members ? nullptr : oldest;
}

// Null means either a context that can't be read or a transaction that has ended or is unknown.
std::shared_ptr<transaction> transaction_service::find(std::string_view context) {
    const std::optional<transaction_identity> told = transaction_identity::unpack(context);
    if (!told) return nullptr;
    const std::scoped_lock lock(lock_);
    const auto found = all_.find(told->id);
    return found == all_.end() ? nullptr : found->second;
}

void transaction_service::forget(transaction& ended) {
    // Erasing may drop the last other reference, and ended.own is read after it. Only the first of
    // several callers erases anything, so the adapter is told once.
    const std::shared_ptr<transaction> kept = ended.shared_from_this();
    const std::scoped_lock lock(lock_);
    if (all_.erase(ended.id)) orb::open_adapter()->remove(ended.own.get());
}

void transaction_service::end_late_ones() {
    std::unique_lock lock(lock_);
    while (!is_ending_) {
        const auto next =
            std::ranges::min_element(all_, {}, [](const auto& each) { return each.second->ends_at; });
        if (next == all_.end()) {
            changed_.wait(lock);
            continue;
        }
        // Holding the pointer keeps ends_at valid during the wait, in which another thread may
        // forget the transaction. After any wake-up the earliest end is searched anew.
        const std::shared_ptr<transaction> first = next->second;
        if (first->ends_at > steady_clock::now()) {
            changed_.wait_until(lock, first->ends_at);
            continue;
        }
        lock.unlock();
        first->roll_back();
        // Without this, a transaction whose calls still run would stay the earliest, and the loop
        // would pick it again without a pause.
        forget(*first);
        lock.lock();
    }
}

}  // namespace appserver
