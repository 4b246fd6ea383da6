// Whose work transactions hold, and what of it goes when an event or a call fails.
#include <algorithm>
#include <chrono>
#include <thread>

#include "databases.h"
#include "engine/runstate.h"
#include "objmgr/calls.h"
#include "objmgr/processmanager.h"
#include "objmgr/request.h"
#include "objmgr/serverhost.h"
#include "sql/outsidework.h"

using taken = shr::db::connection::taken;

struct sql::left_work {
    left_work(OB_ILOCAL_SESSION* its_session, decision first)
        : its(std::make_shared<std::atomic<decision>>(first)), place_(its_session) {
        if (first == decision::open) awaited_ = slots::counted<OB_ILOCAL_SESSION>(its_session);
    }
    ~left_work();
    left_work(const left_work&) = delete;
    left_work& operator=(const left_work&) = delete;

    void become_whole();
    void give_up();

    const shared_decision its;
    std::future<void> end;  // where it lies

  private:
    OB_ILOCAL_SESSION* const place_;             // may have ended
    slots::counted<OB_ILOCAL_SESSION> awaited_;  // does not end before a half is decided
};

namespace {

// Wakes a session, which settles before it does anything else: others may wait for the rows.
class settling final : public OB_LOCAL_REQUEST {
  public:
    void* destroy(std::uint32_t flags) override { return slots::destroy(this, flags); }
    ob_status execute(COB_THIS*) override { return status::ok; }
    std::uint32_t isSynchronous() override { return 0; }
    std::uint32_t keepsBooks() override { return 1; }
};

sql::running_events& events_of(COB_THIS* session) { return *session->attached->get<sql::databases>().events; }

template <typename Act>
void for_each_open(COB_THIS* session, const Act& act) {
    for (const sql::transaction& each : sql::connected_records(session))
        if (!each->is_borrowed && each->connection->has_begun()) act(*each);
}

taken take_back_in(rtdb_transaction& transaction, std::span<const std::uint64_t> events) {
    std::erase_if(transaction.cursors,
                  [=](auto& open) { return std::ranges::find(events, open->event) != events.end(); });
    return transaction.connection->take_back(events);
}

// What these events have done and opened. Where nothing is open, cursors stay. Gives the transactions in
// which others have lost work, too.
std::vector<sql::transaction> take_back(COB_THIS* session, std::span<const std::uint64_t> events) {
    std::vector<sql::transaction> shared;
    for_each_open(session, [&](rtdb_transaction& each) {
        if (take_back_in(each, events) == taken::more) shared.push_back(each.shared_from_this());
    });
    return shared;
}

// Where others have worked since, their commit decides.
void take_back_alone(COB_THIS* session, std::uint64_t event) {
    for_each_open(session, [=](rtdb_transaction& each) {
        if (each.connection->would_take_back({&event, 1}) == taken::its_work)
            (void)take_back_in(each, {&event, 1});
    });
}

void take_back_or_lose(COB_THIS* session, std::uint64_t event) {
    for (const sql::transaction& each : take_back(session, {&event, 1})) {
        each->cursors.clear();
        each->connection->lose_work();
    }
}

// The most that it would cost in a transaction of the session.
taken cost_of(COB_THIS* session, std::uint64_t event) {
    taken most = taken::nothing;
    for_each_open(session, [&](const rtdb_transaction& each) {
        most = std::max(most, each.connection->would_take_back({&event, 1}));
    });
    return most;
}

// In the middle of an Update(), say, which has to be whole first.
bool would_cut_off_work(COB_THIS* session, std::uint64_t event) {
    bool would = false;
    for_each_open(session, [&](const rtdb_transaction& each) {
        would |= each.connection->would_cut_off({&event, 1});
    });
    return would;
}

bool has_done(const shr::db::connection& in, std::uint64_t event) {
    return in.would_take_back({&event, 1}) != taken::nothing;
}

void join(COB_THIS* session, std::uint64_t event, std::uint64_t to) {
    sql::join_outside_work(session, event, to);
    for_each_open(session, [=](rtdb_transaction& each) {
        each.connection->join_events(event, to);
        for (const auto& open : each.cursors)
            if (open->event == event) open->event = to;
    });
}

// The latest first: it lies behind the others.
void give_up(const sql::left_works& works) {
    std::for_each(works.rbegin(), works.rend(), [](const auto& each) { each->give_up(); });
}

// Whoever hears of the failure is to find the work gone. A session that runs a script for others takes it
// back later, before it does anything else for anybody.
void wait_until_gone(COB_THIS* session, const sql::left_works& works) {
    using namespace std::chrono_literals;
    const auto last = std::chrono::steady_clock::now() + 1s;
    // The other one may wait for this session in the same way.
    for (const auto& each : works)
        while (each->end.wait_for(10ms) != std::future_status::ready &&
               std::chrono::steady_clock::now() < last)
            sql::settle_left(session, nullptr);
}

// What calls of the event have left in other sessions.
void decide(COB_THIS* session, std::uint64_t event, bool is_kept) {
    const sql::left_works works = events_of(session).take_told(event);
    if (!is_kept) return give_up(works);
    for (const auto& each : works) each->its->store(sql::decision::kept);
}

// Of the running event.
std::shared_ptr<sql::left_work> add_left(COB_THIS* session, sql::decision first) {
    sql::running_events& events = events_of(session);
    const std::uint64_t own = events.running();
    auto made = std::make_shared<sql::left_work>(session->local_session, first);
    events.lefts.push_back({own, events.levels.back().caller, made->its});
    made->end = events.lefts.back().end.get_future();
    events.numbers.insert(events.numbers.begin(), own);
    return made;
}

}  // namespace

void sql::left_work::become_whole() {
    decision was = decision::open;
    its->compare_exchange_strong(was, decision::whole);
    awaited_ = {};
}

void sql::left_work::give_up() {
    decision was = decision::open;
    if (!its->compare_exchange_strong(was, decision::given_up) &&
        (was != decision::whole || !its->compare_exchange_strong(was, decision::withdrawn)))
        return;
    const slots::counted<OB_REQUEST> told(slots::make<settling>());
    if (!told) return;
    // One that has closed gives up what is open.
    const auto place = awaited_ ? std::move(awaited_) : objmgr::find_session(place_);
    if (place) (void)place->addRequest(told.get());
}

// Nobody has given up what is whole.
sql::left_work::~left_work() {
    decision was = decision::whole;
    if (!its->compare_exchange_strong(was, decision::kept)) give_up();
}

// ---- events

std::uint64_t sql::running_events::new_number() {
    static std::atomic<std::uint64_t> last = 0;
    return ++last;
}

void sql::running_events::enter(level next, std::uint64_t number) {
    levels.push_back(next);
    numbers.push_back(number);
}

void sql::running_events::leave() {
    levels.end()[-2].has_worked |= levels.back().has_worked;
    levels.pop_back();
    numbers.pop_back();
}

// Once: its call may not have left yet.
void sql::running_events::forget(std::uint64_t number) {
    if (const auto found = std::ranges::find(numbers, number); found != numbers.end()) numbers.erase(found);
}

sql::left_works sql::running_events::take_told(std::uint64_t event) {
    left_works taken;
    for (auto& [of, left] : told)
        if (of == event) taken.push_back(std::move(left));
    std::erase_if(told, [](const auto& each) { return !each.second; });
    return taken;
}

void sql::running_events::give_up_told() {
    left_works works;
    for (auto& each : std::exchange(told, {})) works.push_back(std::move(each.second));
    give_up(works);
}

sql::running_events::left* sql::running_events::latest_of(std::uint64_t caller) {
    const auto found = std::ranges::find(lefts.rbegin(), lefts.rend(), caller, &left::caller);
    return found == lefts.rend() ? nullptr : &*found;
}

sql::waiting_work::waiting_work(COB_THIS* session, meanwhile what)
    : events_(session->attached->get<databases>().events) {
    if (what == meanwhile::others_run)
        events_->enter({session->call_stack_list}, running_events::new_number());
    else
        events_->enter(events_->levels.back(), events_->running());
}
sql::waiting_work::~waiting_work() { events_->leave(); }

std::uint64_t sql::running_event(COB_THIS* session) { return events_of(session).running(); }

void sql::end_event(COB_THIS* session) {
    const databases* const all = databases_of(session);
    if (!all) return;
    if (!all->events->told.empty()) decide(session, all->events->running(), true);
    all->events->numbers.back() = running_events::new_number();
}

void sql::note_caught(COB_THIS* session, std::uint32_t connects) {
    for (const transaction& each : connected_records(session))
        if (each->connect > connects) each->is_abandoned = true;
}

void sql::give_up_event(COB_THIS* session) {
    const std::uint64_t running = running_event(session);
    const left_works works = events_of(session).take_told(running);
    give_up(works);
    give_up_outside_work(session, running);
    if (server_host::of(session).is_in_transaction) return give_up_common_transaction(session);
    for_each_open(session, [=](const rtdb_transaction& each) {
        if (has_done(*each.connection, running)) settle_left(session, each.connection.get());
    });
    take_back_or_lose(session, running);
    wait_until_gone(session, works);
    end_event(session);
}

void sql::halt(COB_THIS* session) {
    // Whoever has called another session hears of a failure.
    if (session->parent) return end_all(session, ending::error);
    const databases* const all = databases_of(session);
    if (!all) return;
    const std::vector<std::uint64_t> waiting(all->events->numbers.begin(), all->events->numbers.end() - 1);
    for (const std::uint64_t each : waiting) decide(session, each, false);
    if (!take_back(session, waiting).empty())
        tell_lost_work(session,
                       {.message = u"a script that was waiting in the same transaction has been cut off"});
}

// ---- calls

std::uint64_t sql::calling_event(COB_THIS* session) {
    const running_events& events = events_of(session);
    return events.levels.back().caller ? events.levels.back().caller : events.running();
}

// What a script here has led to counts as its own. Another program may have called by itself, and so may
// another event that runs where the script's call yields.
sql::served_call::served_call(COB_THIS* session, std::uint64_t caller) : session_(session) {
    running_events& events = events_of(session);
    const bool is_of_others = caller && caller != calling_event(session);
    const void* const waits_at = is_of_others ? session->call_stack_list : events.levels.back().waits_at;
    const bool has_waiting = session->call_stack_list != waits_at;
    events.enter({waits_at, caller, has_waiting && !caller},
                 has_waiting && caller ? events.running() : running_events::new_number());
}

sql::served_call::~served_call() {
    running_events& events = events_of(session_);
    const running_events::level ended = events.levels.back();
    const std::uint64_t own = events.running(), outer = events.numbers.end()[-2];
    if (own != outer) {
        (void)keep();  // nobody waits for it, so it stays
        running_events::left* const earlier = events.latest_of(ended.caller);
        if (ended.is_called_back) {
            join(session_, own, outer);
        } else if (ended.has_worked && earlier && earlier->event != own &&
                   cost_of(session_, own) != taken::nothing) {
            join(session_, own, earlier->event);
            earlier->goes_on = true;
        }
    }
    events.leave();
}

sql::left_works sql::served_call::keep() {
    running_events& events = events_of(session_);
    const running_events::level& ended = events.levels.back();
    const std::uint64_t own = events.running(), outer = events.numbers.end()[-2];
    if (own == outer) return {};
    left_works left = events.take_told(own);
    for (const auto& each : left) each->become_whole();
    if (ended.is_called_back) {
        for (auto& each : left) events.told.emplace_back(outer, std::move(each));
        return {};
    }
    // The rest of what a caller has done here is joined to the first.
    if (ended.caller && ended.has_worked && !events.latest_of(ended.caller) &&
        cost_of(session_, own) != taken::nothing)
        left.push_back(add_left(session_, decision::whole));
    return left;
}

sql::left_works sql::leave_work(COB_THIS* session) {
    running_events& events = events_of(session);
    const running_events::level ended = events.levels.back();
    // A script that waits below is going to hear of it.
    if (session->call_stack_list != ended.waits_at) return {};
    const std::uint64_t own = events.running();
    left_works left = events.take_told(own);
    if (!ended.caller || cost_of(session, own) == taken::nothing) return left;
    const running_events::left* const earlier = events.latest_of(ended.caller);
    if (earlier && earlier->event == own)
        earlier->its->store(decision::open);  // the answer to a call that went well can't travel
    else if (earlier && earlier->its->load() == decision::open)
        join(session, own, earlier->event);
    else
        left.push_back(add_left(session, decision::open));
    events.numbers.back() = running_events::new_number();
    return left;
}

void sql::take_over(COB_THIS* session, left_works left) {
    // Without a script nobody goes on.
    if (left.empty() || session->nesting_depth == 0) return;
    running_events& events = events_of(session);
    // An event that lasts may hear of many.
    std::erase_if(events.told, [](const auto& each) { return each.second->its->load() == decision::kept; });
    for (auto& each : left) events.told.emplace_back(events.running(), std::move(each));
}

std::size_t sql::event_depth(COB_THIS* session) { return events_of(session).levels.size(); }

// Their work goes with the next statement: the driver may be what has crashed.
void sql::cut_events_off(COB_THIS* session, std::size_t depth) {
    running_events& events = events_of(session);
    while (events.levels.size() > depth) {
        const std::uint64_t own = events.running();
        events.leave();
        if (own == events.running()) continue;
        decide(session, own, false);
        events.lefts.push_back({own, own, std::make_shared<std::atomic<decision>>(decision::given_up)});
        events.numbers.insert(events.numbers.begin(), own);
    }
}

void sql::settle_left(COB_THIS* session, const shr::db::connection* used, bool commits) {
    const databases* const all = databases_of(session);
    if (!all || all->events->lefts.empty()) return;
    running_events& events = *all->events;
    const std::uint64_t caller = calling_event(session);
    const auto stays = [=](const running_events::left& each) {
        const decision its = each.its->load();
        if (its == decision::kept) return false;
        if (!commits && would_cut_off_work(session, each.event)) return true;
        if (its != decision::open && its != decision::whole) return false;
        const taken cost = cost_of(session, each.event);
        return cost != taken::nothing &&
               (its == decision::whole || !used || each.goes_on || each.caller == caller ||
                !has_done(*used, each.event) || (cost == taken::more && !commits));
    };
    // The latest first. Each is forgotten before it goes, which may run scripts.
    for (std::size_t i = events.lefts.size(); i-- > 0;) {
        if (i >= events.lefts.size() || stays(events.lefts[i])) continue;
        const running_events::left one = std::move(events.lefts[i]);
        events.lefts.erase(events.lefts.begin() + static_cast<std::ptrdiff_t>(i));
        const decision its = one.its->exchange(decision::kept);
        if (its == decision::withdrawn)
            take_back_alone(session, one.event);
        else if (its == decision::open || its == decision::given_up)
            take_back_or_lose(session, one.event);
        events.forget(one.event);
    }
}

void sql::end_given_up(COB_THIS* session) { settle_left(session, nullptr); }

void sql::await_decisions(COB_THIS* session) {
    using namespace std::chrono_literals;
    OB_ILOCAL_SESSION* const root = objmgr::root_of(session)->local_session;
    if (!session->parent || !root || root->getCloseState() == session_open) return;
    const auto is_undecided = [=](const running_events::left& each) {
        const decision its = each.its->load();
        return (its == decision::open || its == decision::whole) &&
               cost_of(session, each.event) != taken::nothing;
    };
    const std::vector<running_events::left>& lefts = events_of(session).lefts;
    const auto last = std::chrono::steady_clock::now() + 2s;
    while (std::ranges::any_of(lefts, is_undecided) && std::chrono::steady_clock::now() < last)
        std::this_thread::sleep_for(10ms);
    // Whoever takes longer is cut off.
    for (const running_events::left& each : lefts) {
        decision was = decision::whole;
        if (is_undecided(each)) each.its->compare_exchange_strong(was, decision::withdrawn);
    }
}

void sql::give_up_halves(COB_THIS* session) {
    await_decisions(session);
    for (const running_events::left& each : events_of(session).lefts)
        if (each.its->load() == decision::open) each.its->store(decision::given_up);
    settle_left(session, nullptr);
}

void sql::end_call(COB_THIS* session, bool has_failed) {
    has_failed = has_failed || has_error(session) || session->run->is_given_up;
    session->run->has_broken_off = false;
    const bool is_called_back = events_of(session).levels.back().is_called_back;
    server_host::record* const host = server_host::nearest<server_host::record>(session);
    if (host && !is_called_back) host->end_call(has_failed);
    if (!has_failed) return;
    if (is_called_back || !rt_in_server_component(session))
        give_up_event(session);
    else if (!host->is_in_transaction)
        end_all(session, ending::error);
}
